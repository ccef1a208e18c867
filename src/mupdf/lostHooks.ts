// An "r" before an Indic syllable is read first and drawn last, as a hook. Where a font has no bold letters, browsers draw some in a
// font of shapes, and the hook often in a second one: then MuPDF drops what the file states of it (in its /ActualText).
import type { TextChar, TextLine } from '../shared/operations/core';
import { BLOCK, INDIC, isVirama, RA, VIRAMA } from '../shared/text/indic';
import { spanOf } from './linePlaces';

/** As MuPDF names fonts that draw their letters. */
const OF_SHAPES = /^Type3/;
const UNKNOWN = '\ufffd';
const MARK = /^\p{M}/u;
/** In points. */
const SAME_PLACE = 0.1;

export const mayLackHooks = ({ text, chars }: TextLine) => INDIC.test(text) && chars.some(({ font }) => OF_SHAPES.test(font));

/** `drawn` holds the page's lines without regard to what the file says of them. */
export function withHooks(line: TextLine, drawn: TextLine[]): TextLine {
  if (!mayLackHooks(line)) return line;
  const chars = [...line.chars];
  const placeOf = ({ origin: [x, y] }: TextChar) =>
    chars.findLastIndex(({ origin }) => Math.hypot(origin[0] - x, origin[1] - y) < SAME_PLACE);
  for (const other of drawn) {
    other.chars.forEach((hook, at) => {
      const { from, to } = spanOf(hook.quad, other.direction);
      if (hook.c !== UNKNOWN || to - from > SAME_PLACE || !at || placeOf(hook) >= 0) return;
      let first = placeOf(other.chars[at - 1]!);
      // Else the sign is told, but elsewhere.
      const isLost = chars[first - 1]?.c === other.chars[at - 2]?.c && chars[first + 1]?.c === other.chars[at + 1]?.c;
      if (first < 0 || !isLost || !INDIC.test(chars[first]!.c)) return;
      while (first > 0 && (MARK.test(chars[first]!.c) || isVirama(chars[first - 1]!.c))) first--;
      if (MARK.test(chars[first]!.c)) return;
      const block = chars[first]!.c.codePointAt(0)! & ~(BLOCK - 1);
      const { quad } = chars[first]!;
      const narrow: TextChar['quad'] = [quad[0], quad[1], quad[0], quad[1], quad[4], quad[5], quad[4], quad[5]];
      const [letter, sign] = [RA, VIRAMA].map(code => ({
        ...chars[first]!,
        c: String.fromCodePoint(block + code),
        quad: narrow,
      }));
      chars.splice(first, 0, letter!, sign!);
    });
  }
  return chars.length > line.chars.length ? { ...line, text: chars.map(({ c }) => c).join(''), chars } : line;
}
