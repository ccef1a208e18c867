// Finds the text over which a box and other words were painted, as the blank line of a form under what was filled in.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { area, intersect, point } from '../base/geometry';
import { Grid } from '../base/Grid';
import { flattenObjects, type ContentObject, type PageModel, type TextRun } from '../content/model';
import { coversOn } from '../core/lettersUnderScan';
import { isLetter, textRuns } from '../paragraphs/runs';

/** A rectangle, whether it is drawn in one go or side by side. */
const MOST_SEGMENTS = 5;

export function coveredText(pdf: PDFDocument, model: PageModel): ReadonlySet<ContentObject> {
  const painted = new Grid<ContentObject>(64);
  const isBox = (object: ContentObject) =>
    object.kind === 'path' && object.paint.fill && object.opacity.fill === 1 && object.segments <= MOST_SEGMENTS;
  for (const object of flattenObjects(model.objects))
    if (isBox(object) || (object.kind === 'text' && object.text.trim())) painted.add(object.bbox, object);
  // Only then is it worth a closer look.
  const mayBeCovered = ({ bbox, z }: TextRun) => {
    const over = painted.near(bbox).filter(other => other.z > z && area(intersect(other.bbox, bbox)) > 0);
    const box = over.find(isBox);
    return box !== undefined && over.some(other => other.kind === 'text' && other.z > box.z);
  };
  const runs = textRuns(model).filter(mayBeCovered);
  if (runs.length === 0) return new Set();
  const { coverOf } = destroyAfter(pdf.loadPage(model.pageIndex), page => coversOn(page));
  const isCovered = ({ glyphs }: TextRun) => {
    const letters = glyphs.filter(isLetter);
    const covers = letters.map(({ unicode, origin }) =>
      coverOf({ unicode: unicode.codePointAt(0)!, origin: point(origin, model.userToPage) }),
    );
    return letters.length > 0 && covers.every(cover => cover === 'box');
  };
  return new Set(runs.filter(isCovered));
}
