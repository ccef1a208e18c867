// The line that goes on with another one need not be the next one that MuPDF lists: it lists tables by their rows, and captions
// and columns by turns. Searches look at both orders.
import { placed } from '../../mupdf/text/places/linePlaces';
import type { TextLine } from '../../shared/operations/core';
import { LINE_END, type Letter } from './findText';

/** All are shares of the letters' size. */
const SAME_ROW = 0.2;
const WIDEST_GAP = 1.5;
const NEXT_ROW = { nearest: 0.6, farthest: 2.2 };
const LEAST_OVERLAP = 0.5;
/** Smaller letters are those of a note, larger ones a heading's. */
const LIKE_SIZE = 0.75;

/** How many times as large as its word an initial is at least. */
const INITIAL = 1.8;

interface Row {
  at: number;
  direction: TextLine['direction'];
  from: number;
  to: number;
  baseline: number;
  size: number;
}

/** The lines by their positions, each followed by the one that goes on with it. None where that is the order of the list. */
export function orderReadOn(lines: TextLine[]): number[] {
  const rows = lines.map(rowOf);
  const downwards = rows.filter(row => row !== undefined).sort((a, b) => a.baseline - b.baseline);
  const below = new Map(downwards.map((row, place) => [row.at, rowBelow(row, downwards, place)]));
  const order = new Set<number>();
  for (let first = 0; first < lines.length; first++) {
    for (let at: number | undefined = first; at !== undefined && !order.has(at);) {
      order.add(at);
      at = isOnRow(rows[at], rows[at + 1]) ? at + 1 : below.get(at);
    }
  }
  return [...order].some((line, place) => line !== place) ? [...order] : [];
}

function rowOf({ chars, direction }: TextLine, at: number): Row | undefined {
  const letters = chars.filter(({ c }) => c.trim());
  if (!letters.length) return undefined;
  const { baseline, size } = placed(
    letters.reduce((best, char) => (char.size > best.size ? char : best)),
    direction,
  );
  const [first, last] = [placed(letters[0]!, direction), placed(letters.at(-1)!, direction)];
  return { at, direction, baseline, size, from: Math.min(first.start, last.start), to: Math.max(first.end, last.end) };
}

const runsAlike = (a: Row, b: Row) => a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1] > 0.999;

function isOnRow(row: Row | undefined, next: Row | undefined): boolean {
  if (!row || !next || !runsAlike(row, next) || Math.abs(next.baseline - row.baseline) > SAME_ROW * row.size) return false;
  const gap = next.from - row.to;
  return gap > -SAME_ROW * row.size && gap < WIDEST_GAP * row.size;
}

/** The nearest one, and of several pieces on that row the first. */
function rowBelow(row: Row, downwards: Row[], place: number): number | undefined {
  let found: Row | undefined;
  for (let next = place + 1; next < downwards.length; next++) {
    const other = downwards[next]!;
    const distance = other.baseline - row.baseline;
    if (distance > NEXT_ROW.farthest * row.size || (found && other.baseline - found.baseline > SAME_ROW * row.size)) break;
    if (distance < NEXT_ROW.nearest * row.size || !runsAlike(row, other)) continue;
    if (Math.min(row.size, other.size) < LIKE_SIZE * Math.max(row.size, other.size)) continue;
    if (Math.min(row.to, other.to) - Math.max(row.from, other.from) < LEAST_OVERLAP * row.size) continue;
    if (!found || other.from < found.from) found = other;
  }
  return found?.at;
}

/** Whether letters in that order belong together only in it. Found in the order of the list, they are found already. */
export function readsOnElsewhere(letters: { line: number }[]): boolean {
  return letters.some(({ line }, at) => at > 0 && line !== letters[at - 1]!.line && line !== letters[at - 1]!.line + 1);
}

/** What stands between a line and the next one that is searched. */
export const endOf = (line: TextLine, next: TextLine | undefined): Letter => ({
  c: LINE_END,
  isDoubtful: isInitialOf(next, line) || undefined,
  isWithinRow: isBefore(line, next) || undefined,
});

/** On one row, as the cells of a table. */
function isBefore({ chars, direction }: TextLine, next: TextLine | undefined): boolean {
  const [last, first] = [chars.at(-1), next?.chars[0]];
  if (!last || !first || direction[0] * next!.direction[0] + direction[1] * next!.direction[1] < 0.999) return false;
  const [a, b] = [placed(last, direction), placed(first, direction)];
  return Math.abs(b.baseline - a.baseline) < SAME_ROW * a.size && b.start >= a.end;
}

/** Whether a line is the large first letter of a paragraph, beside which its word goes on. */
function isInitialOf(next: TextLine | undefined, { chars: [initial, ...others], bbox: [, top, right, foot] }: TextLine): boolean {
  const second = next?.chars[0];
  if (!initial || !second || others.length || !/^\p{Lu}/u.test(initial.c) || initial.size < INITIAL * second.size) return false;
  const [left, above, , below] = next.bbox;
  return Math.abs(left - right) < second.size && above < foot && below > top;
}
