// Finds the watermarks that are text. Read as text, their huge letters would mix with the lines that they lie on.
import type { PDFPage, Text } from 'mupdf';
import { NO_STROKE, withListener } from '../../../mupdf/drawing/listen';
import type { Box } from '../../../shared/word/pageLayout';
import { expansion, holdsCentre } from '../../base/boxes';
import { concat, transformRect, type Matrix } from '../../base/geometry';
import type { ContentObject, PageModel } from '../../content/model';
import { layoutBasis } from '../../paragraphs/layoutBasis';

/** In points. */
const SMALLEST = 30;
const MOST_OPAQUE = 0.7;

/** Large letters through which the page shows. Letters without any colour may lie on others that show. */
export function isWatermark(text: Text, ctm: Matrix, alpha: number): boolean {
  if (!alpha || alpha > MOST_OPAQUE) return false;
  let isLarge = true;
  text.walk({ beginSpan: (_font, glyphMatrix) => void (isLarge &&= expansion(concat(glyphMatrix, ctm)) >= SMALLEST) });
  return isLarge;
}

/** Takes them out of the model, whose forms must be dissolved, and answers their places. */
export function takeWatermarks(page: PDFPage, model: PageModel, pageToLayout: Matrix): Box[] {
  const isLarge = (object: ContentObject) => object.kind === 'text' && object.userSize >= SMALLEST;
  if (!model.objects.some(isLarge)) return [];

  const places: Box[] = [];
  withListener(
    {
      fillText: (text, ctm, _space, _colour, alpha) =>
        isWatermark(text, ctm, alpha) && places.push(text.getBounds(NO_STROKE, ctm)),
    },
    device => page.runPageContents(device, pageToLayout),
  );
  const { userToLayout } = layoutBasis(model);
  const isMark = (object: ContentObject) =>
    isLarge(object) && places.some(place => holdsCentre(place, transformRect(object.bbox, userToLayout)));
  model.objects = model.objects.filter(object => !isMark(object));
  return places;
}
