// Older files draw an accent as a glyph of its own, over or before its letter. Nobody reads it as one.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { spanOf } from '../places/linePlaces';

/** The marks that these accents are upon a letter. */
const COMBINING = new Map(
  Object.entries({
    '`': '\u0300',
    '´': '\u0301',
    ˆ: '\u0302',
    '^': '\u0302',
    '˜': '\u0303',
    '~': '\u0303',
    '¯': '\u0304',
    '˘': '\u0306',
    '˙': '\u0307',
    '¨': '\u0308',
    '˚': '\u030a',
    '˝': '\u030b',
    ˇ: '\u030c',
    '¸': '\u0327',
    '˛': '\u0328',
  }),
);
const ACCENT = new RegExp(`[${[...COMBINING.keys()].join('').replace('^', '\\^')}]`);
const LETTER = /^\p{L}/u;
/** Letters that have lost their dot to an accent. */
const DOTTED: Record<string, string> = { ı: 'i', ȷ: 'j' };

export const isAccent = (text: string) => COMBINING.has(text);

/** The letter with its accent, when the two make one. */
export function accented(letter: string, accent: string): string | undefined {
  const mark = COMBINING.get(accent);
  return mark && LETTER.test(letter) ? ((DOTTED[letter] ?? letter) + mark).normalize('NFC') : undefined;
}

export function joinAccents(line: TextLine): TextLine {
  if (!ACCENT.test(line.text)) return line;
  const chars = [...line.chars];
  for (let at = 0; at < chars.length; at++) {
    const { c: accent } = chars[at]!;
    if (!isAccent(accent)) continue;
    const beneath = [at - 1, at + 1].find(place => liesUpon(chars, at, place, line.direction));
    if (beneath === undefined) continue;
    const letter = chars[beneath]!;
    chars[beneath] = { ...letter, c: accented(letter.c, accent)! };
    chars.splice(at, 1);
    at = Math.min(at, beneath);
  }
  return chars.length === line.chars.length ? line : { ...line, text: chars.map(({ c }) => c).join(''), chars };
}

function liesUpon(chars: TextChar[], at: number, place: number, direction: TextLine['direction']): boolean {
  const letter = chars[place];
  if (!letter || !LETTER.test(letter.c)) return false;
  const [accent, { from, to }] = [spanOf(chars[at]!.quad, direction), spanOf(letter.quad, direction)];
  const middle = (accent.from + accent.to) / 2;
  return from < middle && middle < to;
}
