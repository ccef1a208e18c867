// Where a file states the text of some glyphs (its /ActualText), MuPDF tells those twice that the file's own map names alike: once
// where they are drawn, and once without a width, at the end of the stated text.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { spanOf } from '../places/linePlaces';
import { RIGHT_TO_LEFT } from '../order/readFromSight';

const MARK = /^\p{M}/u;
/** Shares of the letters' size. */
const NO_WIDTH = 0.01;
const NEAR = 1;
const MOST_LETTERS = 3;

export function toldOnce(line: TextLine): TextLine {
  const { chars, direction } = line;
  if (!/\p{M}/u.test(line.text)) return line;
  const spans = chars.map(({ quad }) => spanOf(quad, direction));
  const isNarrow = (at: number) => spans[at]!.to - spans[at]!.from < NO_WIDTH * chars[at]!.size;
  const areNarrow = (from: number, count: number) => chars.slice(from, from + count).every((_, step) => isNarrow(from + step));
  /** The start of the needless one of two like groups of letters, of which the first begins at `at`. */
  const needless = (at: number, count: number): number | undefined => {
    const second = at + count;
    if (second + count > chars.length) return undefined;
    if (!chars.slice(at, second).every(({ c }, step) => chars[second + step]!.c === c)) return undefined;
    if (Math.abs(spans[second]!.from - spans[second - 1]!.from) > NEAR * chars[at]!.size) return undefined;
    const isOfOnePlace = Math.abs(spans[second]!.from - spans[second - 1]!.from) < NO_WIDTH * chars[at]!.size;
    const { c } = chars[second - 1]!;
    if (areNarrow(at, count) && isOfOnePlace && MARK.test(c)) return at;
    return count > 1 && RIGHT_TO_LEFT.test(c) && areNarrow(second, count) ? second : undefined;
  };
  const repeated = new Set<TextChar>();
  chars.forEach((_, at) => {
    for (let count = MOST_LETTERS; count > 0; count--) {
      const start = needless(at, count);
      if (start === undefined) continue;
      for (const char of chars.slice(start, start + count)) repeated.add(char);
      return;
    }
  });
  if (!repeated.size) return line;
  const kept = chars.filter(char => !repeated.has(char));
  return { ...line, text: kept.map(({ c }) => c).join(''), chars: kept };
}
