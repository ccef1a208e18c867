// The matrices and rectangles of the object tools.
import { clamp } from '../../../shared/clamp';
import type { Matrix, Point, Rect, Space } from '../../../shared/pageSpaces';
import { bounds, fullViewMatrix, inverse, multiply, transformRect, type ResizeHandle } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { aboutCentre, translation } from '../../viewer/edit-overlay/gestures';
import { boundsOf } from '../../viewer/edit-overlay/selectionItems';

export type Flip = 'horizontal' | 'vertical';
export type AlignMode = 'left' | 'centre' | 'right' | 'top' | 'middle' | 'bottom' | 'horizontal' | 'vertical';

/** Of the page's width and height, what a new picture may take. */
const LARGEST_SHARE = 0.8;
const SMALLEST_CROP = 1;

export function userToHost(page: PageGeometry, userToPage: Matrix<'user', 'shown'>): Matrix<'user', 'page'> {
  return multiply(page.viewToPage, userToPage);
}

export function hostToUserMatrix(
  page: PageGeometry,
  userToPage: Matrix<'user', 'shown'>,
  matrix: Matrix<'page'>,
): Matrix<'user'> {
  return seenFrom(userToHost(page, userToPage), matrix);
}

/** What a matrix of the space that `change` leads to does in the space from which it leads. */
function seenFrom<From extends Space, To extends Space>(change: Matrix<From, To>, matrix: Matrix<To>): Matrix<From> {
  return multiply(inverse(change), multiply(matrix, change));
}

/** For a matrix that is meant as the page is seen, with its own turn and that of the view. */
export function fromView(page: PageGeometry, matrix: Matrix<'view'>): Matrix<'page'> {
  return seenFrom(fullViewMatrix(page), matrix);
}

export function boxInView(page: PageGeometry, items: SelectionItem[]): Rect<'view'> {
  return transformRect(fullViewMatrix(page), boundsOf(items));
}

/**
 * How far an object with this matrix is turned from its own upright, clockwise and in degrees. Only a picture has a top: on a
 * turned page a shape may have been drawn along the paper or along the view, and one that lies straight is not turned.
 */
export function angleInView(
  page: PageGeometry,
  userToPage: Matrix<'user', 'shown'>,
  matrix: Matrix<'user'>,
  isPicture: boolean,
): number {
  const angleOf = ([a, b]: number[]) => (Math.atan2(b!, a!) * 180) / Math.PI;
  const onPaper = multiply(userToHost(page, userToPage), matrix);
  const inView = angleOf(multiply(fullViewMatrix(page), onPaper));
  const alongPaper = angleOf(onPaper);
  return isPicture || Math.abs(inView) <= Math.abs(alongPaper) ? inView : alongPaper;
}

/** How many points a unit is long, on average over all directions; 1 for a matrix that flattens everything. */
export function unitLength([a, b, c, d]: Matrix<'user'>): number {
  return Math.sqrt(Math.abs(a * d - b * c)) || 1;
}

/** Mirrors, then turns clockwise, about the box's centre. */
export function about<S extends Space>(box: Rect<S>, degrees: number, flip?: Flip): Matrix<S> {
  const angle = (degrees * Math.PI) / 180;
  const [cosine, sine] = [Math.cos(angle), Math.sin(angle)];
  const [signX, signY] = [flip === 'horizontal' ? -1 : 1, flip === 'vertical' ? -1 : 1];
  return aboutCentre(box, [cosine * signX, sine * signX, -sine * signY, cosine * signY]);
}

/** Scales about the top left corner. A side without length stays so. */
export function resized<S extends Space>([x0, y0, x1, y1]: Rect<S>, width: number, height: number): Matrix<S> {
  const scaleX = x1 > x0 ? width / (x1 - x0) : 1;
  const scaleY = y1 > y0 ? height / (y1 - y0) : 1;
  return [scaleX, 0, 0, scaleY, x0 * (1 - scaleX), y0 * (1 - scaleY)];
}

/** Where a new picture of so many pixels goes: with its corner at `point`, or in the middle of the page. */
export function placement<S extends Space>(width: number, height: number, [x0, y0, x1, y1]: Rect<S>, point?: Point<S>): Rect<S> {
  const factor = Math.min(1, (LARGEST_SHARE * (x1 - x0)) / width, (LARGEST_SHARE * (y1 - y0)) / height);
  const [left, top] = point ?? [(x0 + x1 - width * factor) / 2, (y0 + y1 - height * factor) / 2];
  return [left, top, left + width * factor, top + height * factor];
}

const ALIGNED_SHARE: Partial<Record<AlignMode, number>> = { left: 0, top: 0, centre: 0.5, middle: 0.5, right: 1, bottom: 1 };

/** The moves that align the items, or that leave equal gaps between them. */
export function alignment<S extends Space>(
  items: { id: string; bounds: Rect<S> }[],
  mode: AlignMode,
): { id: string; matrix: Matrix<S> }[] {
  if (items.length < 2) return [];
  const isAcross = ['left', 'centre', 'right', 'horizontal'].includes(mode);
  const low = (box: Rect<S>) => (isAcross ? box[0] : box[1]);
  const size = (box: Rect<S>) => (isAcross ? box[2] : box[3]) - low(box);
  const whole = bounds(items.map(item => item.bounds));
  const gap = (size(whole) - items.reduce((sum, item) => sum + size(item.bounds), 0)) / (items.length - 1);
  const share = ALIGNED_SHARE[mode];
  let next = low(whole);
  return items
    .toSorted((a, b) => low(a.bounds) - low(b.bounds))
    .map(({ id, bounds: box }) => {
      const target = share === undefined ? next : low(whole) + share * (size(whole) - size(box));
      const distance = target - low(box);
      next += size(box) + gap;
      return { id, matrix: translation(isAcross ? [distance, 0] : [0, distance]) };
    });
}

/** The crop rectangle after its handle has moved: never outside `limits`, and never empty. */
export function draggedCrop(
  rect: Rect<'page'>,
  handle: ResizeHandle,
  [dx, dy]: Point<'page'>,
  limits: Rect<'page'>,
): Rect<'page'> {
  const [x0, y0, x1, y1] = rect;
  return [
    handle.includes('w') ? clamp(x0 + dx, limits[0], x1 - SMALLEST_CROP) : x0,
    handle.includes('n') ? clamp(y0 + dy, limits[1], y1 - SMALLEST_CROP) : y0,
    handle.includes('e') ? clamp(x1 + dx, x0 + SMALLEST_CROP, limits[2]) : x1,
    handle.includes('s') ? clamp(y1 + dy, y0 + SMALLEST_CROP, limits[3]) : y1,
  ];
}
