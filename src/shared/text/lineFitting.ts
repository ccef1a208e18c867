// How a paragraph's old lines are narrowed and stretched when it is set anew. The editor shows what the engine will do.
import { commonEnds } from './commonEnds';

/** An old line that another font makes wider is drawn narrower, down to this share, before it drops its last word. */
export const NARROWEST = 0.82;
/** A line of a block that falls short by more than this share is left short. */
export const MOST_STRETCHED = 0.2;
/** A line that has gained no more letters than this was corrected, not extended. */
const CORRECTION = 2;

/** Whether the edit has left the line at this place alone, or only corrected it. All lines come trimmed. */
export function isKeptLine(line: string, place: number, oldLines: readonly string[]): boolean {
  const old = oldLines[place] ?? '';
  const { prefix, suffix } = commonEnds(old, line);
  return oldLines.includes(line) || (line.length <= old.length + CORRECTION && prefix + suffix >= old.length / 2);
}

/** The margin at which nearly all of these lines end, within one text size of the frame. Nothing for ragged text. */
export function commonMargin(margins: number[], size: number): number | undefined {
  const middle = margins.toSorted((a, b) => a - b)[margins.length >> 1] ?? 0;
  const flush = margins.filter(margin => Math.abs(margin - middle) <= 0.5).length;
  return flush >= 2 && flush >= 0.75 * margins.length && middle <= size ? middle : undefined;
}
