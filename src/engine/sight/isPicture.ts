// Tells a page that pictures cover, such as a scan.
import type { Image, Matrix, PDFPage } from 'mupdf';
import { withListener } from '../../mupdf/drawing/listen';
import { mupdf } from '../../mupdf/library';
import { area, intersect, transformRect } from '../base/geometry';

/** Of the page. A scan may be cut into strips, and leave a margin. */
const LEAST_SHARE = 0.5;

export function isPicture(page: PDFPage): boolean {
  const bounds = page.getBounds();
  let covered = 0;
  const add = (_: Image, place: Matrix) => void (covered += area(intersect(transformRect([0, 0, 1, 1], place), bounds)));
  withListener({ fillImage: add, fillImageMask: add }, device => page.runPageContents(device, mupdf.Matrix.identity));
  return covered >= LEAST_SHARE * area(bounds);
}
