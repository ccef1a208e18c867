// Matrices, rectangles and the spaces of a page, as the window uses them.
// The matrix comes first and `multiply(a, b)` applies b first. The engine's geometry has both the other way round.
import { useEffect, useLayoutEffect, useState, type RefObject } from 'react';
import { clamp } from '../shared/clamp';
import type { PageInfo } from '../shared/documents';
import { normaliseRotation, type Matrix, type Point, type Rect, type Space } from '../shared/pageSpaces';
import type { PageGeometry } from './host/types';

export type ResizeHandle = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

/** A handle dragged across its anchor leaves this much of the box, and never mirrors it. */
const LEAST_SCALE = 0.02;

export const identity: [number, number, number, number, number, number] = [1, 0, 0, 1, 0, 0];

export function transformPoint<From extends Space, To extends Space>(
  [a, b, c, d, e, f]: Matrix<From, To>,
  [x, y]: Point<NoInfer<From>>,
): Point<To> {
  return [a * x + c * y + e, b * x + d * y + f];
}

/** The box around the four mapped corners. */
export function transformRect<From extends Space, To extends Space>(
  matrix: Matrix<From, To>,
  [x0, y0, x1, y1]: Rect<NoInfer<From>>,
): Rect<To> {
  const corners: Point<From>[] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  const mapped = corners.map(corner => transformPoint(matrix, corner));
  return bounds<To>(mapped.map(([x, y]) => [x, y, x, y]));
}

/** Applies `b` first, then `a`. */
export function multiply<From extends Space, Via extends Space, To extends Space>(
  a: Matrix<Via, To>,
  b: Matrix<From, NoInfer<Via>>,
): Matrix<From, To> {
  return [
    a[0] * b[0] + a[2] * b[1],
    a[1] * b[0] + a[3] * b[1],
    a[0] * b[2] + a[2] * b[3],
    a[1] * b[2] + a[3] * b[3],
    a[0] * b[4] + a[2] * b[5] + a[4],
    a[1] * b[4] + a[3] * b[5] + a[5],
  ];
}

export function inverse<From extends Space, To extends Space>([a, b, c, d, e, f]: Matrix<From, To>): Matrix<To, From> {
  const determinant = a * d - b * c;
  if (Math.abs(determinant) < 1e-12) throw new Error('Singular transform');
  return [d, -b, -c, a, c * f - d * e, b * e - a * f].map(value => value / determinant) as Matrix<To, From>;
}

/** The box around one or more rectangles. */
export function bounds<S extends Space>(rects: Rect<S>[]): Rect<S> {
  return rects.reduce((a, b) => [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])]);
}

/** Edges count. */
export function contains<S extends Space>([x0, y0, x1, y1]: Rect<S>, [x, y]: Point<NoInfer<S>>): boolean {
  return x0 <= x && x <= x1 && y0 <= y && y <= y1;
}

/** Touching counts. */
export function intersects<S extends Space>(a: Rect<S>, b: Rect<NoInfer<S>>): boolean {
  return a[0] <= b[2] && a[2] >= b[0] && a[1] <= b[3] && a[3] >= b[1];
}

/** Turns a page of this size clockwise, so that its new top left corner is the origin. */
export function viewMatrix<From extends Space = 'shown', To extends Space = 'view'>(
  width: number,
  height: number,
  rotation: number,
): Matrix<From, To> {
  switch (normaliseRotation(rotation)) {
    case 0:
      return [...identity];
    case 90:
      return [0, 1, -1, 0, height, 0];
    case 180:
      return [-1, 0, 0, -1, width, height];
    case 270:
      return [0, -1, 1, 0, 0, width];
  }
}

export function pageModel(docId: string, info: PageInfo): PageGeometry {
  const rotation = normaliseRotation(info.rotation);
  const [width, height] = rotation % 180 === 0 ? [info.width, info.height] : [info.height, info.width];
  const pageToView = viewMatrix<'page', 'shown'>(width, height, rotation);
  return { docId, pageId: info.id, width, height, rotation, pageToView, viewToPage: inverse(pageToView) };
}

/** In points: of what is moved, so much stays on the page. Nobody could see it beside the page, or take hold of it again. */
const LEAST_ON_PAGE = 12;

/** How far the box goes when it is to move so far. One that lies beside the page already can come back. */
export function withinReach<S extends Space>(box: Rect<S>, [dx, dy]: Point<S>, page: Rect<S>): Point<S> {
  function reached(distance: number, axis: 0 | 1): number {
    const [low, high] = [box[axis], box[axis + 2]!];
    const staying = Math.min(LEAST_ON_PAGE, high - low);
    const [first, last] = [page[axis] + staying - high, page[axis + 2]! - staying - low];
    return clamp(distance, Math.min(first, 0), Math.max(last, 0));
  }
  return [reached(dx, 0), reached(dy, 1)];
}

