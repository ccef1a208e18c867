// Asks the PDF library which glyph of its font program each of a page's glyphs really draws.
import type { Font, PDFDocument, Text } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { listen } from '../../../mupdf/listen';
import { concat, distance, expand, point, type Matrix, type Point } from '../../base/geometry';
import type { Glyph, PageModel } from '../../content/model';
import { Grid } from '../Grid';
import { isLetter } from '../paragraphs/runs';

/** In points. */
const SAME_PLACE = 0.5;
/** The size at which a glyph is tried, and the square around its origin that is looked at. */
const TRIAL_SIZE = 24;
const TRIAL_AREA = expand([0, 0, 0, 0], 2 * TRIAL_SIZE);

/** `font` is only good during the call. */
type Visitor = (glyph: Glyph, font: Font, gid: number, unicode: number) => void;

/** Visits each of the glyphs with whatever is drawn at its origin. */
export function visitDrawnGlyphs(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[], visit: Visitor): void {
  const wanted = new Grid<{ glyph: Glyph; at: Point }>(8);
  for (const glyph of glyphs) {
    const at = point(glyph.origin, model.userToPage);
    wanted.add(expand([...at, ...at], SAME_PLACE), { glyph, at });
  }
  const walk = (text: Text, toPage: Matrix) =>
    text.walk({
      showGlyph(font, matrix, gid, unicode) {
        const drawnAt = concat(matrix, toPage).slice(4) as Point;
        // The further characters of a ligature come without a glyph.
        for (const { glyph, at } of gid < 0 ? [] : wanted.near([...drawnAt, ...drawnAt])) {
          if (distance(at, drawnAt) <= SAME_PLACE) visit(glyph, font, gid, unicode);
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

/** Whether each letter has an outline, and no space has one. A subset may give a code to a letter that it doesn't hold. */
export function allShowRight(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[]): boolean {
  const unseen = new Set(glyphs.filter(isLetter));
  let isWrong = false;
  visitDrawnGlyphs(pdf, model, glyphs, (glyph, font, gid) => {
    unseen.delete(glyph);
    isWrong ||= isLetter(glyph) ? gid === 0 || !leavesInk(font, gid) : gid === 0 && leavesInk(font, gid);
  });
  return unseen.size === 0 && !isWrong;
}

function leavesInk(font: Font, gid: number): boolean {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, TRIAL_AREA, false), pixmap => {
    pixmap.clear(255);
    destroyAfter(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      destroyAfter(new mupdf.Text(), text => {
        text.showGlyph(font, mupdf.Matrix.scale(TRIAL_SIZE, TRIAL_SIZE), gid, 0);
        device.fillText(text, mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray, [0], 1);
      });
      device.close();
    });
    return pixmap.getPixels().some(grey => grey < 255);
  });
}
