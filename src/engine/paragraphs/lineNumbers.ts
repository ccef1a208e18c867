// Finds the numbers that court papers, bills and drafts have beside their lines. They are no part of these.
import { areOfOneText } from '../../shared/text/countedLines';
import { leftToRight, type PlacedRun } from './runs';
import { indexBy } from './sortedLists';

const FEWEST = 5;
/** In points. */
const SAME_EDGE = 1.5;
/** In text sizes. */
const [SAME_LINE, MARK_HEIGHT, WITHIN_NUMBER] = [0.3, 0.5, 0.1];
/** Between so many of the numbers there may be a line without one. */
const MOST_UNCOUNTED = 0.1;
const FEWEST_WORDS = 3;

/** Those that count on by one from line to line, held at one place. */
export function columnsOfNumbers(runs: readonly PlacedRun[]): PlacedRun[][] {
  const columns: PlacedRun[][] = [];
  for (const number of wholeNumbers(runs)) {
    const column = columns.findLast(
      above =>
        Math.abs(above.at(-1)!.right - number.right) <= SAME_EDGE && Number(above.at(-1)!.text) + 1 === Number(number.text),
    );
    if (column) column.push(number);
    else columns.push([number]);
  }
  return columns.filter(({ length }) => length >= FEWEST);
}

/** From top to bottom. Browsers draw each digit by itself. */
function wholeNumbers(runs: readonly PlacedRun[]): PlacedRun[] {
  const digits = runs.filter(({ text }) => /^\s*\d{1,4}\s*$/.test(text));
  if (digits.length < FEWEST) return [];
  const numbers: PlacedRun[] = [];
  for (const digit of digits.toSorted((a, b) => a.baseline - b.baseline || a.left - b.left)) {
    const before = numbers.at(-1);
    const goesOn =
      before && before.baseline === digit.baseline && Math.abs(digit.left - before.right) <= WITHIN_NUMBER * digit.size;
    if (!goesOn) numbers.push(digit);
    else {
      const { left, top, bottom } = before;
      const parts = [...partsOf(before), digit];
      numbers[numbers.length - 1] = { ...digit, text: before.text + digit.text, left, top, bottom, parts };
    }
  }
  return numbers;
}

export const partsOf = (number: PlacedRun) => number.parts ?? [number];

/** Whether nothing else on the numbers' lines begins before them. */
export function standOutside(numbers: readonly PlacedRun[], runs: readonly PlacedRun[]): boolean {
  const [first, last] = [numbers[0]!, numbers.at(-1)!];
  const isBetween = ({ baseline }: PlacedRun) => baseline >= first.baseline - 1 && baseline <= last.baseline + 1;
  const own = new Set(numbers.flatMap(partsOf));
  return !runs.some(run => run.left < first.right && isBetween(run) && !own.has(run));
}

/** Whether they count every line of a text whose sentences go on from line to line, and no items or rows. */
export function countLinesOfText(numbers: readonly PlacedRun[], runs: readonly PlacedRun[]): boolean {
  const runsNear = indexBy(runs, ({ baseline }) => baseline);
  const lettersNear = (baseline: number, distance: number) =>
    [...runsNear(baseline, distance)].filter(({ text }) => /\p{L}/u.test(text));
  const lines = numbers.map(({ baseline, size }) => {
    const level = leftToRight(lettersNear(baseline, SAME_LINE * size));
    const text = level.map(({ text }) => text).join(' ');
    return { text, left: level[0]?.left ?? 0, right: Math.max(0, ...level.map(({ right }) => right)) };
  });
  const uncounted = numbers.slice(1).filter(({ baseline, size }, index) => {
    const above = numbers[index]!.baseline;
    return lettersNear((above + baseline) / 2, (baseline - above) / 2 - MARK_HEIGHT * size).length > 0;
  });
  return areOfOneText(lines, FEWEST_WORDS) && uncounted.length <= MOST_UNCOUNTED * lines.length;
}
