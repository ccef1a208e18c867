// Finds the numbers that court papers, bills and drafts have beside their lines. Read as text, they would stand amid its sentences,
// or make a table of the page.
import type { Box } from '../../../shared/word/pageLayout';
import type { ContentObject, PageModel } from '../../content/model';
import { INVISIBLE_MODE, leftToRight, type PlacedRun } from '../../paragraphs/runs';
import { height } from '../measures/boxes';
import { neighbours, stretches } from '../measures/groups';
import { isNear, largest, smallest } from '../measures/numbers';
import { standLevel } from '../measures/rows';
import { wordCount } from '../measures/texts';
import { letteredRuns } from './drawnLetters';
import type { Drawing, Rule } from './primitives';

const FEWEST = 5;
/** In points. */
const [SAME_EDGE, EVEN_STEP] = [1.5, 1];
/** In points: how far behind the numbers stand the lines that part them from the text. */
const RULE_REACH = 24;
/** Of the page's height. The sides of a table end sooner. */
const WHOLE_PAGE = 0.9;
/** So many of the lines go on in mid-sentence on the next. The rows of a table don't. */
const RUNNING = 0.25;
const FEWEST_WORDS = 3;

/**
 * Takes them out of the model, whose forms must be dissolved, and with them the lines that run down the whole page beside the text.
 * Answers their places, which reach to the page's sides.
 */
export function takeLineNumbers(model: PageModel, drawing: Drawing, page: Box): Box[] {
  const runs = letteredRuns(model).filter(({ run }) => run.renderMode !== INVISIBLE_MODE);
  const sides = drawing.rules.filter(({ vertical, y0, y1 }) => vertical && y1 - y0 >= WHOLE_PAGE * height(page));
  const numbers = columnsOfNumbers(runs).find(column => areOfLines(column, runs, sides));
  if (!numbers) return [];

  const taken = new Set<ContentObject>(numbers.map(({ run }) => run));
  model.objects = model.objects.filter(object => !taken.has(object));
  drawing.rules = drawing.rules.filter(rule => !sides.includes(rule));
  const end = largest(numbers.map(({ right }) => right));
  const [before, behind] = [true, false].map(isBefore => sides.filter(({ x0 }) => x0 <= end + RULE_REACH === isBefore));
  const tops = [...numbers.map(({ top }) => top), ...before!.map(({ y0 }) => y0)];
  const feet = [...numbers.map(({ bottom }) => bottom), ...before!.map(({ y1 }) => y1)];
  const beside: Box = [page[0], smallest(tops), largest([end, ...before!.map(edgeOf)]) + 1, largest(feet)];
  const atRight = behind!.map(({ x0, width, y0, y1 }): Box => [x0 - width, y0, page[2], y1]);
  return [beside, ...atRight.slice(0, 1)];
}

const edgeOf = ({ x0, width }: Rule) => x0 + width / 2;

/** Those that count on by one from line to line, at one distance. */
function columnsOfNumbers(runs: PlacedRun[]): PlacedRun[][] {
  const numbers = runs.filter(({ text }) => /^\s*\d{1,4}\s*$/.test(text)).sort((a, b) => a.right - b.right);
  const columns = stretches(numbers, ({ right }, [first]) => isNear(right, first!.right, SAME_EDGE));
  const stepTo = (number: PlacedRun, above: PlacedRun) => number.baseline - above.baseline;
  return columns
    .flatMap(column =>
      stretches(
        column.toSorted((a, b) => a.baseline - b.baseline),
        (number, above) =>
          Number(number.text) === Number(above.at(-1)!.text) + 1 &&
          (above.length < 2 || isNear(stepTo(number, above.at(-1)!), stepTo(above[1]!, above[0]!), EVEN_STEP)),
      ),
    )
    .filter(({ length }) => length >= FEWEST);
}

function areOfLines(numbers: PlacedRun[], runs: PlacedRun[], sides: Rule[]): boolean {
  const [first, last] = [numbers[0]!, numbers.at(-1)!];
  const isBetween = ({ baseline }: PlacedRun) => baseline >= first.baseline - 1 && baseline <= last.baseline + 1;
  const others = runs.filter(run => isBetween(run) && !numbers.includes(run));
  if (others.some(({ left }) => left < first.right)) return false;
  if (sides.some(({ x0 }) => x0 > first.right && x0 <= first.right + RULE_REACH)) return true;

  const lines = numbers.map(({ baseline, size }) =>
    leftToRight(others.filter(run => standLevel(run.baseline, baseline, size)))
      .map(({ text }) => text)
      .join(' ')
      .trim(),
  );
  const goesOn = ([line, next]: [string, string]) =>
    wordCount(line) >= FEWEST_WORDS && /[\p{L},-]$/u.test(line) && /^\p{Ll}/u.test(next);
  return neighbours(lines).filter(goesOn).length >= RUNNING * lines.length;
}
