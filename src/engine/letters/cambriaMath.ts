// Reads the letters of Word's equations where a printer driver wrote the file: it takes the numbers that the glyphs have in their font
// for characters, which no reader can tell. All versions of the font number them alike.
import type { PDFDocument } from 'mupdf';
import type { PageModel } from '../content/model';
import { retell, textRuns } from '../paragraphs/runs';
import { visitDrawnGlyphs } from './drawnGlyphs';

const CAMBRIA_MATH = /^Cambria ?Math/;

const lettersFrom = (first: number) => Array.from({ length: 26 }, (_, at) => String.fromCodePoint(first + at));
/** Unicode had the italic "h" before all others: it stands for Planck's constant. */
const ITALIC = [...lettersFrom(0x1d434), ...lettersFrom(0x1d44e).with(7, 'ℎ')];
const BOLD_ITALIC = [...lettersFrom(0x1d468), ...lettersFrom(0x1d482)];
/** From a number on. The second letters and the last digits are those for exponents and indices. */
const NUMBERED: [from: number, signs: string[]][] = [
  [0x1e1, [...',;']],
  [0x1e4, [...'.…']],
  [0x200, [...'/|']],
  [0x372, [...'0123456789']],
  [0x723, ITALIC],
  [0x7e4, ['𝜇']],
  [0x7ea, ['𝜎']],
  [0x7ec, ['𝜏']],
  [0x86d, BOLD_ITALIC],
  [0xb34, [...'0123456789+−']],
  [0xbba, ITALIC],
  [0xd45, [...'+−']],
  [0xd48, ['×']],
  [0xd4c, [...'=≠']],
  [0xd4f, [...'<>≤']],
  [0x123a, [...'(){}']],
];
const SIGNS = new Map(NUMBERED.flatMap(([from, signs]) => signs.map((sign, at) => [from + at, sign] as const)));

const UNKNOWN = '\ufffd';
/** Some programs tell so of accents, which begin where their letters do. */
const NO_CHARACTER = '\0';
const ACCENTS = new Map([[0xddc, '\u0302']]);
/** The font has no letters of the scripts from Syriac to Amharic, but glyphs with such numbers. */
const MAY_BE_NUMBER = /[\0\ufffd\u0700-\u139f]/;

/** Changes the model. */
export function readCambriaMath(pdf: PDFDocument, model: PageModel): void {
  const runs = textRuns(model).filter(
    ({ text, fontKey }) => MAY_BE_NUMBER.test(text) && CAMBRIA_MATH.test(model.fonts.get(fontKey)?.baseName ?? ''),
  );
  if (!runs.length) return;
  const glyphs = runs.flatMap(run => run.glyphs);
  visitDrawnGlyphs(pdf, model, glyphs, (glyph, _, gid) => {
    if (glyph.unicode === NO_CHARACTER) glyph.unicode = ACCENTS.get(gid) ?? NO_CHARACTER;
    else if (glyph.unicode === UNKNOWN || glyph.unicode.codePointAt(0) === gid) glyph.unicode = SIGNS.get(gid) ?? UNKNOWN;
  });
  retell(runs);
}
