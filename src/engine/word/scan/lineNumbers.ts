// Takes out the numbers that court papers, bills and drafts have beside their lines. Read as text, they would stand amid its
// sentences, or make a table of the page.
import type { Box } from '../../../shared/word/pageLayout';
import { height } from '../../base/boxes';
import { largest, smallest } from '../../base/numbers';
import type { ContentObject, PageModel } from '../../content/model';
import type { Drawing, Rule } from '../../drawn/drawing';
import { columnsOfNumbers, countLinesOfText, partsOf, standOutside } from '../../paragraphs/lineNumbers';
import { INVISIBLE_MODE, type PlacedRun } from '../../paragraphs/runs';
import { letteredRuns } from './drawnLetters';

/** In points: how far behind the numbers stand the lines that part them from the text. */
const RULE_REACH = 24;
/** Of the page's height. The sides of a table end sooner. */
const WHOLE_PAGE = 0.9;

/**
 * Takes them out of the model, whose forms must be dissolved, and with them the lines that run down the whole page beside the text.
 * Answers their places, which reach to the page's sides.
 */
export function takeLineNumbers(model: PageModel, drawing: Drawing, page: Box): Box[] {
  const runs = letteredRuns(model).filter(({ run }) => run.renderMode !== INVISIBLE_MODE);
  const sides = drawing.rules.filter(({ vertical, y0, y1 }) => vertical && y1 - y0 >= WHOLE_PAGE * height(page));
  const numbers = columnsOfNumbers(runs).find(column => areOfLines(column, runs, sides));
  if (!numbers) return [];

  const taken = new Set<ContentObject>(numbers.flatMap(partsOf).map(({ run }) => run));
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

function areOfLines(numbers: PlacedRun[], runs: PlacedRun[], sides: Rule[]): boolean {
  const end = numbers[0]!.right;
  const isRuledOff = sides.some(({ x0 }) => x0 > end && x0 <= end + RULE_REACH);
  return standOutside(numbers, runs) && (isRuledOff || countLinesOfText(numbers, runs));
}
