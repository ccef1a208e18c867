// Turns the black boxes that a redaction leaves in a text into letters of that text. As pictures they would cut its lines
// and paragraphs to pieces.
import type { Box } from '../../../shared/word/pageLayout';
import { point, transformRect, union, type Matrix } from '../../base/geometry';
import type { ContentObject, Glyph, PageModel, TextRun } from '../../content/model';
import { layoutBasis } from '../../text/paragraphs/layoutBasis';
import { colourGap, isLetter, letterCount, placeRun, textRuns, type PlacedRun } from '../../text/paragraphs/runs';
import { height, holdsCentre, meet, middleX, width } from '../measures/boxes';
import { BLACK } from '../measures/colours';
import { groupBy } from '../measures/groups';
import { best } from '../measures/numbers';
import type { Fill } from './primitives';

const BLOCK = '█';
// In text sizes.
const BLOCK_WIDTH = 0.71;
const [LOWEST, HIGHEST] = [0.9, 1.7];
const REACH = 1;
/** The share of a box that lies above the baseline. */
const ABOVE_BASELINE = 0.78;

const boxOf = ({ left, top, right, bottom }: PlacedRun): Box => [left, top, right, bottom];

/** Adds the letters to the model, whose forms must be dissolved, and answers the fills that are left. */
export function blackoutsToText(model: PageModel, fills: Fill[]): Fill[] {
  const black = fills.filter(({ color, rect }) => colourGap(color, BLACK) < 0.02 && width(rect) > height(rect));
  if (!black.length) return fills;
  const { userToLayout } = layoutBasis(model);
  const runs = textRuns(model)
    .filter(letterCount)
    .map(run => placeRun(run, userToLayout));
  const holdsLetter = (rect: Box, { run }: PlacedRun) =>
    run.glyphs.some(glyph => isLetter(glyph) && holdsCentre(rect, transformRect(glyph.bbox, userToLayout)));

  const blocks: TextRun[] = [];
  const written = black.filter(({ rect }, index) => {
    const near = runs.filter(run => meet(rect, boxOf(run), REACH * run.size));
    const fitting = near.filter(({ size }) => height(rect) >= LOWEST * size && height(rect) <= HIGHEST * size);
    const guess = rect[1] + ABOVE_BASELINE * height(rect);
    const neighbour = best(fitting, ({ baseline }) => -Math.abs(baseline - guess));
    if (!neighbour || near.some(run => holdsLetter(rect, run))) return false;
    const baseline = neighbour.baseline > rect[1] && neighbour.baseline < rect[3] ? neighbour.baseline : guess;
    blocks.push({ ...blocksOver(rect, baseline, neighbour, model), id: `blackout:${index}` });
    return true;
  });
  const holes = written.map(({ rect }) => rect);
  model.objects = [
    ...model.objects.flatMap<ContentObject>(object => (object.kind === 'text' ? partedAt(holes, object, userToLayout) : object)),
    ...blocks,
  ];
  return fills.filter(fill => !written.includes(fill));
}

/** A run from which words were taken still reaches across their place. */
function partedAt(holes: Box[], run: TextRun, userToLayout: Matrix): TextRun[] {
  const whole = transformRect(run.bbox, userToLayout);
  const crossed = holes.filter(hole => holdsCentre(whole, hole));
  if (!crossed.length) return [run];
  const holesBefore = ({ bbox }: Glyph) =>
    crossed.filter(hole => middleX(hole) < middleX(transformRect(bbox, userToLayout))).length;
  return groupBy(run.glyphs, holesBefore).map((glyphs, index) => ({
    ...run,
    id: `${run.id}:${index}`,
    glyphs,
    text: glyphs.map(({ unicode }) => unicode).join(''),
    bbox: glyphs.map(({ bbox }) => bbox).reduce(union),
  }));
}

/** In the font and size of the neighbouring text. */
function blocksOver(rect: Box, baseline: number, neighbour: PlacedRun, model: PageModel): TextRun {
  const { run, size } = neighbour;
  const { layoutToUser } = layoutBasis(model);
  const [top, bottom] = [neighbour.top, neighbour.bottom].map(y => y - neighbour.baseline + baseline) as [number, number];
  const count = Math.max(1, Math.floor(width(rect) / (BLOCK_WIDTH * size)));
  const step = width(rect) / count;
  const glyphs = Array.from({ length: count }, (_, index): Glyph => {
    const left = rect[0] + index * step;
    const [origin, bbox] = [point([left, baseline], layoutToUser), transformRect([left, top, left + step, bottom], layoutToUser)];
    return { ...run.glyphs[0]!, unicode: BLOCK, origin, bbox, advance: step / run.userScale[0] };
  });
  const bbox = transformRect([rect[0], top, rect[2], bottom], layoutToUser);
  return { ...run, bbox, glyphs, text: BLOCK.repeat(count), actualText: undefined, charSpacing: 0, fill: BLACK, renderMode: 0 };
}
