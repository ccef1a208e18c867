// Finds the text that a box hides on which other words stand, as the blank line of a form under what was filled in.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { holdsCentre } from '../base/boxes';
import { area, distance, intersect, point } from '../base/geometry';
import { Grid } from '../base/Grid';
import { flattenObjects, type ContentObject, type Glyph, type PageModel, type TextRun } from '../content/model';
import { coversOn } from '../drawn/covers';
import { STRIKE_REACH } from '../paragraphs/lineText';
import { isLetter, textRuns } from '../paragraphs/runs';

/** A rectangle, whether it is drawn in one go or side by side. */
const MOST_SEGMENTS = 5;

export function overwrittenText(pdf: PDFDocument, model: PageModel): ReadonlySet<ContentObject> {
  const boxes = new Grid<ContentObject>(64);
  for (const object of flattenObjects(model.objects)) {
    const isBox = object.kind === 'path' && object.paint.fill && object.opacity.fill === 1 && object.segments <= MOST_SEGMENTS;
    if (isBox) boxes.add(object.bbox, object);
  }
  const texts = textRuns(model).filter(({ text }) => text.trim());
  const covered = texts.flatMap(run => {
    const over = boxes.near(run.bbox).filter(({ z }) => z > run.z);
    const isUnder = ({ bbox }: Glyph) => over.some(box => holdsCentre(box.bbox, bbox));
    return over.length > 0 && run.glyphs.filter(isLetter).every(isUnder) ? [{ run, over }] : [];
  });
  if (covered.length === 0) return new Set();
  const places = new Grid<TextRun>(64);
  for (const run of texts) places.add(run.bbox, run);
  const runs = covered.flatMap(({ run, over }) => {
    const standsOn = ({ z, bbox }: TextRun) => over.some(box => z > box.z) && area(intersect(bbox, run.bbox)) > 0;
    const words = places.near(run.bbox).filter(standsOn);
    // The same words, struck again, are corrected with the others. Else the old ones would be left for a search to find.
    return words.length > 0 && !words.some(other => isStrikeOf(run, other)) ? [run] : [];
  });
  if (runs.length === 0) return new Set();
  // A clip, a blend or another shape may leave them to be seen.
  const { coverOf } = destroyAfter(pdf.loadPage(model.pageIndex), page => coversOn(page));
  const isHidden = ({ unicode, origin }: Glyph) =>
    coverOf({ unicode: unicode.codePointAt(0)!, origin: point(origin, model.userToPage) }) === 'box';
  return new Set(runs.filter(run => run.glyphs.filter(isLetter).every(isHidden)));
}

const isStrikeOf = (run: TextRun, other: TextRun) =>
  run.text === other.text && distance(run.glyphs[0]!.origin, other.glyphs[0]!.origin) <= 2 * STRIKE_REACH * run.userSize;
