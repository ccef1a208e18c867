// Some spreadsheets print the letters of a bold text once more, as a shape over it. The text itself has the colour of its cell.
import { height, holds, width } from '../../base/boxes';
import { Grid } from '../../base/Grid';
import type { PageModel, PathObject, TextRun } from '../../content/model';
import { letterCount, textRuns } from '../../paragraphs/runs';
import { FILL_AND_STROKE_MODE } from './readParagraph';

/** In points. */
const OVERHANG = 2;
/** Of the text's width. */
const WIDEST_GAP = 0.1;
/** In text sizes. Lines along a text are lower. */
const LOWEST = 0.4;
/** For each letter, on the average. Boxes and strokes over a text have fewer. */
const LEAST_SEGMENTS = 6;

/** Gives such text the colour and the weight that are seen. Changes the model, whose forms must be dissolved. */
export function takeLooksOfShapes(model: PageModel): void {
  const shapes = new Grid<PathObject>(64);
  for (const object of model.objects)
    if (object.kind === 'path' && object.paint.fill && object.segments > LEAST_SEGMENTS) shapes.add(object.bbox, object);
  for (const run of textRuns(model)) {
    const drawn = shapes.near(run.bbox).find(shape => showsLettersOf(run, shape));
    if (drawn) Object.assign(run, { fill: drawn.fill, stroke: drawn.fill, renderMode: FILL_AND_STROKE_MODE });
  }
}

function showsLettersOf(run: TextRun, { z, bbox, segments, opacity }: PathObject): boolean {
  return (
    z === run.z + 1 &&
    opacity.fill === 1 &&
    segments >= LEAST_SEGMENTS * letterCount(run) &&
    holds(run.bbox, bbox, OVERHANG) &&
    width(bbox) >= (1 - WIDEST_GAP) * width(run.bbox) &&
    height(bbox) >= LOWEST * run.userSize
  );
}
