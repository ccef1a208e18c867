// The quadrilaterals in which the PDF library tells where text lies, in points of the page as shown.
import type { Quad } from '../../shared/pageSpaces';
import { bounds, type Point, type Rect } from './geometry';

/** The library's numbers have single precision. */
export const SLACK = 0.01;

export function rectQuad([x0, y0, x1, y1]: Rect): Quad<'shown'> {
  return [x0, y0, x1, y0, x0, y1, x1, y1];
}

/** Upper left, upper right, lower right, lower left. Some programs store a quad in this order already. */
export function quadCorners(quad: Quad<'shown'>): Point[] {
  const [first, second, third, fourth] = [0, 2, 4, 6].map((at): Point => [quad[at]!, quad[at + 1]!]) as [
    Point,
    Point,
    Point,
    Point,
  ];
  const runsBack = (second[0] - first[0]) * (fourth[0] - third[0]) + (second[1] - first[1]) * (fourth[1] - third[1]) < 0;
  return runsBack ? [first, second, third, fourth] : [first, second, fourth, third];
}

export function quadBounds(quad: Quad<'shown'>): Rect {
  return bounds(quadCorners(quad));
}

export function quadCenter(quad: Quad<'shown'>): Point {
  return [(quad[0] + quad[2] + quad[4] + quad[6]) / 4, (quad[1] + quad[3] + quad[5] + quad[7]) / 4];
}

/** Edges count. */
export function insideRect([x, y]: Point, [x0, y0, x1, y1]: Rect): boolean {
  return x >= x0 - SLACK && x <= x1 + SLACK && y >= y0 - SLACK && y <= y1 + SLACK;
}
