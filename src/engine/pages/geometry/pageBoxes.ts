// A page's boxes and rotation, and its visual page: the crop box as it is shown, with the origin at its lower left corner.
// All in the page's own units, which `userUnit` turns into the window's points.
import type { PDFObject } from 'mupdf';
import type { PageSize } from '../../../shared/operations/pages';
import { normaliseRotation, type QuarterTurn } from '../../../shared/pageSpaces';
import { bounds, intersect, invert, UNSTATED_BOX, type Matrix, type Rect } from '../../base/geometry';
import { elements, isPresent, n } from '../../base/pdfObjects';
import { roundNumber } from '../../content/syntax/numberText';

export const SHORTEST_SIDE = 3;
export const LONGEST_SIDE = 14_400;
/** For printing; each lies within the crop box. */
export const PRINT_BOXES = ['BleedBox', 'TrimBox', 'ArtBox'];

/** With its corners sorted. None unless the array begins with four numbers. */
export function boxOf(array: PDFObject): Rect | undefined {
  const [x0 = NaN, y0 = NaN, x1 = NaN, y1 = NaN] = elements(array).map(value => n(value, NaN));
  const box = bounds([
    [x0, y0],
    [x1, y1],
  ]);
  return box.every(Number.isFinite) ? box : undefined;
}

/** Readers show a page whose box has no area as one without a box. */
export function mediaBox(page: PDFObject): Rect {
  const box = boxOf(page.getInheritable('MediaBox'));
  return box && !sizeOf(box).includes(0) ? box : [...UNSTATED_BOX];
}

/** Clipped to the media box, which stands in for one that leaves nothing. */
export function cropBox(page: PDFObject): Rect {
  const media = mediaBox(page);
  const crop = intersect(boxOf(page.getInheritable('CropBox')) ?? media, media);
  return sizeOf(crop).every(side => side > 0) ? crop : media;
}

/** The box becomes the whole page, whatever other boxes the page or its parents had. */
export function setOnlyBox(page: PDFObject, box: Rect): void {
  page.put('MediaBox', box.map(roundNumber));
  for (const key of ['CropBox', ...PRINT_BOXES]) page.delete(key);
  if (isPresent(page.getInheritable('CropBox'))) page.put('CropBox', box.map(roundNumber));
}

/** How many points one unit of the page is. */
export function userUnit(page: PDFObject): number {
  const unit = n(page.get('UserUnit'));
  return unit > 0 ? unit : 1;
}

export function inPoints(box: Rect, page: PDFObject): Rect {
  const unit = userUnit(page);
  return box.map(value => value * unit) as Rect;
}

export function sizeOf([x0, y0, x1, y1]: Rect): PageSize {
  return [x1 - x0, y1 - y0];
}

export function assertPageSize([width, height]: PageSize): void {
  const fits = (side: number) => side >= SHORTEST_SIDE && side <= LONGEST_SIDE;
  if (!fits(width) || !fits(height)) throw new Error('Page size must be between 3 and 14,400 points.');
}

export function pageRotation(page: PDFObject): QuarterTurn {
  return normaliseRotation(n(page.getInheritable('Rotate')));
}

export function visualSize(page: PDFObject): PageSize {
  const [width, height] = sizeOf(cropBox(page));
  return pageRotation(page) % 180 ? [height, width] : [width, height];
}

/** The size that the window shows. */
export function visualSizeInPoints(page: PDFObject): PageSize {
  return visualSize(page).map(side => side * userUnit(page)) as PageSize;
}

export function pageToVisual(rotation: QuarterTurn, [x0, y0, x1, y1]: Rect): Matrix {
  if (rotation === 90) return [0, -1, 1, 0, -y0, x1];
  if (rotation === 180) return [-1, 0, 0, -1, x1, y1];
  if (rotation === 270) return [0, 1, -1, 0, y1, -x0];
  return [1, 0, 0, 1, -x0, -y0];
}

export function visualToPage(rotation: QuarterTurn, box: Rect): Matrix {
  return invert(pageToVisual(rotation, box));
}
