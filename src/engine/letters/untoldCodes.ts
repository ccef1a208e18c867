// Reads the letters of which a font's map tells nothing, though it tells others, and which only the font's program names. Taken for those
// of ASCII, the prime of TeX's formulas would be a "0", and their comma a semicolon.
import type { PDFDocument } from 'mupdf';
import { best } from '../base/numbers';
import type { Glyph, PageModel } from '../content/model';
import { cachedFont } from '../fonts/resolveFont';
import { retell, textRuns } from '../paragraphs/runs';
import { visitDrawnGlyphs } from './drawnGlyphs';

/** In the standard encoding, these codes stand for curly ones. */
const STRAIGHT_QUOTE = /^['`]$/;

/** Changes the model. Who writes in a font that has no map leaves its quotes as they are: no others can be typed in it. */
export function readUntoldCodes(pdf: PDFDocument, model: PageModel, { quotes = true } = {}): void {
  const untold = textRuns(model).flatMap(run => {
    const info = model.fonts.get(run.fontKey);
    if (info?.subtype !== 'Type1' || !info.embedded || info.encoding !== 'StandardEncoding') return [];
    const font = cachedFont(pdf, info);
    const isUntold = ({ code, unicode }: Glyph) =>
      unicode === String.fromCharCode(code) &&
      (info.hasToUnicode ? !font?.oneToOne(code) : quotes && STRAIGHT_QUOTE.test(unicode));
    const glyphs = run.glyphs.filter(isUntold);
    return glyphs.length ? [{ run, glyphs }] : [];
  });
  if (!untold.length) return;
  const owners = new Map(untold.flatMap(({ run, glyphs }) => glyphs.map(glyph => [glyph, run] as const)));
  const keyOf = (glyph: Glyph) => `${owners.get(glyph)!.fontKey} ${glyph.code}`;
  /** For each code, how often which letter is drawn where it stands: the stroke of "≠" and its "=" are in one place. */
  const drawn = new Map<string, Map<string, number>>();
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, _, gid, unicode) => {
    const letter = unicode > 0 ? String.fromCodePoint(unicode) : '';
    if (gid <= 0 || !/^[\p{L}\p{M}\p{N}\p{P}\p{S}]$/u.test(letter)) return;
    const counts = drawn.get(keyOf(glyph)) ?? new Map<string, number>();
    drawn.set(keyOf(glyph), counts.set(letter, (counts.get(letter) ?? 0) + 1));
  });
  for (const glyph of owners.keys()) {
    const [letter] = best(drawn.get(keyOf(glyph)) ?? [], ([, count]) => count) ?? [];
    glyph.unicode = letter ?? glyph.unicode;
  }
  retell(untold.map(({ run }) => run));
}
