// The figures of a font whose map names several glyphs the same one: Word does so in Arabic text, where 1995 is told as 9111.
import type { PDFObject } from 'mupdf';
import { get, isPresent, s } from '../base/pdfObjects';
import { toUnicodeMap } from './cmaps';
import { fontDictionaries } from './describeFont';

const FIGURE = /^\d$/;
/** Brackets may be named by what they are from right to left. */
const TELLING_SIGN = /^[ -~]$/;
const BRACKET = /^[()<>[\]{}]$/;
const LEAST_SIGNS = 2;

/**
 * What each of them is by its glyph's place. A TrueType font has its figures in a row, as far from their own codes as its other signs
 * are, which tells them beyond doubt.
 */
export function misnamedFigures(font: PDFObject): Map<number, string> {
  const { subtype, descendant, encoding } = fontDictionaries(font);
  const map = get(font, 'ToUnicode');
  const isInOrder = s(get(descendant, 'Subtype')) === 'CIDFontType2' && !get(descendant, 'CIDToGIDMap').isStream();
  if (subtype !== 'Type0' || !/^Identity-[HV]$/.test(s(encoding)) || !isPresent(map) || !isInOrder) return new Map();

  const told = [...toUnicodeMap(map)];
  const figures = told.filter(([, text]) => FIGURE.test(text));
  if (new Set(figures.map(([, text]) => text)).size === figures.length) return new Map();
  const signs = told.filter(([, text]) => TELLING_SIGN.test(text) && !FIGURE.test(text) && !BRACKET.test(text));
  const distances = new Set(signs.map(([code, text]) => text.charCodeAt(0) - code));
  if (signs.length < LEAST_SIGNS || distances.size > 1) return new Map();
  const [distance = 0] = distances;
  const seen = figures.map(([code]) => [code, String.fromCharCode(code + distance)] as const);
  return new Map(seen.every(([, text]) => FIGURE.test(text)) ? seen : []);
}
