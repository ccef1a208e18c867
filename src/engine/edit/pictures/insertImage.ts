// Puts a new picture on top of a page.
import type { PDFDocument } from 'mupdf';
import type { QuarterTurn } from '../../../shared/pageSpaces';
import { concat, IDENTITY, type Matrix, type Rect } from '../../base/geometry';
import { serializeName } from '../../content/syntax/operands';
import { append, type InsertionResult } from '../append';
import { validRect } from '../argumentChecks';
import { nums } from '../contentText';
import { pageResources } from '../PrivateResources';
import type { ContentEditOptions } from '../session/EditSession';
import { startingModel } from '../session/startingModel';
import { addPicture } from './addPicture';

/** By a page's rotation: the turn of the unit square that undoes it. */
const AGAINST_ROTATION: Record<QuarterTurn, Matrix> = {
  0: IDENTITY,
  90: [0, 1, -1, 0, 1, 0],
  180: [-1, 0, 0, -1, 1, 1],
  270: [0, -1, 1, 0, 0, 1],
};

/** The picture fills the rectangle, and stands upright on the page as that is shown. */
export function insertImage(
  doc: PDFDocument,
  pageIndex: number,
  bytes: Uint8Array,
  rect: Rect,
  options: ContentEditOptions = {},
): InsertionResult {
  validRect(rect);
  const model = startingModel(doc, pageIndex, options.model, false);
  const picture = addPicture(doc, bytes);
  const name = pageResources(doc, pageIndex).add('PellixImage', picture.object);
  const [x0, y0, x1, y1] = rect;
  const placement = concat(concat(picture.upright, AGAINST_ROTATION[model.rotate]), [x1 - x0, 0, 0, y1 - y0, x0, y0]);
  return append(doc, model, `q ${nums(placement)} cm ${serializeName(name)} Do Q\n`, 'image');
}