/** The size as shown: with the page's own rotation, without the tab's. */
export function pageSize(page: PageGeometry): [width: number, height: number] {
  const [x0, y0, x1, y1] = transformRect(page.pageToView, [0, 0, page.width, page.height]);
  return [x1 - x0, y1 - y0];
}

export function fullViewMatrix(page: PageGeometry): Matrix<'page', 'view'> {
  const shownToView = viewMatrix(...pageSize(page), page.viewRotation ?? 0);
  return multiply(shownToView, page.pageToView);
}

export function viewPointToPage(page: PageGeometry, point: Point<'view'>): Point<'page'> {
  return transformPoint(inverse(fullViewMatrix(page)), point);
}

export function viewDeltaToPage(page: PageGeometry, delta: Point<'view'>): Point<'page'> {
  const [x, y] = viewPointToPage(page, delta);
  const [originX, originY] = viewPointToPage(page, [0, 0]);
  return [x - originX, y - originY];
}

export function uToP(page: PageGeometry, point: Point<'page'>): Point<'shown'> {
  return transformPoint(page.pageToView, point);
}

export function pRectToU(page: PageGeometry, rect: Rect<'shown'>): Rect<'page'> {
  return transformRect(page.viewToPage, rect);
}

/** Where the pointer is on the page that `element` draws. */
export function eventToP(page: PageGeometry, event: { clientX: number; clientY: number }, element: HTMLElement): Point<'shown'> {
  const scale = scaleOf(element, pageSize(page)[0]);
  const { left, top } = element.getBoundingClientRect();
  return uToP(page, viewPointToPage(page, [(event.clientX - left) / scale, (event.clientY - top) / scale]));
}

/** A style that lays an element over a rectangle of the page at every zoom. */
export function pctRect(page: PageGeometry, [x0, y0, x1, y1]: Rect<'shown'>) {
  const [width, height] = pageSize(page);
  return {
    ...pctPoint(page, [Math.min(x0, x1), Math.min(y0, y1)]),
    width: percent(Math.abs(x1 - x0), width),
    height: percent(Math.abs(y1 - y0), height),
  };
}

export function pctPoint(page: PageGeometry, [x, y]: Point<'shown'>) {
  const [width, height] = pageSize(page);
  return { left: percent(x, width), top: percent(y, height) };
}

/** Pixels a point of the page that the element draws; 1 until it is laid out. */
export function usePageScale(ref: RefObject<HTMLElement | null>, page: PageGeometry): number {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const [scale, setScale] = useState(1);
  const [shownWidth] = pageSize(page);
  // A ref tells nobody when it changes, and that of a parent's element is filled only after this component's layout.
  useEffect(() => setElement(ref.current));
  useLayoutEffect(() => {
    if (!element) return;
    const measure = () => setScale(scaleOf(element, shownWidth));
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [element, shownWidth]);
  return scale;
}

/** The scaling about the opposite side that brings `handle` of `box` to `point`. `aspect` keeps a corner's proportions. */
export function resizeMatrix<S extends Space>(
  [x0, y0, x1, y1]: Rect<S>,
  handle: ResizeHandle,
  [x, y]: Point<NoInfer<S>>,
  aspect: boolean,
): Matrix<S> {
  const [anchorX, edgeX] = handle.includes('w') ? [x1, x0] : [x0, x1];
  const [anchorY, edgeY] = handle.includes('n') ? [y1, y0] : [y0, y1];
  let scaleX = handle === 'n' || handle === 's' ? 1 : stretch(anchorX, edgeX, x);
  let scaleY = handle === 'e' || handle === 'w' ? 1 : stretch(anchorY, edgeY, y);
  if (aspect && handle.length === 2) scaleX = scaleY = Math.abs(scaleX - 1) > Math.abs(scaleY - 1) ? scaleX : scaleY;
  return [scaleX, 0, 0, scaleY, anchorX * (1 - scaleX), anchorY * (1 - scaleY)];
}

function stretch(anchor: number, edge: number, target: number): number {
  return Math.max(LEAST_SCALE, (target - anchor) / (edge - anchor || 1));
}

/** The layout width, since the box on screen is already turned by the tab's view rotation. */
function scaleOf(element: HTMLElement, shownWidth: number): number {
  return element.offsetWidth / shownWidth || 1;
}

function percent(part: number, whole: number): string {
  return `${(part / whole) * 100}%`;
}
