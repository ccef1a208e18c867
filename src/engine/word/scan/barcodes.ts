// Takes out the bars that are the letters of a font. In any other font they would be loose digits.
import type { Box } from '../../../shared/word/pageLayout';
import { meet } from '../../base/boxes';
import { transformRect, union } from '../../base/geometry';
import { joinPairs } from '../../base/groups';
import type { ContentObject, PageModel } from '../../content/model';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, isLetter } from '../../paragraphs/runs';

const BARS =
  /bar[\s_-]?code|codabar|postnet|code[\s_-]?(39|93|128)|(3|three)[\s_-]?of[\s_-]?(9|nine)|(ean|upc)[\s_-]?(8|13|p\d\d)/i;

/** Takes them out of the model, whose forms must be dissolved, and answers their places. */
export function takeBarcodes(model: PageModel): Box[] {
  const { userToLayout } = layoutBasis(model);
  const isBars = (object: ContentObject) =>
    object.kind === 'text' &&
    object.renderMode !== INVISIBLE_MODE &&
    BARS.test(model.fonts.get(object.fontKey)?.baseName ?? '') &&
    object.glyphs.some(isLetter);
  const bars = model.objects.filter(isBars);
  if (!bars.length) return [];
  model.objects = model.objects.filter(object => !bars.includes(object));
  const boxes = bars.map(({ bbox }) => transformRect(bbox, userToLayout));
  return joinPairs(boxes, (a, b) => (meet(a, b, 1) ? union(a, b) : undefined), 'any order');
}
