// Finds the pictures that are logos in a dragged box, though their faint edges or shadows reach beyond it.
import type { Image, Matrix, PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { runAndClose } from '../../../mupdf/drawing/draw';
import { mupdf } from '../../../mupdf/library';
import { listen } from '../../../mupdf/drawing/listen';
import { contains, expand, IDENTITY, intersect, transformRect, type Rect } from '../../base/geometry';
import { interpretPage } from '../../content/interpretPage';
import { intersects, isLargeEnough } from '../areas';

/** Of 255, on white: what is no darker would only look like a stain once the logo has gone. */
const FAINT = 50;

export const sameRect = (a: Rect, b: Rect) => a.every((edge, at) => Math.abs(edge - b[at]!) < 0.01);

/** Their bounds. A picture that lies on anything but a ground is none: what it covers would come to light. */
export function logosIn(pdf: PDFDocument, pageIndex: number, page: PDFPage, box: Rect): Rect[] {
  const found: Rect[] = [];
  const fillImage = (image: Image, ctm: Matrix) =>
    destroyAfter(image, () => {
      const bounds = transformRect([0, 0, 1, 1], ctm);
      const shown = intersect(bounds, page.getBounds());
      if (isLargeEnough(shown) && intersects(shown, box) && hasItsInkIn(box, image, ctm, shown)) found.push(bounds);
    });
  const { device, finish } = listen({ fillImage });
  try {
    page.runPageContents(device, IDENTITY);
  } finally {
    finish();
  }
  return found.length > 0 ? found.filter(onlyOnGround(pdf, pageIndex, page.getBounds())) : found;
}

function hasItsInkIn(box: Rect, image: Image, ctm: Matrix, shown: Rect): boolean {
  const area: Rect = [Math.floor(shown[0]), Math.floor(shown[1]), Math.ceil(shown[2]), Math.ceil(shown[3])];
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, area, false), pixmap => {
    pixmap.clear(255);
    runAndClose(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => device.fillImage(image, ctm, 1));
    const [pixels, width, stride] = [pixmap.getPixels(), pixmap.getWidth(), pixmap.getStride()];
    let isInked = false;
    for (let pixel = 0; pixel < width * pixmap.getHeight(); pixel++) {
      const [column, row] = [pixel % width, Math.floor(pixel / width)];
      const at = row * stride + 3 * column;
      if (Math.min(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!) >= 255 - FAINT) continue;
      const [x, y] = [area[0] + column, area[1] + row];
      if (!intersects([x, y, x + 1, y + 1], box)) return false;
      isInked = true;
    }
    return isInked;
  });
}

function onlyOnGround(pdf: PDFDocument, pageIndex: number, sheet: Rect): (picture: Rect) => boolean {
  const { objects } = interpretPage(pdf, pageIndex);
  return bounds => {
    const picture = objects.findLast(({ kind, pageBBox }) => kind === 'image' && sameRect(pageBBox, bounds));
    const isGround = (kind: string, box: Rect) => kind === 'path' && contains(expand(box, 1), intersect(bounds, sheet));
    return (
      picture !== undefined &&
      objects.every(({ z, kind, pageBBox }) => z >= picture.z || isGround(kind, pageBBox) || !intersects(pageBBox, bounds))
    );
  };
}
