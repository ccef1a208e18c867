// Draws a page as it would look with a stamp.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { draw, type Picture } from '../../../mupdf/drawing/draw';
import { mupdf } from '../../../mupdf/library';

/** The content of the stamped copy, under the annotations and fields of the real page where those can be drawn. */
export function drawPreview(copy: PDFDocument, pdf: PDFDocument, index: number, scale: number): Picture {
  const matrix = mupdf.Matrix.scale(scale, scale);
  return destroyAfter(copy.loadPage(0), content => {
    const whole = attempt(() => destroyAfter(pdf.loadPage(index), page => draw(page, matrix, { content })));
    return whole ?? draw(content, matrix);
  });
}
