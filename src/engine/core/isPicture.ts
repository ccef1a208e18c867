// Tells the pages that a picture covers for the most part, as a scanner makes them. Some of their words may be recognised, or
// stamped on them; those in the picture can't be found.
import type { Image, Matrix, PDFPage } from 'mupdf';
import { mupdf } from '../../mupdf/library';
import { listen } from '../../mupdf/listen';
import { area, intersect, transformRect } from '../base/geometry';

/** Of the page. A scan may be cut into strips, and leave a margin. */
const LEAST_SHARE = 0.5;

export function isPicture(page: PDFPage): boolean {
  const bounds = page.getBounds();
  let covered = 0;
  function add(image: Image, place: Matrix): void {
    covered += area(intersect(transformRect([0, 0, 1, 1], place), bounds));
    image.destroy();
  }
  const listener = listen({ fillImage: add, fillImageMask: add });
  try {
    page.runPageContents(listener.device, mupdf.Matrix.identity);
  } finally {
    listener.finish();
  }
  return covered >= LEAST_SHARE * area(bounds);
}
