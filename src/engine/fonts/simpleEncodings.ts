// What the one-byte codes of a simple font stand for: a base encoding, changed by the font's Differences.
import type { PDFObject } from 'mupdf';
import { elements, get } from '../base/pdfObjects';
import { glyphUnicode, namedCharacters, proseUnicode } from './glyphNames';
import { PDF_DOC_CHARACTERS } from './pdfText';
import { encodedGlyphs, isTabledEncoding, type StandardMetrics } from './standardFonts';

/** Both by code. */
/** Two may be digits. */
const FEWEST_NUMBERED = 3;

export interface SimpleEncoding {
  unicode: Map<number, string>;
  names: Map<number, string>;
}

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index);
const PRINTABLE_ASCII = range(32, 126);

export function isKnownEncoding(encoding: string): boolean {
  return isTabledEncoding(encoding) || ['StandardEncoding', 'MacRomanEncoding', 'PDFDocEncoding'].includes(encoding);
}

/** An encoding of an unknown name is taken for printable ASCII. */
export function simpleMap(encoding: string): SimpleEncoding {
  const unicode = new Map<number, string>();
  const names = new Map<number, string>();
  if (isTabledEncoding(encoding)) {
    for (const { code, name, text } of encodedGlyphs(encoding)) {
      if (!unicode.has(code)) unicode.set(code, text);
      names.set(code, name);
    }
  } else if (encoding === 'MacRomanEncoding') {
    const characters = new TextDecoder('macintosh').decode(Uint8Array.from(range(0, 255)));
    for (const code of range(0, 255)) unicode.set(code, characters[code]!);
  } else {
    for (const code of PRINTABLE_ASCII) unicode.set(code, String.fromCharCode(code));
    if (encoding === 'PDFDocEncoding') {
      for (const [code, text] of PDF_DOC_CHARACTERS) unicode.set(code, text);
      for (const code of range(161, 255)) unicode.set(code, String.fromCharCode(code));
    }
  }
  return { unicode, names };
}

/** Whether a font's glyphs are named by their codes alone, from the first on: then nobody can tell its letters. */
export function areNumbered(encoding: PDFObject): boolean {
  const [first, ...names] = elements(get(encoding, 'Differences'));
  if (!first?.isNumber() || ![0, 1].includes(first.asNumber()) || names.length < FEWEST_NUMBERED) return false;
  const isNumbered = (name: PDFObject, at: number) =>
    name.isName() && ['.notdef', String(first.asNumber() + at)].includes(name.asName());
  return names.every(isNumbered);
}

/** Applies the Differences of an encoding dictionary to both maps. */
export function differences(encoding: PDFObject, unicode: Map<number, string>, names: Map<number, string>): void {
  let code = 0;
  for (const element of elements(get(encoding, 'Differences'))) {
    if (element.isNumber()) code = element.asNumber();
    else if (element.isName()) {
      names.set(code, element.asName());
      unicode.set(code++, proseUnicode(element.asName()));
    }
  }
}

/** The whole encoding of a simple font. `metrics` are those of a standard font, whose glyphs are known by name. */
export function simpleEncoding(base: string, entry: PDFObject, metrics: StandardMetrics | undefined): SimpleEncoding {
  const { unicode, names } = simpleMap(base);
  const glyphNames = [...(metrics?.widths.keys() ?? [])];
  if (metrics && base === 'StandardEncoding')
    for (const [index, code] of PRINTABLE_ASCII.entries()) {
      names.set(code, glyphNames[index]!);
      unicode.set(code, glyphUnicode(glyphNames[index]!) || unicode.get(code)!);
    }
  differences(entry, unicode, names);
  // Those of ZapfDingbats are called "a73" and the like, which in other fonts are numbers of letters.
  const signs = new Map(base === 'ZapfDingbats' ? encodedGlyphs(base).map(({ name, text }) => [name, text]) : []);
  for (const [code, name] of names) if (signs.has(name)) unicode.set(code, signs.get(name)!);
  const nameOfText = new Map(glyphNames.map(name => [glyphUnicode(name), name]));
  for (const [code, text] of unicode)
    if (text && !names.has(code) && nameOfText.has(text)) names.set(code, nameOfText.get(text)!);
  return { unicode, names };
}

/** The codes of StandardEncoding, in order. */
const STANDARD_CODES = [
  ...PRINTABLE_ASCII,
  ...range(161, 175),
  ...range(177, 180),
  ...range(182, 189),
  191,
  ...range(193, 200),
  ...[202, 203, 205, 206, 207, 208, 225, 227, 232, 233, 234, 235, 241, 245, 248, 249, 250, 251],
];

/** Codes that Windows leaves free. */
const WINDOWS_BULLETS = new Set([127, 129, 141, 143, 144, 157]);

/** What MacRomanEncoding and PDFDocEncoding have beyond WinAnsiEncoding and the glyph table. */
const RARE_GLYPHS = namedCharacters(
  'fi fl fraction breve dotaccent ring hungarumlaut ogonek caron partialdiff radical lozenge Delta',
  'ﬁﬂ⁄˘˙˚˝˛ˇ∂√◊\u2206',
);

/**
 * A standard font's own widths by code. Codes that the encoding leaves without a glyph name are measured too:
 * a guessed width for an "ê" would misplace everything behind it on its line.
 */
export function standardWidths(base: string, { unicode, names }: SimpleEncoding, metrics: StandardMetrics): Map<number, number> {
  const glyphNames = [...metrics.widths.keys()];
  const nameOfText = new Map(encodedGlyphs('WinAnsiEncoding').map(({ name, text }) => [text, name]));
  for (const [name, text] of RARE_GLYPHS) nameOfText.set(text, name);
  function builtInName(code: number): string | undefined {
    if (base === 'StandardEncoding') return glyphNames[STANDARD_CODES.indexOf(code)];
    return base === 'WinAnsiEncoding' && WINDOWS_BULLETS.has(code) ? 'bullet' : undefined;
  }

  const widths = new Map<number, number>();
  for (const code of range(0, 255)) {
    const name = names.get(code) ?? builtInName(code) ?? nameOfText.get(unicode.get(code) ?? '');
    const width = metrics.widths.get(name ?? '');
    if (width !== undefined) widths.set(code, width);
  }
  return widths;
}
