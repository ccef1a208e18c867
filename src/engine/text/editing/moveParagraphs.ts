// Moves paragraphs, or tells that a matrix asks for another width instead.
import type { PDFDocument } from 'mupdf';
import { concat, invert, transformRect, type Matrix, type Rect } from '../../base/geometry';
import type { Glyph, PageModel } from '../../content/model';
import { moveLinks } from '../../edit/carriedLinks';
import { transformObjects } from '../../edit/transformObjects';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isLetter, textRuns, type PageParagraph } from '../../paragraphs/runs';
import { storeBox, storedBoxes } from '../../paragraphs/storedBoxes';
import { rulesOf } from './rulesOf';
import { runIds } from './removeParagraphs';

const EXACT = 1e-9;
const BEHIND_CLIP = 'This text shows only inside a frame that it shares with others, and has left it. Undo brings it back.';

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

/** The matrix is one of user space. Answers the notices for the user. */
export function moveParagraphs(
  pdf: PDFDocument,
  model: PageModel,
  paragraphs: readonly PageParagraph[],
  matrix: Matrix,
  drawn: ReadonlySet<string>,
): string[] {
  const ids = [...runIds(paragraphs), ...rulesOf(pdf, model, paragraphs, drawn)];
  const moved = transformObjects(pdf, model.pageIndex, ids, matrix, {
    model,
    allowShapedText: true,
    allowUnreadText: true,
  });
  moveLinks(
    pdf,
    model,
    runIds(paragraphs).map(id => ({ id, matrix })),
  );
  const inLayout = seenThrough(matrix, layoutBasis(model).userToLayout);
  const boxes = storedBoxes(pdf, model.pageIndex);
  for (const { boxTag = '', layoutBBox } of paragraphs) {
    const box = boxes.get(boxTag);
    if (box) storeBox(pdf, model.pageIndex, boxTag, { ...box, bbox: transformRect(layoutBBox, inLayout) });
  }
  return hiddenLetters(moved.model) > hiddenLetters(model) ? [BEHIND_CLIP] : [];
}

/** How many letters have their middle outside their clip. */
function hiddenLetters(model: PageModel): number {
  const isHidden = ({ bbox: [x0, y0, x1, y1] }: Glyph, clip: Rect) => {
    const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2];
    return x < clip[0] || x > clip[2] || y < clip[1] || y > clip[3];
  };
  return textRuns(model).flatMap(({ glyphs, clipBBox }) =>
    clipBBox ? glyphs.filter(glyph => isLetter(glyph) && isHidden(glyph, clipBBox)) : [],
  ).length;
}
