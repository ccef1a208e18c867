// The spaces that points and rectangles live in. Lengths are points (1/72 inch) in all of them.
// A plain list of numbers fits every space, but a value of one space is refused where another is asked for.

/**
 * - `user`: PDF user space, as content streams have it; y grows upwards.
 * - `page`: the crop box with the page's own rotation undone; origin top left, y down. Tools and selections use it.
 * - `shown`: `page` turned by the page's own rotation. This is MuPDF's page space: text, links and tiles come in it.
 * - `view`: `shown` turned further by the tab's view rotation, unscaled. The pointer moves in it.
 * - `layout`: the crop box turned so that the page's main text reads from left to right; origin top left, y down.
 */
export type Space = 'user' | 'page' | 'shown' | 'view' | 'layout';

declare const space: unique symbol;
declare const mapping: unique symbol;

export type Point<S extends Space> = [x: number, y: number] & { readonly [space]?: S };
export type Rect<S extends Space> = [x0: number, y0: number, x1: number, y1: number] & { readonly [space]?: S };
/** Upper left, upper right, lower left, lower right. */
export type Quad<S extends Space> = [number, number, number, number, number, number, number, number] & { readonly [space]?: S };
/** Maps (x, y) to (a x + c y + e, b x + d y + f). */
export type Matrix<From extends Space, To extends Space = From> = [
  a: number,
  b: number,
  c: number,
  d: number,
  e: number,
  f: number,
] & { readonly [mapping]?: [From, To] };

export type QuarterTurn = 0 | 90 | 180 | 270;

/** The nearest quarter turn, as readers take it: files store any number. */
export function normaliseRotation(degrees: number): QuarterTurn {
  return ((((Math.round(degrees / 90) % 4) + 4) % 4) * 90) as QuarterTurn;
}
