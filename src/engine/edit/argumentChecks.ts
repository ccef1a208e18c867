// Refuses the matrices, rectangles and colours that no edit can work with.
import { invert, type Matrix, type Rect } from '../base/geometry';
import type { RGB } from '../content/model';

export function areFinite(values: readonly number[], count: number): boolean {
  return values.length === count && values.every(Number.isFinite);
}

export function validMatrix(matrix: Matrix): void {
  if (!areFinite(matrix, 6)) throw new Error('Expected a finite affine matrix');
  invert(matrix);
}

export function validRect(rect: Rect): void {
  const [x0, y0, x1, y1] = rect;
  if (!areFinite(rect, 4) || x1 <= x0 || y1 <= y0) throw new Error('Expected a rectangle with positive dimensions');
}

export function validRGB(color: RGB): void {
  if (!areFinite(color, 3) || color.some(component => component < 0 || component > 1))
    throw new Error('RGB components must be between 0 and 1');
}
