// Turns the black boxes that a redaction leaves in a text into letters of that text.
import type { Box } from '../../../shared/word/pageLayout';
import { height, holdsCentre, meet, middleX, middleY, overlapX, overlapY, width, sharedArea } from '../../base/boxes';
import { BLACK, colourGap } from '../../base/colours';
import { transformRect, area } from '../../base/geometry';
import { best, isNear } from '../../base/numbers';
import type { PageModel } from '../../content/model';
import type { Fill, Drawing } from '../../drawn/drawing';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isLetter, type PlacedRun } from '../../paragraphs/runs';
import { isFigure } from '../measures/texts';
import { boxOf, HIGHEST_IN_LINE, letteredRuns, writeDrawnLetters, type DrawnLetters } from './drawnLetters';

const BLOCK = '█';
// In text sizes.
/** How wide the sign is in most fonts. */
const BLOCK_WIDTH = 0.71;
const OFF_BASELINE = 0.25;
/** What blacks words out is as high as they are: a lower bar is a line to write on, or a stroke. */
const LOWEST = 0.9;
/** The words before or behind it are a few spaces away at most, while other black bars stand by themselves. */
const REACH = 1;
/** Of a stroke's box: it reaches further than the letters that it hides. */
const LEAST_HIDING = 0.4;
/** Bars beside one. */
const FEWEST_TWINS = 2;
/** The share of a box that lies above the baseline. */
const ABOVE_BASELINE = 0.78;

/**
 * Adds the letters to the model, whose forms must be dissolved, and takes the boxes out of the drawing. `penned` are the places of
 * words that a stroke of any shape hides.
 */
export function blackoutsToText(model: PageModel, drawing: Drawing, penned: Box[]): void {
  const isStroke = (box: Box) => penned.some(place => sharedArea(place, box) > LEAST_HIDING * area(box));
  drawing.shapes = drawing.shapes.filter(({ bbox }) => !isStroke(bbox));
  drawing.fills = withBlocks(model, [
    ...drawing.fills.filter(({ rect }) => !isStroke(rect)),
    ...penned.map(rect => ({ rect, color: BLACK })),
  ]);
}

function withBlocks(model: PageModel, fills: Fill[]): Fill[] {
  const black = fills.filter(({ color, rect }) => colourGap(color, BLACK) < 0.02 && width(rect) > height(rect));
  if (!black.length) return fills;
  const { userToLayout } = layoutBasis(model);
  const runs = letteredRuns(model);
  const holdsLetter = (rect: Box, { run }: PlacedRun) =>
    run.glyphs.some(glyph => isLetter(glyph) && holdsCentre(rect, transformRect(glyph.bbox, userToLayout)));

  const found = new Map<Fill, DrawnLetters>();
  for (const fill of black) {
    const { rect } = fill;
    const near = runs.filter(run => meet(rect, boxOf(run), REACH * run.size));
    // Some fonts tell of letters twice as high as theirs are, and so is what blacks them out.
    const highest = (run: PlacedRun) => Math.max(HIGHEST_IN_LINE * run.size, height(boxOf(run)) + 1);
    const fitting = near.filter(run => height(rect) >= LOWEST * run.size && height(rect) <= highest(run));
    const guess = rect[1] + ABOVE_BASELINE * height(rect);
    const neighbour = best(fitting, ({ baseline }) => -Math.abs(baseline - guess));
    if (!neighbour || near.some(run => holdsLetter(rect, run)) || isChartBar(rect, black, runs)) continue;
    const baseline = neighbour.baseline > rect[1] && neighbour.baseline < rect[3] ? neighbour.baseline : guess;
    const count = Math.max(1, Math.floor(width(rect) / (BLOCK_WIDTH * neighbour.size)));
    found.set(fill, { rect, text: BLOCK.repeat(count), baseline, neighbour });
  }

  const written = withinLines(found, runs);
  writeDrawnLetters(model, [...written.values()]);
  return fills.filter(fill => !written.has(fill));
}

/** Only a box in a line of text stands for words, and so do those below and above it that black out whole lines. */
function withinLines(found: Map<Fill, DrawnLetters>, runs: PlacedRun[]): Map<Fill, DrawnLetters> {
  const written = new Map([...found].filter(([{ rect }]) => runs.some(run => isInLine(rect, run)) || isWholeLine(rect, runs)));
  const goesOn =
    ({ rect }: Fill) =>
    (other: Fill) =>
      overlapX(other.rect, rect) > 0 && isNear(height(other.rect), height(rect), 1) && meet(other.rect, rect, 0.5 * height(rect));
  for (let before = -1; before < written.size;) {
    before = written.size;
    for (const [fill, letters] of found) if ([...written.keys()].some(goesOn(fill))) written.set(fill, letters);
  }
  return written;
}

function isInLine(rect: Box, run: PlacedRun): boolean {
  return run.baseline > rect[1] && run.baseline < rect[3] && meet(rect, boxOf(run), REACH * run.size);
}

/** All of a line in a column of its own, as the name in an address, or the value behind a label. */
function isWholeLine(rect: Box, runs: PlacedRun[]): boolean {
  const beginsWith = runs.filter(run => isNear(run.left, rect[0], 1) && meet(rect, boxOf(run), REACH * run.size));
  const isAbove = (run: PlacedRun) => run.baseline < middleY(rect);
  const isLevel = ({ baseline, size }: PlacedRun) =>
    isNear(baseline, rect[1] + ABOVE_BASELINE * height(rect), OFF_BASELINE * size);
  return beginsWith.length > 0 && (runs.some(isLevel) || (beginsWith.some(isAbove) && !beginsWith.every(isAbove)));
}

/** Bars of several lengths begin at one edge, with a label before each and at most a figure behind. */
function isChartBar(rect: Box, black: Fill[], runs: PlacedRun[]): boolean {
  const twins = black.filter(
    ({ rect: other }) => isNear(other[0], rect[0], 1) && isNear(height(other), height(rect), 0.5) && !overlapY(other, rect),
  );
  if (twins.length < FEWEST_TWINS || twins.every(twin => isNear(width(twin.rect), width(rect), 1))) return false;
  const level = runs.filter(run => run.baseline > rect[1] && run.baseline < rect[3]).sort((a, b) => a.left - b.left);
  const label = level.findLast(run => middleX(boxOf(run)) < rect[0]);
  const behind = level.find(run => run.left > rect[2] - 1);
  return label !== undefined && !/:\s*$/.test(label.text) && (!behind || isFigure(behind.text));
}
