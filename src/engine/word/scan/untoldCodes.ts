// Reads the letters of which a font's map tells nothing, though it tells others, and which only the font's program names. Taken for those
// of ASCII, the prime of TeX's formulas would be a "0", and their comma a semicolon.
import type { PDFDocument } from 'mupdf';
import type { Glyph, PageModel } from '../../content/model';
import { cachedFont } from '../../fonts/resolveFont';
import { textRuns } from '../../paragraphs/runs';
import { visitDrawnGlyphs } from '../../text/shaping/drawnGlyphs';

/** In the standard encoding, these codes stand for curly ones. */
const STRAIGHT_QUOTE = /^['`]$/;

/** Changes the model. */
export function readUntoldCodes(pdf: PDFDocument, model: PageModel): void {
  const untold = textRuns(model).flatMap(run => {
    const info = model.fonts.get(run.fontKey);
    if (info?.subtype !== 'Type1' || !info.embedded || info.encoding !== 'StandardEncoding') return [];
    const font = cachedFont(pdf, info);
    const isUntold = ({ code, unicode }: Glyph) =>
      unicode === String.fromCharCode(code) && (info.hasToUnicode ? !font?.oneToOne(code) : STRAIGHT_QUOTE.test(unicode));
    const glyphs = run.glyphs.filter(isUntold);
    return glyphs.length ? [{ run, glyphs }] : [];
  });
  if (!untold.length) return;
  const all = untold.flatMap(({ glyphs }) => glyphs);
  visitDrawnGlyphs(pdf, model, all, (glyph, _, gid, unicode) => {
    const named = unicode > 0 ? String.fromCodePoint(unicode) : '';
    if (gid > 0 && /^[\p{L}\p{N}\p{P}\p{S}]$/u.test(named)) glyph.unicode = named;
  });
  for (const { run } of untold) run.text = run.glyphs.map(({ unicode }) => unicode).join('');
}
