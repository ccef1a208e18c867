// Tells the pages that are pictures, as a scanner makes them: their words can't be found.
import type { PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { pictureBoxes } from '../../mupdf/lines';
import type { TextLine } from '../../shared/operations/core';
import { area, intersect } from '../base/geometry';

/** Of the page. A scan may be cut into strips, and leave a margin. */
const LEAST_SHARE = 0.5;

/** `lines` are those of the page. */
export function isPicture(page: PDFPage, lines: TextLine[]): boolean {
  if (lines.some(({ text }) => /[\p{L}\p{N}]/u.test(text))) return false;
  const bounds = page.getBounds();
  const boxes = destroyAfter(page.toStructuredText('preserve-images'), pictureBoxes);
  return boxes.reduce((sum, box) => sum + area(intersect(box, bounds)), 0) >= LEAST_SHARE * area(bounds);
}
