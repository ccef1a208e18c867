// How the characters of a line lie along it.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import type { Quad, Rect } from '../../../shared/pageSpaces';
import type { GapBefore, PlacedLetter } from '../../../shared/text/placedLetters';

export interface Span {
  from: number;
  to: number;
}

type Direction = TextLine['direction'];

/** Shares of the letters' size. */
const SAME_HEIGHT = 0.2;
export const WIDEST_GAP = 1;

/** By the lower edge, where the letters stand. */
export function spanOf(quad: Quad<'shown'>, [dx, dy]: Direction): Span {
  const [one, other] = [quad[4] * dx + quad[5] * dy, quad[6] * dx + quad[7] * dy];
  return { from: Math.min(one, other), to: Math.max(one, other) };
}

/** The same number for places that are the same to a hundredth of a point. */
export const placeOf = ([x, y]: TextChar['origin']) => Math.round(100 * x) * 1e8 + Math.round(100 * y);

export function extentOf(chars: TextChar[]): Rect<'shown'> {
  const box: Rect<'shown'> = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { quad } of chars) {
    for (let at = 0; at < 8; at += 2) {
      box[0] = Math.min(box[0], quad[at]!);
      box[1] = Math.min(box[1], quad[at + 1]!);
      box[2] = Math.max(box[2], quad[at]!);
      box[3] = Math.max(box[3], quad[at + 1]!);
    }
  }
  return box;
}

/** True for two parts of what is seen as one line. */
export function sharesRow(a: TextLine, b: TextLine): boolean {
  const [first, second] = [a.chars[0], b.chars[0]];
  if (!first || !second) return false;
  const [dx, dy] = a.direction;
  const across = ({ origin: [x, y] }: TextChar) => y * dx - x * dy;
  if (dx * b.direction[0] + dy * b.direction[1] < 0.999) return false;
  if (Math.abs(across(first) - across(second)) > SAME_HEIGHT * first.size) return false;
  const [left, right] = [a, b].map(({ chars }) => {
    const spans = chars.map(({ quad }) => spanOf(quad, a.direction));
    return { from: Math.min(...spans.map(({ from }) => from)), to: Math.max(...spans.map(({ to }) => to)) };
  }) as [Span, Span];
  return Math.max(left.from, right.from) - Math.min(left.to, right.to) < WIDEST_GAP * first.size;
}

export function placed({ c, quad, origin: [x, y], size }: TextChar, direction: Direction): PlacedLetter {
  const { from, to } = spanOf(quad, direction);
  return { text: c, start: from, end: to, baseline: y * direction[0] - x * direction[1], size };
}

/** For a gap that is seen as a blank though none was drawn. `left` and `right` are its neighbours on the page. */
export function blankBetween(left: TextChar, right: TextChar, gap: GapBefore): TextChar {
  const [a, b] = [left.quad, right.quad];
  const quad: Quad<'shown'> = [a[2], a[3], b[0], b[1], a[6], a[7], b[4], b[5]];
  return { ...left, c: ' ', origin: [a[6], a[7]], quad, isUndrawn: true, ...(gap === 'doubtful' ? { isDoubtful: true } : {}) };
}
