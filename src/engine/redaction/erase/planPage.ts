// Looks at a page before the eraser changes it: which pictures lie under the box, and what colour surrounds it.
import type { Image, Matrix, PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { draw } from '../../../mupdf/drawing/draw';
import { listen } from '../../../mupdf/drawing/listen';
import { expand, IDENTITY, intersect, transformRect, type Rect } from '../../base/geometry';
import { fingerprint } from '../../content/fingerprint';
import { intersects, isLargeEnough } from '../areas';
import { WHITE, type Colour } from '../paintOver';
import { logosIn } from './logosIn';

export interface ErasePlan {
  pageIndex: number;
  /** What the page holds of the dragged box. */
  box: Rect;
  pictures: { bounds: Rect; colour: Colour }[];
  /** The bounds of those that go whole. */
  logos: Rect[];
  before: string;
}

/** The width, in points, of the band around the box whose colour is taken. */
const RING = 3;

/** Nothing when too little of the box lies on the page. */
export function planPage(pdf: PDFDocument, pageIndex: number, rect: Rect): ErasePlan | undefined {
  return destroyAfter(pdf.loadPage(pageIndex), page => {
    const box = intersect(rect, page.getBounds());
    if (!isLargeEnough(box)) return undefined;
    const under = imagePlacements(page).filter(bounds => intersects(bounds, box));
    const pictures = under.map(bounds => ({ bounds, colour: surroundColour(page, box, bounds) }));
    const logos = under.length > 0 ? logosIn(pdf, pageIndex, page, box) : [];
    return { pageIndex, box, pictures, logos, before: lookOf(page, box) };
  });
}

/** A fingerprint of the box as it is drawn, with annotations: the pixels themselves are too many to keep for every page. */
export function lookOf(page: PDFPage, box: Rect): string {
  return fingerprint([new Uint8Array(draw(page, IDENTITY, { bounds: box }).pixels.buffer)]);
}

/** The bounds of every picture that the page's content draws. */
export function imagePlacements(page: PDFPage): Rect[] {
  const placements: Rect[] = [];
  const note = (image: Image, ctm: Matrix) => destroyAfter(image, () => void placements.push(transformRect([0, 0, 1, 1], ctm)));
  const { device, finish } = listen({ fillImage: note, fillImageMask: note });
  try {
    page.runPageContents(device, IDENTITY);
  } finally {
    finish();
  }
  return placements;
}

/** The median colour of the pixels around the box, as far as they lie `within` a picture. */
function surroundColour(page: PDFPage, box: Rect, within: Rect): Colour {
  const band = intersect(intersect(expand(box, RING), page.getBounds()), within);
  if (!isLargeEnough(band)) return WHITE;
  const { pixels, width, height } = draw(page, IDENTITY, { bounds: band, annots: false, forms: false });
  const [left, top, right, bottom] = expand(band, 0.5);
  const taken: number[] = [];
  for (let pixel = 0; pixel < width * height; pixel++) {
    const [x, y] = [Math.floor(band[0]) + (pixel % width), Math.floor(band[1]) + Math.floor(pixel / width)];
    const liesInBand = x >= left && x + 1 <= right && y >= top && y + 1 <= bottom;
    if (liesInBand && !intersects([x, y, x + 1, y + 1], box)) taken.push(4 * pixel);
  }
  if (!taken.length) return WHITE;
  const median = (channel: number) => Uint8Array.from(taken, at => pixels[at + channel]!).sort()[taken.length >> 1]!;
  return [median(0), median(1), median(2)];
}
