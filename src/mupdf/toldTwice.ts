// Where a file states the text of some glyphs (its /ActualText), MuPDF tells those twice that the file's own map names alike: once,
// without a width, at the end of the stated text, and again where they are drawn.
import { INDIC } from '../shared/text/indic';
import type { TextChar, TextLine } from '../shared/operations/core';
import { spanOf } from './linePlaces';

const MARK = /^\p{M}/u;
/** A share of the letters' size. */
const NO_WIDTH = 0.01;

/** In other scripts, a ligature of three letters may well end in the same one twice. */
const MAY_REPEAT = new RegExp(`\\p{M}|${INDIC.source}`, 'u');

export function toldOnce(line: TextLine): TextLine {
  const { chars, direction } = line;
  if (!MAY_REPEAT.test(line.text)) return line;
  const spans = chars.map(({ quad }) => spanOf(quad, direction));
  const isNarrow = (at: number) => spans[at]!.to - spans[at]!.from < NO_WIDTH * chars[at]!.size;
  /** Whether the `count` letters that end at `at` stand there once more. */
  const isRepeated = (at: number, count: number) =>
    at + 1 >= count &&
    chars
      .slice(at + 1 - count, at + 1)
      .every(({ c }, step) => chars[at + 1 + step]?.c === c && isNarrow(at + 1 - count + step)) &&
    Math.abs(spans[at + 1]!.from - spans[at]!.from) < NO_WIDTH * chars[at]!.size &&
    (MARK.test(chars[at]!.c) || (INDIC.test(chars[at]!.c) && isNarrow(at + 1)));
  const repeated = new Set<TextChar>();
  chars.forEach((_, at) => {
    const count = [3, 2, 1].find(count => isRepeated(at, count));
    for (const char of count ? chars.slice(at + 1 - count, at + 1) : []) repeated.add(char);
  });
  if (!repeated.size) return line;
  const kept = chars.filter(char => !repeated.has(char));
  return { ...line, text: kept.map(({ c }) => c).join(''), chars: kept };
}
