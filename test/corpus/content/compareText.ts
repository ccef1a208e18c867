// Holds the interpreter's text against what MuPDF draws: the same characters of the same fonts in the same places.
import type { PDFDocument } from 'mupdf';
import { distance } from '../../../src/engine/base/geometry';
import { get } from '../../../src/engine/base/pdfObjects';
import { interpretPage } from '../../../src/engine/content/interpretPage';
import { flattenObjects, type Glyph, type PageModel } from '../../../src/engine/content/model';
import { getPageDetails } from '../../../src/engine/content/pageDetails';
import { understood } from '../../../src/engine/content/syntax/vocabulary';
import { cachedFont, invalidateFontCache } from '../../../src/engine/fonts/resolveFont';
import type { FontInfo } from '../../../src/engine/fonts/types';
import { drawnGlyphs, type DrawnGlyph } from './drawnGlyphs';

/** In points. */
const TOLERANCE = 0.01;

export const UNEXPLAINED = 'UNEXPLAINED';
const MALFORMED = 'the content is malformed, and is refused for editing';
const SWAPPED = "codes without text: the same characters, but some take a neighbour's (overlapping glyphs, combining marks)";
const ROUNDED = 'MuPDF rounds widths to whole thousandths; with them rounded here too, the places agree';
const NO_WIDTHS = 'a font that is not a standard one states no widths; MuPDF measures a substitute';
const CONTROL = "the font's own map gives a control character, which MuPDF replaces";
const ONLY_HERE = 'MuPDF knows no letter of that code; here it is known by the font of TeX, or by its neighbours';
const FONT_MISSING = 'a font is missing from the resources; MuPDF puts in another';

type FontGlyph = Glyph & { font: FontInfo };

/** Why the page differs, each reason with its first example. Empty for a page that agrees. */
export function compareText(doc: PDFDocument, pageIndex: number): Map<string, string> {
  const model = interpretPage(doc, pageIndex, { fallback: false });
  const ours = glyphsOf(model);
  const theirs = drawnGlyphs(doc, pageIndex);
  const reasons = new Map<string, string>();
  const otherwise = isMalformed(model) ? MALFORMED : UNEXPLAINED;
  if (ours.length !== theirs.length) return reasons.set(otherwise, `${ours.length} glyphs here, ${theirs.length} in MuPDF`);
  const note = (reason: string, index: number, glyph: FontGlyph) => {
    if (!reasons.has(reason)) reasons.set(reason, describe(glyph, theirs[index]!));
  };

  const misplaced = firstMisplaced(ours, theirs);
  if (misplaced >= 0) {
    const rounded = glyphsWithRoundedWidths(doc, model);
    const stillMisplaced = firstMisplaced(rounded, theirs);
    if (stillMisplaced < 0) note(ROUNDED, misplaced, ours[misplaced]!);
    else note(lacksWidths(doc, ours[stillMisplaced]!.font) ? NO_WIDTHS : otherwise, stillMisplaced, rounded[stillMisplaced]!);
  }

  // The places were compared without the fallback, which would only repeat MuPDF's own.
  const readable = ours.every(glyph => glyph.unicode) ? ours : glyphsOf(interpretPage(doc, pageIndex));
  const sorted = (texts: string[]) => texts.map(comparable).sort().join();
  const hasSameCharacters = sorted(readable.map(glyph => glyph.unicode)) === sorted(theirs.map(glyph => glyph.text));
  const whyOtherText = (index: number) => {
    if (/^\p{Cc}$/u.test(ours[index]!.unicode)) return CONTROL;
    if (ours[index]!.unicode === '' && hasSameCharacters) return SWAPPED;
    const isUnread = ours[index]!.font.subtype === 'Type3' || theirs[index]!.text.includes('\ufffd');
    return readable[index]!.unicode !== '' && isUnread ? ONLY_HERE : otherwise;
  };
  readable.forEach((glyph, index) => {
    const drawn = theirs[index]!;
    if (comparable(glyph.unicode) !== comparable(drawn.text)) note(whyOtherText(index), index, glyph);
    if (!isSameFont(glyph.font, drawn.font)) note(glyph.font.baseName === 'Unknown' ? FONT_MISSING : otherwise, index, glyph);
  });
  return reasons;
}

function glyphsOf(model: PageModel): FontGlyph[] {
  const runs = flattenObjects(model.objects).filter(object => object.kind === 'text');
  return runs.flatMap(run => run.glyphs.map(glyph => ({ ...glyph, font: model.fonts.get(run.fontKey)! })));
}

function isMalformed(model: PageModel): boolean {
  return getPageDetails(model).sources.some(
    ({ parsed }) => parsed.warnings.length > 0 || parsed.operations.some(({ operator }) => !understood.has(operator)),
  );
}

function firstMisplaced(ours: Glyph[], theirs: DrawnGlyph[]): number {
  return ours.findIndex((glyph, index) => !(distance(glyph.origin, theirs[index]!.origin) <= TOLERANCE));
}

/** Tries the explanation out, on the document's kept fonts, which are dropped afterwards. */
function glyphsWithRoundedWidths(doc: PDFDocument, model: PageModel): FontGlyph[] {
  for (const info of model.fonts.values()) {
    const font = cachedFont(doc, info)!;
    const { width } = font;
    // MuPDF scales a Type3 font's widths first, and then cuts the fraction off.
    font.width = code => (info.subtype === 'Type3' ? Math.trunc : Math.round)(Math.fround(width(code)));
  }
  try {
    return glyphsOf(interpretPage(doc, model.pageIndex, { fallback: false }));
  } finally {
    invalidateFontCache(doc);
  }
}

function lacksWidths(doc: PDFDocument, { objNum, standard14, subtype }: FontInfo): boolean {
  return objNum !== null && !standard14 && subtype !== 'Type0' && !get(doc.newIndirect(objNum), 'Widths').isArray();
}

/** A ligature may be one character or its letters. For a code that it can't read either, MuPDF says U+FFFD. */
function comparable(text: string): string {
  return (text || '\ufffd').normalize('NFKC');
}

/** MuPDF cuts long names short, names a composite font after its descendant, makes up names for Type3 fonts, and reads no Japanese ones. */
function isSameFont({ baseName, subtype }: FontInfo, theirs: string): boolean {
  const name = theirs.replace(/^[A-Z]{6}\+/, '');
  return (
    subtype === 'Type3' ||
    name.includes('\ufffd') ||
    (name !== '' && baseName.replaceAll(' ', '').startsWith(name.replaceAll(' ', '')))
  );
}

function describe(ours: FontGlyph, theirs: DrawnGlyph): string {
  const here = `code ${ours.code} is ${JSON.stringify(ours.unicode)} of ${ours.font.baseName}`;
  return `${here}; in MuPDF ${JSON.stringify(theirs.text)} of ${theirs.font}, ${distance(ours.origin, theirs.origin).toFixed(3)} pt away`;
}
