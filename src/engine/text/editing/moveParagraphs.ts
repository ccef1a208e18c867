// Moves paragraphs, or tells that a matrix asks for another width instead.
import type { PDFDocument } from 'mupdf';
import { concat, invert, transformRect, type Matrix } from '../../base/geometry';
import type { PageModel } from '../../content/model';
import { transformObjects } from '../../edit/transformObjects';
import { layoutBasis } from '../paragraphs/layoutBasis';
import type { PageParagraph } from '../paragraphs/runs';
import { storeBox, storedBoxes } from '../paragraphs/storedBoxes';
import { runIds } from './removeParagraphs';

const EXACT = 1e-9;

/** What the matrix does, as seen in the space that `change` leads to. */
const seenThrough = (matrix: Matrix, change: Matrix) => concat(concat(invert(change), matrix), change);

/** For a matrix of the window's page space. That is the shown page turned back, so that the page's own unit counts. */
export function inUserSpace({ userToPage, rotate }: PageModel, matrix: Matrix, [width, height]: [number, number]): Matrix {
  const pageToShown: Record<typeof rotate, Matrix> = {
    0: [1, 0, 0, 1, 0, 0],
    90: [0, 1, -1, 0, width, 0],
    180: [-1, 0, 0, -1, width, height],
    270: [0, -1, 1, 0, 0, height],
  };
  return seenThrough(matrix, concat(pageToShown[rotate], invert(userToPage)));
}

/** By how much a matrix of user space widens text. Nothing for one that turns or shears, or that only shifts. */
export function widthFactor(model: PageModel, matrix: Matrix): number | undefined {
  const [a, b, c, d] = seenThrough(matrix, layoutBasis(model).userToLayout);
  const isUpright = Math.abs(b) <= EXACT && Math.abs(c) <= EXACT;
  return isUpright && (Math.abs(a - 1) >= EXACT || Math.abs(d - 1) >= EXACT) ? Math.abs(a) : undefined;
}

/** The matrix is one of user space. */
export function moveParagraphs(pdf: PDFDocument, model: PageModel, paragraphs: readonly PageParagraph[], matrix: Matrix): void {
  transformObjects(pdf, model.pageIndex, runIds(paragraphs), matrix, { model, allowShapedText: true });
  const inLayout = seenThrough(matrix, layoutBasis(model).userToLayout);
  const boxes = storedBoxes(pdf, model.pageIndex);
  for (const { boxTag = '', layoutBBox } of paragraphs) {
    const box = boxes.get(boxTag);
    if (box) storeBox(pdf, model.pageIndex, boxTag, { ...box, bbox: transformRect(layoutBBox, inLayout) });
  }
}
