// Checks the numbers that the window sends for a comment.
import { clamp } from '../../shared/clamp';
import type { RGB } from '../../shared/operations/annots';
import { IDENTITY, transformRect, type Point, type Rect } from '../base/geometry';

export function checkedNumbers<List extends number[]>(list: List, count: number, refusal: string): List {
  // Number.isFinite converts nothing, so a numeric string is refused just like NaN or Infinity.
  // The same list is returned, not a copy.
  if (!Array.isArray(list) || list.length !== count || !list.every(Number.isFinite)) throw new Error(refusal);
  return list;
}

/**
 * Only what is no finite number is refused; one out of range moves to the nearest limit.
 */
export function clamped(value: number, least: number, most: number, refusal: string): number {
  if (!Number.isFinite(value)) throw new Error(refusal);
  return clamp(value, least, most);
}

export function checkedColour(colour: RGB): RGB {
  const refusal = 'Invalid colour.';
  // The count and the kind of the parts are checked first; then a part such as 1.2 becomes 1, and
  // -0.1 becomes 0.
  return checkedNumbers(colour, 3, refusal).map(part => clamped(part, 0, 1, refusal)) as RGB;
}

export function checkedPoint(point: Point): Point {
  return checkedNumbers(point, 2, 'Invalid point.');
}

/** With its corners in order. */
export function normRect(rect: Rect): Rect {
  // Any two opposite corners will do: [50, 80, 10, 20] comes out as [10, 20, 50, 80].
  return transformRect(checkedNumbers(rect, 4, 'Invalid rectangle.'), IDENTITY);
}
