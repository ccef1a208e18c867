// Draws pages into RGBA pixels.
import type { Device, DisplayList, Matrix, Page, PDFAnnotation, PDFWidget, Rect } from 'mupdf';
import { destroyAfter, destroyOnFailure } from '../destroyAfter';
import { mupdf } from '../library';

/** Opaque RGBA, row by row. */
export interface Picture {
  pixels: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** Makes something lasting of pixels that lie in MuPDF's heap, and are gone when it returns. */
export type Take<Result> = (lent: Picture) => Result;

export const copyPicture: Take<Picture> = lent => ({ ...lent, pixels: lent.pixels.slice() });

/** What is drawn over the page's content; both unless false. */
export interface Overlays {
  annots?: boolean;
  forms?: boolean;
  /** Of both, only those that are meant to be printed. */
  printed?: boolean;
}

/** `content` is drawn in place of the page's own, under its annotations and fields. */
type DrawOptions = Overlays & { bounds?: Rect; content?: Page };

/** An annotation's flag. */
const PRINTS = 4;
const HIDDEN_ON_SCREEN = 32;
/** An A0 sheet at 300 pixels an inch still fits. At four bytes each, much more would exhaust the heap. */
const MOST_PIXELS = 150e6;
/** As in MuPDF's own drawing, an edge that reaches this little into a pixel does not claim it. */
const SLACK = 0.001;

/** Draws a page, or the tile `bounds` of it, which is given in pixels. */
export function draw(page: Page, matrix: Matrix, options: DrawOptions = {}): Picture {
  return drawAndTake(page, matrix, options, copyPicture);
}

export function drawAndTake<Result>(
  page: Page,
  matrix: Matrix,
  { bounds, content, ...overlays }: DrawOptions,
  take: Take<Result>,
): Result {
  return paint(bounds ?? pixelsOfPage(page, matrix), device => runPage(page, device, matrix, overlays, content), take);
}

/** For a page of which several tiles will be drawn. The caller destroys the list. */
export function recordPage(page: Page, overlays: Overlays): DisplayList {
  return destroyOnFailure(new mupdf.DisplayList(page.getBounds()), list =>
    runAndClose(new mupdf.DisplayListDevice(list), device => runPage(page, device, mupdf.Matrix.identity, overlays)),
  );
}

export function drawRecorded<Result>(list: DisplayList, matrix: Matrix, bounds: Rect, take: Take<Result>): Result {
  return paint(bounds, device => list.run(device, matrix), take);
}

function pixelsOfPage(page: Page, matrix: Matrix): Rect {
  const [left, top, right, bottom] = mupdf.Rect.transform(page.getBounds(), matrix);
  return [left + SLACK, top + SLACK, Math.max(right - SLACK, left + 1), Math.max(bottom - SLACK, top + 1)];
}

function runPage(
  page: Page,
  device: Device,
  matrix: Matrix,
  { annots = true, forms = true, printed = false }: Overlays,
  content = page,
): void {
  content.runPageContents(device, matrix);
  if (printed && page instanceof mupdf.PDFPage) {
    const comments = annots ? page.getAnnotations().filter(isForPaper) : [];
    // Nobody wants to miss what was filled in, whatever its field says.
    const fields = forms ? page.getWidgets().filter(field => isForPaper(field) || isFilledIn(field)) : [];
    for (const overlay of [...comments, ...fields]) overlay.run(device, matrix);
    return;
  }
  if (annots) page.runPageAnnots(device, matrix);
  if (forms) page.runPageWidgets(device, matrix);
}

const isForPaper = (annotation: PDFAnnotation) => (annotation.getFlags() & PRINTS) !== 0;

const isFilledIn = (field: PDFWidget) => field.getFieldType() !== 'button' && !(field.getFlags() & HIDDEN_ON_SCREEN);

function paint<Result>([left, top, right, bottom]: Rect, run: (device: Device) => void, take: Take<Result>): Result {
  const area: Rect = [Math.floor(left), Math.floor(top), Math.ceil(right), Math.ceil(bottom)];
  const width = area[2] - area[0];
  const height = area[3] - area[1];
  if (!(width > 0 && height > 0)) throw new Error('The area to draw is empty.');
  if (width * height > MOST_PIXELS) throw new Error('The page is too large to draw at this size. Choose a smaller one.');

  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, area, true), pixmap => {
    pixmap.clear(255); // white and opaque, and no drawing makes it less so
    runAndClose(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), run);
    return take({ pixels: pixmap.getPixels() as Picture['pixels'], width, height });
  });
}

export function runAndClose(device: Device, run: (device: Device) => void): void {
  destroyAfter(device, () => {
    run(device);
    device.close();
  });
}
