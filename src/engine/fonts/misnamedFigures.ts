// The figures of a font whose map takes them for each other: Word does so in Arabic text, where 1995 is told as 9111.
import type { PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { get, isPresent, s, streamBytes } from '../base/pdfObjects';
import { toUnicodeMap } from './cmaps';
import { fontDictionaries } from './describeFont';

/** Also those of Arabic and of Persian. Each of the three begins at a multiple of sixteen. */
const FIGURE = /^[0-9\u0660-\u0669\u06f0-\u06f9]$/;
const ZEROS = [0x30, 0x660, 0x6f0];
const valueOf = (figure: string) => figure.charCodeAt(0) % 16;
/** Brackets may be named by what they are from right to left. */
const TELLING_SIGN = /^[ -~]$/;
const BRACKET = /^[()<>[\]{}]$/;
const LEAST_SIGNS = 2;
const NO_GLYPH = 0;

type Told = [code: number, text: string][];

/** What they are, as far as the font's program or the places of its glyphs tell it beyond doubt. */
export function misnamedFigures(font: PDFObject): Map<number, string> {
  const { subtype, descendant, descriptor, encoding } = fontDictionaries(font);
  const map = get(font, 'ToUnicode');
  const isInOrder = s(get(descendant, 'Subtype')) === 'CIDFontType2' && !get(descendant, 'CIDToGIDMap').isStream();
  if (subtype !== 'Type0' || !/^Identity-[HV]$/.test(s(encoding)) || !isPresent(map) || !isInOrder) return new Map();

  const told = [...toUnicodeMap(map)];
  const figures = told.filter(([, text]) => FIGURE.test(text));
  // Most fonts have their ten in a row.
  if (new Set(figures.map(([code, text]) => code - valueOf(text))).size < 2) return new Map();
  const program = get(descriptor, 'FontFile2');
  const seen = (program.isStream() && figuresOfProgram(streamBytes(program), told, figures)) || figuresInRow(told, figures);
  return new Map(seen.filter(([code, text]) => figures.some(([other, named]) => other === code && named !== text)));
}

/** By its own map of characters, where that agrees with the font's on other letters. */
function figuresOfProgram(program: Uint8Array, told: Told, figures: Told): Told | undefined {
  return destroyAfter(new mupdf.Font('Figures', program), font => {
    const others = told.filter(([code, text]) => !FIGURE.test(text) && font.encodeCharacter(text.codePointAt(0)!) === code);
    if (others.length < LEAST_SIGNS) return undefined;
    const values = new Map<number, number>();
    for (const zero of ZEROS) for (let value = 0; value < 10; value++) values.set(font.encodeCharacter(zero + value), value);
    values.delete(NO_GLYPH);
    return figures.flatMap(([code, text]): Told => {
      const value = values.get(code);
      return value === undefined ? [] : [[code, String.fromCharCode(text.charCodeAt(0) - valueOf(text) + value)]];
    });
  });
}

/** By their places: a TrueType font has them as far from their own codes as its other signs are. */
function figuresInRow(told: Told, figures: Told): Told {
  if (new Set(figures.map(([, text]) => text)).size === figures.length) return [];
  const signs = told.filter(([, text]) => TELLING_SIGN.test(text) && !FIGURE.test(text) && !BRACKET.test(text));
  const distances = new Set(signs.map(([code, text]) => text.charCodeAt(0) - code));
  if (signs.length < LEAST_SIGNS || distances.size > 1) return [];
  const [distance = 0] = distances;
  const seen = figures.map(([code]): Told[number] => [code, String.fromCharCode(code + distance)]);
  return seen.every(([, text]) => /^\d$/.test(text)) ? seen : [];
}
