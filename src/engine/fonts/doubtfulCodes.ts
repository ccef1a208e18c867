// The codes of a font whose letters its map may hide, by what its dictionaries say alone: joined letters, such as the "ti" of Word on a
// Mac, are told as a single letter or not at all.
import type { PDFObject } from 'mupdf';
import { get, isPresent, latin, n, numbers, s } from '../base/pdfObjects';
import { cidWidths } from './cidMetrics';
import { toUnicodeMap } from './cmaps';
import { fontDictionaries, fontFile, type FontDictionaries } from './describeFont';

/** A glyph that is so much wider than another one of the same letter, in thousandths of the text size, may be joined letters. */
const WIDER = 20;
/** Of more, most are those of glyphs that no page shows. */
const MOST_UNTOLD = 20;
/** Longer maps are those of Chinese or of whole fonts. */
const LONGEST_MAP = 16_000;
const WHOLE_FONT = /<[\da-f]{2}0[01]>\s*<[\da-f]{2}ff>\s*[<[]/i;
const FIRST_SIGN = 0x21;
const NO_GLYPH = 0;

/** With the letter that the font tells for each, where it tells the same for a narrower glyph. */
export function doubtfulCodes(font: PDFObject): Map<number, string | undefined> {
  const doubtful = new Map<number, string | undefined>();
  const dictionaries = fontDictionaries(font);
  const map = get(font, 'ToUnicode');
  if (!map.isStream() || !fontFile(dictionaries.descriptor) || !tellsLettersOnce(dictionaries)) return doubtful;
  const text = latin(map);
  if (text.length > LONGEST_MAP || WHOLE_FONT.test(text)) return doubtful;
  const letters = toUnicodeMap(map);
  if (!letters.size) return doubtful;

  const isComposite = dictionaries.subtype === 'Type0';
  const widths = isComposite ? cidWidths(dictionaries.descendant) : simpleWidths(font);
  const untold = [...widths.keys()].filter(code => !letters.has(code) && code !== NO_GLYPH);
  if (untold.length <= MOST_UNTOLD) for (const code of untold) doubtful.set(code, undefined);

  const defaultWidth = isComposite ? n(get(dictionaries.descendant, 'DW'), 1000) : 0;
  const narrowest = new Map<string, number>();
  const widthOf = (code: number) => widths.get(code) ?? defaultWidth;
  for (const [code, letter] of letters) narrowest.set(letter, Math.min(widthOf(code), narrowest.get(letter) ?? Infinity));
  for (const [code, letter] of letters)
    if ([...letter].length === 1 && widthOf(code) > narrowest.get(letter)! + WIDER) doubtful.set(code, letter);

  if (!isComposite) for (const code of countedCodes(letters)) doubtful.set(code, undefined);
  return doubtful;
}

/** A simple font with an encoding tells its letters twice. */
function tellsLettersOnce({ subtype, encoding }: FontDictionaries): boolean {
  if (subtype === 'Type0') return /^Identity-[HV]$/.test(s(encoding));
  return subtype !== 'Type3' && !isPresent(encoding);
}

function simpleWidths(font: PDFObject): Map<number, number> {
  const first = n(get(font, 'FirstChar'));
  return new Map(numbers(get(font, 'Widths')).flatMap((width, at) => (width ? [[first + at, width] as const] : [])));
}

/** Quartz numbers glyphs in the order of their use, and writes a code as itself where it knows no letter for it. */
function countedCodes(letters: Map<number, string>): number[] {
  const codes = [...letters.keys()];
  const areCounted = codes.every(code => code >= FIRST_SIGN && code < FIRST_SIGN + codes.length);
  return areCounted ? codes.filter(code => letters.get(code) === String.fromCharCode(code)) : [];
}
