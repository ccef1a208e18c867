// Finds lines that run at an angle, and those that browsers write from top to bottom, letter by letter. By the places of their
// runs alone they would be read crosswise.
import { concat } from '../base/geometry';
import type { PageModel } from '../content/model';
import { layoutBasis, LEVEL_SLOPE } from './layoutBasis';
import { drawnMatrix, glyphSpans, letterCount, type PlacedRun } from './runs';

export interface TurnedLine {
  /** In the order in which they are read. */
  runs: PlacedRun[];
  /** Its letters stand upright, one below the other, also in several columns. */
  isVertical: boolean;
}

const IDEOGRAPHS = /^[\u3001-\u30ff\u3400-\u9fff\uff01-\uff60]$/;
const FEWEST_LETTERS = 3;
// All in text sizes.
/** From one letter to the next below it: each hangs from a place of its own. */
const [LEAST_STEP, MOST_STEP] = [0.4, 1.5];
/** From one column to the next, on its left. */
const [LEAST_PITCH, MOST_PITCH] = [0.9, 3];
const WIDEST_GAP = 0.6;
const SAME_LINE = 0.1;

/** The runs come in paint order. */
export function turnedLinesOf(model: PageModel, placed: readonly PlacedRun[]): TurnedLine[] {
  const { userToLayout } = layoutBasis(model);
  const slopeOf = ({ run }: PlacedRun) => concat(drawnMatrix(run), userToLayout);
  const isTilted = (placed: PlacedRun) => {
    const [a, b] = slopeOf(placed);
    return a < 0 || Math.abs(b) > LEVEL_SLOPE * a;
  };
  const isUpended = (placed: PlacedRun) => {
    const [a, b] = slopeOf(placed);
    return Math.abs(a) <= LEVEL_SLOPE * Math.abs(b);
  };
  const lines: TurnedLine[] = [];
  for (const next of placed) {
    const open = lines.at(-1);
    const last = open?.runs.at(-1);
    const isVertical = !isTilted(next);
    const goesOn =
      last && open!.isVertical === isVertical && (isVertical ? followsDownwards(open!.runs, next) : followsAtAngle(last, next));
    if (goesOn) open!.runs.push(next);
    else lines.push({ runs: [next], isVertical });
  }
  const lettersOf = ({ runs }: TurnedLine) => runs.reduce((count, { run }) => count + letterCount(run), 0);
  return lines.filter(line => {
    if (line.isVertical) return line.runs.length >= FEWEST_LETTERS;
    // Letters along a curve stand by themselves, too, but a drawing's plus sign or pin number is no part of the label beside it.
    return lettersOf(line) > 1 || (lettersOf(line) === 1 && isUpended(line.runs[0]!));
  });
}

function followsDownwards(line: readonly PlacedRun[], { text, size, left, right, baseline }: PlacedRun): boolean {
  const [first, last] = [line[0]!, line.at(-1)!];
  if (!IDEOGRAPHS.test(text) || !IDEOGRAPHS.test(last.text)) return false;
  const aside = (last.left + last.right - left - right) / (2 * size);
  const step = (baseline - last.baseline) / size;
  if (Math.abs(aside) <= SAME_LINE) return step >= LEAST_STEP && step <= MOST_STEP;
  const beginsColumn = Math.abs(baseline - first.baseline) <= size && step < 0;
  return line.length >= FEWEST_LETTERS && beginsColumn && aside >= LEAST_PITCH && aside <= MOST_PITCH;
}

function followsAtAngle({ run: last, size }: PlacedRun, { run: next }: PlacedRun): boolean {
  const directionOf = (run: typeof last) => {
    const [a, b] = drawnMatrix(run);
    return [a, b].map(part => part / Math.hypot(a, b));
  };
  const [x = 0, y = 0] = directionOf(last);
  const [nextX = 0, nextY = 0] = directionOf(next);
  const [from, to] = [last.glyphs.at(-1)!.origin, next.glyphs[0]!.origin];
  const aside = Math.abs((to[1] - from[1]) * x - (to[0] - from[0]) * y);
  const gap = glyphSpans(next)[0]![0] - glyphSpans(last).at(-1)![1];
  return Math.hypot(x - nextX, y - nextY) < 0.01 && aside <= SAME_LINE * size && Math.abs(gap) <= WIDEST_GAP * size;
}
