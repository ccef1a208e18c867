// How far a paragraph's old lines are squeezed and stretched when it is set anew. The editor shows what the engine will do.

/** The share of its room by which the editor, too, squeezes an old line that another font has made wider. */
export const MOST_SQUEEZED = 0.08;
/** A line of a block that falls short by more than this share is left short. */
export const MOST_STRETCHED = 0.2;

/** The margin at which nearly all of these lines end. Nothing for ragged text. */
export function commonMargin(margins: number[]): number | undefined {
  const middle = margins.toSorted((a, b) => a - b)[margins.length >> 1] ?? 0;
  const flush = margins.filter(margin => Math.abs(margin - middle) <= 0.5).length;
  return flush >= 2 && flush >= 0.75 * margins.length ? middle : undefined;
}
