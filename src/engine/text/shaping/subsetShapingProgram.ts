// An embedded subset seldom has a usable character map. This gives it one that leads to the very glyphs that the page draws.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import type { PageModel } from '../../content/model';
import { encodeText, measureCodes } from '../../fonts/encodeText';
import type { FontInfo } from '../../fonts/types';
import { fontStyle, textRuns } from '../../paragraphs/runs';
import { ARABIC } from '../../base/scripts';
import { visitDrawnGlyphs } from '../../letters/drawnGlyphs';
import { isTrueType } from '../../../shared/text/readFont';
import { isBareCff, wrapCff, type ShownGlyph } from './wrapCff';
import { withCharacterMap } from './writeFont';

/** In thousandths of the size: how far the program's advance may be from the width that the document states. */
const WIDTH_TOLERANCE = 2;

/** Nothing unless every character of the text has one sure glyph. */
export function subsetShapingProgram(
  pdf: PDFDocument,
  model: PageModel,
  info: FontInfo,
  program: Uint8Array,
  text: string,
): Uint8Array | undefined {
  if (!info.subset || !isTrueType(program)) return undefined;
  const observed = observedGlyphs(pdf, model, info);
  return destroyAfter(new mupdf.Font('Subset validation', program), font => {
    const glyphs = new Map<number, number>();
    for (const character of new Set(text)) {
      const { codes, missing } = encodeText(pdf, info, character);
      if (codes.length !== 1 || missing.length > 0) return undefined;
      // Only a simple font's codes mean something to its program.
      const [gid, other] = observed.get(character) ?? (info.subtype === 'TrueType' ? [font.encodeCharacter(codes[0]!)] : []);
      if (!gid || other !== undefined) return undefined;
      if (Math.abs(1000 * font.advanceGlyph(gid) - measureCodes(pdf, info, codes, 1000)) > WIDTH_TOLERANCE) return undefined;
      glyphs.set(character.codePointAt(0)!, gid);
    }
    return withCharacterMap(program, glyphs, fontStyle(info));
  });
}

/**
 * The program as one that shows the letters that the page draws with it, and maybe no others. Nothing for a plain Type 1
 * program, nor where letters take different shapes beside others.
 */
export function shownProgram(pdf: PDFDocument, model: PageModel, info: FontInfo, program: Uint8Array): Uint8Array | undefined {
  const glyphs = new Map<number, ShownGlyph>();
  visitDrawnGlyphs(pdf, model, glyphsIn(model, info), ({ unicode, code }, _, id) => {
    const codePoint = unicode.codePointAt(0);
    if (codePoint === undefined || String.fromCodePoint(codePoint) !== unicode || glyphs.has(codePoint)) return;
    glyphs.set(codePoint, { id, width: measureCodes(pdf, info, [code], 1000) });
  });
  if (glyphs.size === 0 || [...glyphs.keys()].some(codePoint => ARABIC.test(String.fromCodePoint(codePoint)))) return undefined;
  if (isBareCff(program)) return wrapCff(program, glyphs, fontStyle(info));
  if (!isTrueType(program)) return undefined;
  return withCharacterMap(program, new Map(Array.from(glyphs, ([codePoint, { id }]) => [codePoint, id])), fontStyle(info));
}

const glyphsIn = (model: PageModel, { key }: FontInfo) => textRuns(model).flatMap(run => (run.fontKey === key ? run.glyphs : []));

/** By character, the glyphs with which the page draws it in this font. */
function observedGlyphs(pdf: PDFDocument, model: PageModel, info: FontInfo): Map<string, Set<number>> {
  const observed = new Map<string, Set<number>>();
  visitDrawnGlyphs(pdf, model, glyphsIn(model, info), (glyph, _, gid, unicode) => {
    if (gid === 0 || glyph.unicode.codePointAt(0) !== unicode) return;
    observed.set(glyph.unicode, (observed.get(glyph.unicode) ?? new Set<number>()).add(gid));
  });
  return observed;
}
