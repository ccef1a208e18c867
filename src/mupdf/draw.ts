// Draws a page into RGBA pixels.
import type { Matrix, Page, Pixmap, Rect } from 'mupdf';
import { mupdf } from './library';

/** Draws a page, or the tile `bounds` (pixels) of it, straight into opaque RGBA. */
export function draw(
  page: Page,
  matrix: Matrix,
  { annots = true, forms = true, bounds }: { annots?: boolean; forms?: boolean; bounds?: Rect } = {},
) {
  const box = bounds ?? mupdf.Rect.transform(page.getBounds(), matrix);
  const area: Rect = [Math.floor(box[0]), Math.floor(box[1]), Math.ceil(box[2]), Math.ceil(box[3])];
  const pixmap: Pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, area, true);
  try {
    pixmap.clear(255); // white, alpha 255
    const device = new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap);
    try {
      page.runPageContents(device, matrix);
      if (annots) page.runPageAnnots(device, matrix);
      if (forms) page.runPageWidgets(device, matrix);
      device.close();
    } finally {
      device.destroy();
    }
    return { width: pixmap.getWidth(), height: pixmap.getHeight(), pixels: pixmap.getPixels().slice() };
  } finally {
    pixmap.destroy();
  }
}
