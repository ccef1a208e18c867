// Tells the pages that a picture covers for the most part, as a scanner makes them. Some of their words may be recognised, or
// stamped on them; those in the picture can't be found.
import type { PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { pictureBoxes } from '../../mupdf/lines';
import { area, intersect } from '../base/geometry';

/** Of the page. A scan may be cut into strips, and leave a margin. */
const LEAST_SHARE = 0.5;

export function isPicture(page: PDFPage): boolean {
  const bounds = page.getBounds();
  const boxes = destroyAfter(page.toStructuredText('preserve-images'), pictureBoxes);
  return boxes.reduce((sum, box) => sum + area(intersect(box, bounds)), 0) >= LEAST_SHARE * area(bounds);
}
