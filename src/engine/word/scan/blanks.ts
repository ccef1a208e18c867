// Turns the lines that a form has for writing on, drawn within its text, into underscores of that text. As lines they would part
// the words before and behind them.
import type { Box } from '../../../shared/word/pageLayout';
import { holdsCentre, meet, middleX } from '../../base/boxes';
import { isWhite } from '../../base/colours';
import { transformRect } from '../../base/geometry';
import { best, isNear, largest, smallest } from '../../base/numbers';
import type { Glyph, PageModel } from '../../content/model';
import type { Drawing, Rule, Shape } from '../../drawn/drawing';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isLetter } from '../../paragraphs/runs';
import { indexBy } from '../../paragraphs/sortedLists';
import { letteredRuns, partsOf, writeDrawnLetters, type DrawnLetters } from './drawnLetters';

// In text sizes.
/** How wide an underscore is in most fonts. */
const UNDERSCORE_WIDTH = 0.55;
/** Shorter lines belong to a sign, unless words stand on both sides. */
const [SHORTEST, SHORTEST_AMID_WORDS] = [2, 1];
/** To the text before or behind it: a space; and to that on both sides, in a justified line. */
const [REACH, REACH_AMID_WORDS] = [0.6, 1.1];
/** How far above and below the baseline of that text they are drawn. */
const [HIGHEST, LOWEST] = [0.05, 0.4];
const THICKEST = 0.12;

/** Adds the underscores to the model, whose forms must be dissolved, and takes the lines out of the drawing. */
export function blanksToText(model: PageModel, drawing: Drawing, fields: Box[]): void {
  const level = drawing.rules.filter(rule => !rule.vertical && !fields.some(field => meet(field, boxOfRule(rule), 3)));
  if (!level.length) return;
  const { userToLayout } = layoutBasis(model);
  const runs = letteredRuns(model).map(run => {
    const letters = run.run.glyphs.filter(isLetter).map(glyph => transformRect(glyph.bbox, userToLayout));
    return { run, letters, from: smallest(letters.map(([left]) => left)), to: largest(letters.map(box => box[2])) };
  });

  const runsNear = indexBy(runs, ({ run }) => run.baseline);
  const largestSize = largest(runs.map(({ run }) => run.size));

  const blanks = new Map<Rule, DrawnLetters>();
  for (const rule of level) {
    const { x0, x1, y0, width } = rule;
    const inLine = [...runsNear(y0, LOWEST * largestSize)].filter(({ run: { size, baseline } }) => {
      const below = (y0 - baseline) / size;
      return below >= -HIGHEST && below <= LOWEST && x1 - x0 >= SHORTEST_AMID_WORDS * size && width <= THICKEST * size;
    });
    const distance = ({ from, to }: (typeof runs)[number]) => Math.max(x0 - to, from - x1);
    const beside = inLine.filter(one => distance(one) > -0.1 * one.run.size && distance(one) <= REACH_AMID_WORDS * one.run.size);
    const next = best(beside, one => -distance(one));
    if (!next) continue;
    const { run } = next;
    const isAmidWords = [true, false].every(isBefore => beside.some(({ from }) => from < x0 === isBefore));
    if (!isAmidWords && (x1 - x0 < SHORTEST * run.size || distance(next) > REACH * run.size)) continue;
    if (run.text.endsWith('√')) continue;
    const room: Box = [x0, run.baseline - run.size, x1, run.baseline + 0.2 * run.size];
    if (inLine.some(({ letters }) => letters.some(letter => holdsCentre(room, letter)))) continue;
    if (isSide(rule, drawing.rules) || isSideOfShape(rule, drawing.shapes)) continue;
    const text = '_'.repeat(Math.max(3, Math.floor((x1 - x0) / (UNDERSCORE_WIDTH * run.size))));
    blanks.set(rule, { rect: [x0, y0 - 1, x1, y0 + 1], text, baseline: run.baseline, neighbour: run });
  }
  if (!blanks.size) return;

  drawing.rules = drawing.rules.filter(rule => !blanks.has(rule));
  // Office programs underline spaces.
  const isFilled = (box: Box) =>
    [...blanks.keys()].some(({ x0, x1, y0 }) => middleX(box) > x0 && middleX(box) < x1 && box[1] < y0 && box[3] > y0 - 1);
  const isUnderlined = (glyph: Glyph) => !isLetter(glyph) && isFilled(transformRect(glyph.bbox, userToLayout));
  model.objects = model.objects.flatMap(object => {
    if (object.kind !== 'text' || !object.glyphs.some(isUnderlined)) return object;
    return partsOf(object, isUnderlined).filter(({ glyphs }) => !isUnderlined(glyphs[0]!));
  });
  writeDrawnLetters(model, [...blanks.values()]);
}

const boxOfRule = ({ x0, y0, x1, y1 }: Rule): Box => [x0, y0, x1, y1];

/** As the foot of a triangle, whose other sides are no lines. */
const isSideOfShape = ({ x0, x1, y0, width }: Rule, shapes: Shape[]) =>
  shapes.some(({ bbox: [left, top, right, bottom] }) => {
    const isAtEdge = [top, bottom].some(edge => isNear(edge, y0, width));
    return isAtEdge && isNear(left, x0, width) && isNear(right, x1, width) && bottom - top > 3 * width;
  });

/** Of a cell or a frame, or of the line below a table's row, which is drawn piece by piece. */
export const isSide = ({ x0, x1, y0: y }: Rule, rules: Rule[]) =>
  rules.some(rule =>
    rule.vertical
      ? !isWhite(rule.color) &&
        rule.y1 - rule.y0 >= 3 &&
        y >= rule.y0 - 2.5 &&
        y <= rule.y1 + 2.5 &&
        rule.x0 >= x0 - 2.5 &&
        rule.x0 <= x1 + 2.5
      : isNear(rule.y0, y, 0.5) && (isNear(rule.x1, x0, 1) || isNear(rule.x0, x1, 1)),
  );
