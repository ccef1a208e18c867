// Moving and resizing an annotation with the pointer, as one matrix.
import type { Matrix, Point, Rect } from '../../../../shared/pageSpaces';
import { identity, resizeMatrix, withinReach, type ResizeHandle } from '../../../geometry';
import { refOf, type Annotation, type AnnotRef } from '../store/annotationStore';
import { isCallout } from '../store/descriptions';

/** Without a handle it is a move. */
export interface AnnotGesture {
  ref: AnnotRef;
  handle?: ResizeHandle;
  box: Rect<'shown'>;
  start: Point<'shown'>;
  matrix: Matrix<'shown'>;
  moved: boolean;
  aspect: boolean;
}

const LEAST_MOVE = 1.5;
const SCALED_BY_RECT = ['Stamp', 'FreeText', 'Square', 'Circle'];

export function beginGesture(item: Annotation, start: Point<'shown'>, handle?: ResizeHandle): AnnotGesture {
  // A callout's line is scaled with its box, and its handles stand around both.
  const box = (SCALED_BY_RECT.includes(item.type) && !isCallout(item) && item.rect) || item.bounds;
  return { ref: refOf(item), handle, box, start, matrix: identity, moved: false, aspect: item.type === 'Stamp' };
}

/** `page` is the whole of it. */
export function dragTo(gesture: AnnotGesture, point: Point<'shown'>, shift: boolean, page: Rect<'shown'>): AnnotGesture {
  const { box, handle, start, aspect, moved } = gesture;
  const [dx, dy] = [point[0] - start[0], point[1] - start[1]];
  // The edge goes as far as the pointer, wherever the handle was taken.
  const edge: Point<'shown'> = [box[handle?.includes('w') ? 0 : 2] + dx, box[handle?.includes('n') ? 1 : 3] + dy];
  const [right, down] = withinReach(box, [dx, dy], page);
  const matrix: Matrix<'shown'> = handle ? resizeMatrix(box, handle, edge, aspect || shift) : [1, 0, 0, 1, right, down];
  return { ...gesture, matrix, moved: moved || Math.hypot(dx, dy) > LEAST_MOVE };
}
