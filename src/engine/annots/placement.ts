// Where an annotation lies: between the page as shown and the entries of its dictionary. `toShown` is the page's transform.
import type { PDFAnnotation, PDFObject } from 'mupdf';
import { concat, IDENTITY, invert, point, transformRect, type Matrix, type Point, type Rect } from '../base/geometry';
import { elements, get, numbers, rectOf, subtypeOf } from '../base/pdfObjects';
import { FLAG, hasFlag } from './annotations';

const POINT_LISTS = ['QuadPoints', 'Vertices', 'L', 'CL'];

export function storedRect(dictionary: PDFObject): Rect {
  return transformRect(rectOf(get(dictionary, 'Rect')) ?? [0, 0, 0, 0], IDENTITY);
}

export function sizeOf([x0, y0, x1, y1]: Rect): [width: number, height: number] {
  return [x1 - x0, y1 - y0];
}

/** Readers keep such an annotation upright, and hang it on the top left corner of its unturned `Rect`. */
export function staysUpright(dictionary: PDFObject): boolean {
  return hasFlag(dictionary, FLAG.noRotate) || subtypeOf(dictionary) === 'Text';
}

/** The turn in user space that stands a drawing upright on the page as shown. */
export function uprightTurn([a, b, c, d]: Matrix): Matrix {
  const [signA, signB, signC, signD] = [a, b, c, d].map(value => Math.sign(Math.round(value * 1e6)));
  return concat([1, 0, 0, -1, 0, 0], invert([signA!, signB!, signC!, signD!, 0, 0]));
}

/** The annotation's rectangle where readers show it. For a shape or a text box, without what reaches beyond it. */
export function shownRect(annot: PDFAnnotation, toShown: Matrix): Rect {
  const dictionary = annot.getObject();
  if (!staysUpright(dictionary)) return annot.getRect();
  const rect = storedRect(dictionary);
  const [x, y] = point([rect[0], rect[3]], toShown);
  const [width, height] = sizeOf(rect).map(length => length * unitOf(toShown));
  return [x, y, x + width!, y + height!];
}

/** Writes `Rect` alone, so that the appearance is shown in `rect`. */
export function placeAt(dictionary: PDFObject, rect: Rect, toShown: Matrix): void {
  const toUser = invert(toShown);
  const [x, y] = point([rect[0], rect[1]], toUser);
  const [width, height] = sizeOf(rect).map(length => length / unitOf(toShown));
  dictionary.put('Rect', staysUpright(dictionary) ? [x, y - height!, x + width!, y] : transformRect(rect, toUser));
}

/** MuPDF's own calls for the callout line give wrong points. */
export function calloutOf(dictionary: PDFObject, toShown: Matrix): Point[] {
  return pointsOf(get(dictionary, 'CL')).map(corner => point(corner, toShown));
}

export function putCallout(dictionary: PDFObject, line: Point[], toShown: Matrix): void {
  const toUser = invert(toShown);
  dictionary.put(
    'CL',
    line.flatMap(corner => point(corner, toUser)),
  );
}

/** Maps every point that the dictionary lists, but not its `Rect`. The matrix is in user space. */
export function mapPoints(dictionary: PDFObject, matrix: Matrix): void {
  const mapped = (list: PDFObject) => pointsOf(list).flatMap(corner => point(corner, matrix));
  for (const key of POINT_LISTS) if (get(dictionary, key).isArray()) dictionary.put(key, mapped(dictionary.get(key)));
  for (const key of ['InkList', 'Path']) {
    if (get(dictionary, key).isArray()) dictionary.put(key, elements(dictionary.get(key)).map(mapped));
  }
}

function pointsOf(list: PDFObject): Point[] {
  const values = numbers(list);
  return Array.from({ length: values.length >> 1 }, (_, index) => [values[2 * index]!, values[2 * index + 1]!]);
}

/** Points in one unit of user space. */
export function unitOf([a, b]: Matrix): number {
  return Math.hypot(a, b);
}
