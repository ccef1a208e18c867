// Matrices, points and rectangles in the PDF convention: the thing to map comes first, and matrices apply from left to right.

/** Maps (x, y) to (a x + c y + e, b x + d y + f). These plain lists fit every space of shared/pageSpaces. */
export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];
export type Point = [x: number, y: number];
export type Rect = [x0: number, y0: number, x1: number, y1: number];

/** Copy it before changing it. */
export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];

export function invert([a, b, c, d, e, f]: Matrix): Matrix {
  const determinant = a * d - b * c;
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-12) throw new Error('Singular matrix');
  // Adding 0 turns a negative zero into a plain one.
  return [d, -b, -c, a, c * f - d * e, b * e - a * f].map(value => value / determinant + 0) as Matrix;
}

/** Readers give it to a page that states no box. Copy it before changing it. */
export const UNSTATED_BOX: Rect = [0, 0, 612, 792];

/** The matrix that applies `a`, then `b`. */
export function concat(a: Matrix, b: Matrix): Matrix {
  return [
    a[0] * b[0] + a[1] * b[2],
    a[0] * b[1] + a[1] * b[3],
    a[2] * b[0] + a[3] * b[2],
    a[2] * b[1] + a[3] * b[3],
    a[4] * b[0] + a[5] * b[2] + b[4],
    a[4] * b[1] + a[5] * b[3] + b[5],
  ];
}

export function translate(tx: number, ty: number): Matrix {
  return [1, 0, 0, 1, tx, ty];
}

export function point(p: Point, m: Matrix): Point {
  return [m[0] * p[0] + m[2] * p[1] + m[4], m[1] * p[0] + m[3] * p[1] + m[5]];
}

/** Without Math.hypot, which takes ten times as long: the search for characters measures millions. */
export function distance(a: Point, b: Point): number {
  return Math.sqrt((a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2);
}

/** The rectangle around the four mapped corners. */
export function transformRect(rect: Rect, m: Matrix): Rect {
  // Without making the corners, or taking lists apart: every glyph of a page comes through here.
  const ax0 = m[0] * rect[0];
  const ax1 = m[0] * rect[2];
  const bx0 = m[1] * rect[0];
  const bx1 = m[1] * rect[2];
  const cy0 = m[2] * rect[1];
  const cy1 = m[2] * rect[3];
  const dy0 = m[3] * rect[1];
  const dy1 = m[3] * rect[3];
  return [
    Math.min(ax0, ax1) + Math.min(cy0, cy1) + m[4],
    Math.min(bx0, bx1) + Math.min(dy0, dy1) + m[5],
    Math.max(ax0, ax1) + Math.max(cy0, cy1) + m[4],
    Math.max(bx0, bx1) + Math.max(dy0, dy1) + m[5],
  ];
}

export function expand([x0, y0, x1, y1]: Rect, by: number): Rect {
  return [x0 - by, y0 - by, x1 + by, y1 + by];
}

/** Without points, the rectangle that changes nothing in a `union`. */
export function bounds(points: Point[]): Rect {
  const box: Rect = [Infinity, Infinity, -Infinity, -Infinity];
  for (const p of points) {
    box[0] = Math.min(box[0], p[0]);
    box[1] = Math.min(box[1], p[1]);
    box[2] = Math.max(box[2], p[0]);
    box[3] = Math.max(box[3], p[1]);
  }
  return box;
}

export function union(a: Rect, b: Rect): Rect {
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])];
}

/** Rectangles that lie apart give one of no area, never an inverted one: mapping that would turn it into a real one. */
export function intersect(a: Rect, b: Rect): Rect {
  const x0 = Math.max(a[0], b[0]);
  const y0 = Math.max(a[1], b[1]);
  return [x0, y0, Math.max(x0, Math.min(a[2], b[2])), Math.max(y0, Math.min(a[3], b[3]))];
}

/** Whether the second lies within the first. */
export function contains([x0, y0, x1, y1]: Rect, inner: Rect): boolean {
  return inner[0] >= x0 && inner[1] >= y0 && inner[2] <= x1 && inner[3] <= y1;
}

/** 0 for an inverted rectangle. */
export function area([x0, y0, x1, y1]: Rect): number {
  return Math.max(0, x1 - x0) * Math.max(0, y1 - y0);
}
