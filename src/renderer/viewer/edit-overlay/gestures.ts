// What a press, a move and a release of the pointer mean on a page in Edit mode. All of it is in page space.
import type { Matrix, Point, Rect, Space } from '../../../shared/pageSpaces';
import { bounds, contains, identity, intersects, resizeMatrix, withinReach, type ResizeHandle } from '../../geometry';
import type { ResizeRule, SelectionItem } from '../../host/types';
import { boundsOf, itemKey } from './selectionItems';

const SNAP_PIXELS = 5;
/** A hand that clicks also trembles, and snapping would turn that into a move. */
const CLICK_PIXELS = 3;
const ROTATION_STEP = Math.PI / 12;

export type GestureKind = 'move' | 'rubber' | 'rotate' | ResizeHandle;

export interface SnapGuide {
  axis: 'x' | 'y';
  value: number;
}

export interface EditGesture {
  kind: GestureKind;
  start: Point<'page'>;
  current: Point<'page'>;
  selection: SelectionItem[];
  /** Around the selection as it was at the press. */
  box: Rect<'page'>;
  matrix: Matrix<'page'>;
  guides: SnapGuide[];
  /** The pointer has left the place of the press. */
  dragged: boolean;
  /** By arrow keys. */
  isNudge?: boolean;
  /** Of a resize that a provider has taken over. */
  rule?: ResizeRule;
}

export interface GestureScene {
  page: Rect<'page'>;
  /** What a move snaps to. */
  targets: Rect<'page'>[];
  /** Pixels a point. */
  scale: number;
}

export function beginGesture(
  kind: GestureKind,
  start: Point<'page'>,
  selection: SelectionItem[],
  rule?: ResizeRule,
): EditGesture {
  const box: Rect<'page'> = selection.length > 0 ? boundsOf(selection) : [start[0], start[1], start[0], start[1]];
  return { kind, start, current: start, selection, box, matrix: identity, guides: [], dragged: false, rule };
}

export function isDragged(start: Point<'page'>, current: Point<'page'>, scale: number): boolean {
  return Math.hypot(current[0] - start[0], current[1] - start[1]) * scale >= CLICK_PIXELS;
}

export function followPointer(gesture: EditGesture, current: Point<'page'>, shift: boolean, scene: GestureScene): EditGesture {
  const { kind, start, box, selection, rule } = gesture;
  const delta: Point<'page'> = [current[0] - start[0], current[1] - start[1]];
  if (!gesture.dragged && !isDragged(start, current, scene.scale)) return gesture;
  const moved = { ...gesture, current, dragged: true };
  if (kind === 'rubber') return moved;
  if (kind === 'move') {
    const { distance, guides } = snapMove(box, delta, scene.targets, scene.page, SNAP_PIXELS / scene.scale);
    return { ...moved, matrix: translation(withinReach(box, distance, scene.page)), guides };
  }
  if (kind === 'rotate') return { ...moved, matrix: rotationMatrix(box, start, current, shift) };
  const aspect = rule?.aspect ?? (shift || selection.some(item => item.kind === 'image'));
  // A handle takes presses beside its edge too, and the edge must not jump to the pointer.
  const edge: Point<'page'> = [box[kind.includes('w') ? 0 : 2] + delta[0], box[kind.includes('n') ? 1 : 3] + delta[1]];
  const isTurned = selection.some(item => item.isTurned);
  return { ...moved, matrix: isTurned ? evenResize(box, kind, edge) : resizeMatrix(box, kind, edge, aspect) };
}

/** One more step of a move. */
export function followArrow(gesture: EditGesture, [dx, dy]: Point<'page'>, page: Rect<'page'>): EditGesture {
  const [x, y] = gesture.current;
  const current = withinReach(gesture.box, [x + dx, y + dy], page);
  return { ...gesture, current, matrix: translation(current) };
}

/** By the same factor in both directions, whichever handle is dragged. */
function evenResize(box: Rect<'page'>, handle: ResizeHandle, edge: Point<'page'>): Matrix<'page'> {
  const matrix = resizeMatrix(box, handle, edge, true);
  if (handle.length === 2) return matrix;
  const isUpright = handle === 'n' || handle === 's';
  const scale = matrix[isUpright ? 3 : 0];
  const middle = (box[isUpright ? 0 : 1] + box[isUpright ? 2 : 3]) / 2;
  const shift = middle * (1 - scale);
  return [scale, 0, 0, scale, isUpright ? shift : matrix[4], isUpright ? matrix[5] : shift];
}

