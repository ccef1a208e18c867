// Takes out the letters that are there to be seen, not to be read: the bars of a barcode's font, which would be loose digits in any
// other, and the strokes at a page's edge that show where to fold it.
import type { Box } from '../../../shared/word/pageLayout';
import { meet } from '../../base/boxes';
import { transformRect, union } from '../../base/geometry';
import { joinPairs } from '../../base/groups';
import type { ContentObject, PageModel, TextRun } from '../../content/model';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, isLetter } from '../../paragraphs/runs';

const BARS =
  /bar[\s_-]?code|codabar|postnet|code[\s_-]?(39|93|128)|(3|three)[\s_-]?of[\s_-]?(9|nine)|(ean|upc)[\s_-]?(8|13|p\d\d)/i;

const STROKE = /^\s*[lI|│]\s*$/;

/** Takes them out of the model, whose forms must be dissolved, and answers their places. */
export function takeDrawnSigns(model: PageModel, [, top, , bottom]: Box): Box[] {
  const { userToLayout } = layoutBasis(model);
  const placeOf = ({ bbox }: ContentObject) => transformRect(bbox, userToLayout);
  function isAcrossEdge(run: TextRun): boolean {
    const [, from, , to] = placeOf(run);
    return (from < top && to > top) || (from < bottom && to > bottom);
  }
  const isDrawn = (object: ContentObject) =>
    object.kind === 'text' &&
    object.renderMode !== INVISIBLE_MODE &&
    object.glyphs.some(isLetter) &&
    (BARS.test(model.fonts.get(object.fontKey)?.baseName ?? '') || (STROKE.test(object.text) && isAcrossEdge(object)));
  const drawn = model.objects.filter(isDrawn);
  if (!drawn.length) return [];
  model.objects = model.objects.filter(object => !drawn.includes(object));
  const boxes = drawn.map(placeOf);
  return joinPairs(boxes, (a, b) => (meet(a, b, 1) ? union(a, b) : undefined), 'any order');
}
