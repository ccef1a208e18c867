// Some spreadsheets print the letters of a bold text once more, as a shape over it. The text itself has the colour of its cell. Other
// programs draw all letters as shapes, and set letters without ink over them, of a font of their own.
import { boxAround, height, holds, width } from '../../base/boxes';
import { neighbours, stretches } from '../../base/groups';
import { largest, sum } from '../../base/numbers';
import type { ContentObject, PageModel, PathObject, TextRun } from '../../content/model';
import { letterCount } from '../../paragraphs/runs';
import { FILL_AND_STROKE_MODE } from './readParagraph';

/** Of the text's width. */
const WIDEST_GAP = 0.1;
// In text sizes. Lines along a text are lower.
const [OVERHANG, LOWEST] = [0.3, 0.4];
/** For each letter, on the average. Boxes and strokes over a text have fewer. */
const LEAST_SEGMENTS = 6;

/** Gives such text the colour and the weight that are seen. Changes the model, whose forms must be dissolved. Answers the shapes. */
export function takeLooksOfShapes(model: PageModel): PathObject[] {
  const isInkless = (object: ContentObject): object is TextRun =>
    object.kind === 'text' && model.fonts.get(object.fontKey)?.subtype === 'Type3';
  const pairs = neighbours(model.objects).flatMap(([run, shape]) =>
    run.kind === 'text' && shape.z === run.z + 1 ? [{ runs: [run], shape }] : [],
  );
  const groups = stretches(model.objects, isInkless).map(([shape, ...runs]) => ({ runs: runs.filter(isInkless), shape: shape! }));
  return [...pairs, ...groups].flatMap(({ runs, shape }) => {
    if (shape.kind !== 'path' || !showsLettersOf(runs, shape)) return [];
    for (const run of runs) Object.assign(run, { fill: shape.fill, stroke: shape.fill, renderMode: FILL_AND_STROKE_MODE });
    return shape;
  });
}

function showsLettersOf(runs: TextRun[], { bbox, segments, opacity, paint }: PathObject): boolean {
  if (!runs.length || !paint.fill || segments <= LEAST_SEGMENTS) return false;
  const [text, size] = [boxAround(runs), largest(runs.map(({ userSize }) => userSize))];
  return (
    opacity.fill === 1 &&
    segments >= LEAST_SEGMENTS * sum(runs.map(letterCount)) &&
    holds(text, bbox, OVERHANG * size) &&
    width(bbox) >= (1 - WIDEST_GAP) * width(text) &&
    height(bbox) >= LOWEST * size
  );
}
