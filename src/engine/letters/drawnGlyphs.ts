// Asks the PDF library which glyph of its font program each of a page's glyphs really draws.
import type { Font, PDFDocument, PDFObject, Text } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { listen } from '../../mupdf/drawing/listen';
import { concat, distance, expand, point, type Matrix, type Point } from '../base/geometry';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { inkOf } from './glyphShapes';
import { Grid } from '../base/Grid';
import { drawnMatrix } from '../paragraphs/runs';

/** In points. */
const SAME_PLACE = 0.5;
/** The size at which a glyph is tried. Two sizes around its origin are looked at. */
const TRIAL_SIZE = 24;

/** As the library calls a character that the file gives as none. */
const UNTOLD = 0xfffd;

/** `font` is only good during the call. */
type Visitor = (glyph: Glyph, font: Font, gid: number, unicode: number) => void;

/** Visits each of the glyphs with whatever is drawn at its origin. */
export function visitDrawnGlyphs(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[], visit: Visitor): void {
  const wanted = new Grid<{ glyph: Glyph; at: Point; isUntold: boolean }>(8);
  for (const glyph of glyphs) {
    const at = point(glyph.origin, model.userToPage);
    wanted.add(expand([...at, ...at], SAME_PLACE), { glyph, at, isUntold: glyph.unicode === '\0' });
  }
  const walk = (text: Text, toPage: Matrix) =>
    text.walk({
      showGlyph(font, matrix, gid, unicode) {
        const drawnAt = concat(matrix, toPage).slice(4) as Point;
        // The further characters of a ligature come without a glyph.
        for (const { glyph, at, isUntold } of gid < 0 ? [] : wanted.near([...drawnAt, ...drawnAt])) {
          // Another letter may be drawn over a blank that has no character.
          const isOther = isUntold && unicode !== UNTOLD && unicode !== glyph.code;
          if (!isOther && distance(at, drawnAt) <= SAME_PLACE) visit(glyph, font, gid, unicode);
        }
      },
    });
  const { device, finish } = listen({ fillText: walk, ignoreText: walk, strokeText: (text, _, toPage) => walk(text, toPage) });
  try {
    destroyAfter(pdf.loadPage(model.pageIndex), page => page.runPageContents(device, mupdf.Matrix.identity));
  } finally {
    finish();
  }
}

/** What `keep` answers is the font that a visitor is shown, and good until `work` returns. */
export function keepFonts(work: (keep: (shown: Font) => Font) => void): void {
  const kept = new Map<number, Font>();
  try {
    work(({ pointer }) => {
      const font = kept.get(pointer) ?? new mupdf.Font(pointer);
      kept.set(pointer, font);
      return font;
    });
  } finally {
    for (const font of kept.values()) font.destroy();
  }
}

export function inkedGlyphs(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[]): Set<Glyph> {
  const inked = new Set<Glyph>();
  visitDrawnGlyphs(pdf, model, glyphs, (glyph, font, gid) => void (leavesInk(font, gid) && inked.add(glyph)));
  return inked;
}

/** For each code of the font, whether it draws a letter. */
export function drawnCodes(pdf: PDFDocument, font: PDFObject, codes: readonly Uint8Array[]): boolean[] {
  const drawn = codes.map(() => false);
  tryCodes(pdf, font, codes, (index, face, gid) => {
    if (gid > 0 && leavesInk(face, gid)) drawn[index] = true;
  });
  return drawn;
}

/** Draws these codes on a page of their own, and names each by its place in the list. `face` is only good during the call. */
export function tryCodes(
  pdf: PDFDocument,
  font: PDFObject,
  codes: readonly Uint8Array[],
  visit: (index: number, face: Font, gid: number) => void,
): void {
  const hexOf = (code: Uint8Array) => Array.from(code, byte => byte.toString(16).padStart(2, '0')).join('');
  const shows = codes.map((code, index) => `1 0 0 1 ${TRIAL_SIZE * index} 0 Tm <${hexOf(code)}> Tj`);
  destroyAfter(new mupdf.PDFDocument(), scratch => {
    const copy = copier(pdf, scratch, { tolerant: true }).copy(font);
    const resources = scratch.addObject({ Font: { F: copy } });
    scratch.insertPage(-1, scratch.addPage([0, 0, 9, 9], 0, resources, `BT /F 1 Tf ${shows.join(' ')} ET`));
    const { device, finish } = listen({
      fillText: (text: Text, toPage: Matrix) =>
        text.walk({
          showGlyph(face, matrix, gid) {
            const index = Math.round(concat(matrix, toPage)[4] / TRIAL_SIZE);
            if (index in codes) visit(index, face, gid);
          },
        }),
    });
    try {
      destroyAfter(scratch.loadPage(0), page => page.runPageContents(device, mupdf.Matrix.identity));
    } finally {
      finish();
    }
  });
}

const leavesInk = (font: Font, gid: number) =>
  inkOf(font, gid, [TRIAL_SIZE, 0, 0, TRIAL_SIZE, 2 * TRIAL_SIZE, 2 * TRIAL_SIZE], 4 * TRIAL_SIZE).some(ink => ink > 0);

/** Of the size at which it draws: a bitmap font may state a tenth, or letters that stand on their heads. */
export function statedSize(run: TextRun): [across: number, up: number] {
  const [a, b, c, d] = drawnMatrix(run);
  const size = (Math.abs(run.size) * run.userScale[1]) / run.userSize;
  return [size, a * d < b * c ? -size : size];
}
