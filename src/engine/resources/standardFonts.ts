// The standard fonts, with which MuPDF draws the appearances of annotations and form fields.
import type { FontSimpleEncoding, PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { fallbackFamily, normaliseFontName } from '../../shared/text/fontNames';

const STANDARD = [
  'Helvetica',
  'Helvetica-Bold',
  'Helvetica-Oblique',
  'Helvetica-BoldOblique',
  'Times-Roman',
  'Times-Bold',
  'Times-Italic',
  'Times-BoldItalic',
  'Courier',
  'Courier-Bold',
  'Courier-Oblique',
  'Courier-BoldOblique',
];

const STANDARD_BY_NAME = new Map(
  Object.entries({
    Helv: 'Helvetica',
    HeBo: 'Helvetica-Bold',
    HeOb: 'Helvetica-Oblique',
    HeBO: 'Helvetica-BoldOblique',
    HeBI: 'Helvetica-BoldOblique',
    TiRo: 'Times-Roman',
    TiBo: 'Times-Bold',
    TiIt: 'Times-Italic',
    TiBI: 'Times-BoldItalic',
    Cour: 'Courier',
    CoBo: 'Courier-Bold',
    CoOb: 'Courier-Oblique',
    CoBO: 'Courier-BoldOblique',
    CoBI: 'Courier-BoldOblique',
    ZaDb: 'ZapfDingbats',
    Symb: 'Symbol',
  }),
);

/** Resource names: regular, bold, slanted, and both. */
const NEAREST = {
  Helvetica: ['Helv', 'HeBo', 'HeOb', 'HeBO'],
  Times: ['TiRo', 'TiBo', 'TiIt', 'TiBI'],
  Courier: ['Cour', 'CoBo', 'CoOb', 'CoBO'],
};

/** The standard font that comes nearest to one of any name. `manner` may say "bold" or "italic" where the name doesn't. */
export function nearestStandard(name: string, manner = ''): { family: keyof typeof NEAREST; resource: string } {
  const known = standardFor(name)?.font ?? name;
  const standIn = fallbackFamily(known, '');
  const isSerif = standIn === 'Liberation Serif' || standIn === 'Caladea';
  const family = isSerif ? 'Times' : standIn === 'Liberation Mono' ? 'Courier' : 'Helvetica';
  const { bold, italic } = normaliseFontName(`${known} ${manner}`);
  return { family, resource: NEAREST[family][Number(bold) + 2 * Number(italic)]! };
}

/** The font that a resource name such as "Helv" or "TiRoCYR" stands for. */
export function standardFor(name: string): { font: string; encoding: FontSimpleEncoding } | undefined {
  const font = STANDARD_BY_NAME.get(name.replace(/(GRK|CYR)$/, ''));
  if (!font) return undefined;
  if (name.endsWith('GRK')) return { font, encoding: 'Greek' };
  return { font, encoding: name.endsWith('CYR') ? 'Cyrillic' : 'Latin' };
}

/** MuPDF remembers the fonts it has added even after an undo has removed them. Added before the journal starts, they stay. */
export function prewarmFonts(pdf: PDFDocument): void {
  for (const name of STANDARD) addSimpleFonts(pdf, name, ['Latin', 'Greek', 'Cyrillic']);
  for (const name of ['ZapfDingbats', 'Symbol']) addSimpleFonts(pdf, name, ['Latin']);
}

function addSimpleFonts(pdf: PDFDocument, name: string, encodings: FontSimpleEncoding[]): void {
  destroyAfter(new mupdf.Font(name), font => {
    for (const encoding of encodings) pdf.addSimpleFont(font, encoding).destroy();
  });
}