export function snapMove(
  box: Rect<'page'>,
  delta: Point<'page'>,
  targets: Rect<'page'>[],
  page: Rect<'page'>,
  tolerance: number,
): { distance: Point<'page'>; guides: SnapGuide[] } {
  const guides: SnapGuide[] = [];
  const others = [page, ...targets];

  function snapped(axis: 'x' | 'y', distance: number): number {
    const lines = others.flatMap(other => linesOf(other, axis));
    let best = { difference: tolerance + 1, value: 0 };
    for (const own of linesOf(box, axis)) {
      for (const value of lines) {
        const difference = value - (own + distance);
        if (Math.abs(difference) < Math.abs(best.difference)) best = { difference, value };
      }
    }
    if (Math.abs(best.difference) > tolerance) return distance;
    guides.push({ axis, value: best.value });
    return distance + best.difference;
  }
  return { distance: [snapped('x', delta[0]), snapped('y', delta[1])], guides };
}

function linesOf([x0, y0, x1, y1]: Rect<'page'>, axis: 'x' | 'y'): number[] {
  return axis === 'x' ? [x0, (x0 + x1) / 2, x1] : [y0, (y0 + y1) / 2, y1];
}

function rotationMatrix(box: Rect<'page'>, start: Point<'page'>, end: Point<'page'>, snap: boolean): Matrix<'page'> {
  const direction = ([x, y]: Point<'page'>) => Math.atan2(y - (box[1] + box[3]) / 2, x - (box[0] + box[2]) / 2);
  const turned = direction(end) - direction(start);
  const angle = snap ? Math.round(turned / ROTATION_STEP) * ROTATION_STEP : turned;
  return aboutCentre(box, [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle)]);
}

/** The matrix with this linear part that leaves the box's centre where it is. */
export function aboutCentre<S extends Space>(
  [x0, y0, x1, y1]: Rect<S>,
  [a, b, c, d]: [number, number, number, number],
): Matrix<S> {
  const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2];
  return [a, b, c, d, x - a * x - c * y, y - b * x - d * y];
}

export function translation<S extends Space = 'page'>([x, y]: Point<S>): Matrix<S> {
  return [1, 0, 0, 1, x, y];
}

export function isIdentity(matrix: Matrix<'page'>): boolean {
  return identity.every((value, index) => Math.abs(matrix[index]! - value) <= 1e-4);
}

/** The last of those that lie there. Behind a short line, the picture that all of the text stands on is no figure beside it. */
export function meantAt(hits: SelectionItem[], point: Point<'page'>): SelectionItem | undefined {
  const last = hits.at(-1);
  const there = hits.findLast(item => !item.isBeside?.(point));
  return there && last && !holds(there.bounds, last.bounds) ? there : last;
}

const holds = (outer: Rect<'page'>, [x0, y0, x1, y1]: Rect<'page'>) => contains(outer, [x0, y0]) && contains(outer, [x1, y1]);

/** `hits` come in the providers' order. Answers the item that the press means, and the selection after it. */
export function pick(hits: SelectionItem[], point: Point<'page'>, selected: SelectionItem[], shift: boolean) {
  const keys = new Set(selected.map(itemKey));
  const isSelected = (item: SelectionItem) => keys.has(itemKey(item));
  const winner = (shift ? undefined : hits.find(isSelected)) ?? meantAt(hits, point);
  if (!winner) return undefined;
  if (!isSelected(winner)) return { winner, selection: shift ? [...selected, winner] : [winner] };
  return { winner, selection: shift ? selected.filter(item => itemKey(item) !== itemKey(winner)) : selected };
}

export function bandOf({ start, current }: EditGesture): Rect<'page'> {
  return bounds<'page'>([start, current].map(([x, y]) => [x, y, x, y]));
}

/** Without what lies around all of the band: that is the border of a page. */
export function bandSelection(gesture: EditGesture, candidates: SelectionItem[]): SelectionItem[] {
  const band = bandOf(gesture);
  const keys = new Set(gesture.selection.map(itemKey));
  const isMeant = (item: SelectionItem) => intersects(band, item.bounds) && !holds(item.bounds, band) && !keys.has(itemKey(item));
  return [...gesture.selection, ...candidates.filter(isMeant)];
}
