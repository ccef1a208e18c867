// Keeps the bars that are drawn over names, as for a pin that is active when low: without it, a name says the opposite.
import type { Box, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { height, meet } from '../../base/boxes';
import { groupBy } from '../../base/groups';
import { isNear, largest } from '../../base/numbers';
import type { Drawing, Rule } from '../../drawn/drawing';
import { indexBy } from '../../paragraphs/sortedLists';
import { CAPITAL } from '../measures/texts';
import { isSide } from './blanks';

interface Letter {
  run: WordRun;
  /** In the text of its run. */
  index: number;
  text: string;
  from: number;
  to: number;
}

/** Stands behind each letter below a bar. */
const OVERLINE = '\u0305';

const NAME = /^(?=.*\p{L})[\p{L}\d_/]+$/u;
const LOW = /^[acegm-suvwxyz]+$/;

// In text sizes.
const LOW_LETTER = 0.48;
/** From a bar down to its name, and up to the line above. */
const REACH = 0.45;
const THICKEST = 0.15;
/** A bar ends with its name. */
const SAME_END = 0.12;
const HIGHEST_ROOT = 3;
/** Of its distance to the word above: that of a fraction's line is more alike on both sides. */
const CLOSER = 0.3;
/** Of a dash's length. */
const WIDEST_GAP = 4;

/** Writes them into the text, and takes them out of the drawing. */
export function withOverlines(paragraphs: WordParagraph[], drawing: Drawing): WordParagraph[] {
  const level = drawing.rules.filter(({ vertical }) => !vertical);
  if (!level.length) return paragraphs;
  const lines = paragraphs
    .filter(({ turned }) => !turned)
    .flatMap(one => one.lines)
    .map(({ baseline, runs }) => ({ baseline, size: largest(runs.map(run => run.size)), letters: runs.flatMap(lettersOf) }));
  const linesNear = indexBy(lines, ({ baseline }) => baseline);
  const largestSize = largest(lines.map(({ size }) => size));

  /** The letters below a bar, if it is one. */
  function lettersBelow(rule: Rule): Letter[] {
    const { x0, x1, y0: y, width } = rule;
    const isWithin = ({ from, to }: Letter) => from + to > 2 * x0 && from + to < 2 * x1;
    const near = [...linesNear(y, (CAPITAL + REACH) * largestSize)].filter(({ letters }) => letters.some(isWithin));
    const [line, ...others] = near.filter(({ baseline, size }) => baseline > y && baseline - y < (CAPITAL + REACH) * size);
    if (!line || others.length) return [];
    const { size, baseline } = line;
    const letters = line.letters.filter(isWithin);
    const name = letters.map(({ text }) => text).join('');
    const gap = baseline - y - (LOW.test(name) ? LOW_LETTER : CAPITAL) * size;
    const isOver = gap > 0 && gap < REACH * size && width < THICKEST * size;
    const isAsLong = isNear(letters[0]!.from, x0, SAME_END * size) && isNear(letters.at(-1)!.to, x1, SAME_END * size);
    if (!isOver || !isAsLong || !NAME.test(name)) return [];

    // Or the line of a fraction.
    const isUnderWord = near.some(above => {
      const distance = y - above.baseline;
      const isPartOfFraction = gap > CLOSER * distance && above.letters.every(isWithin);
      return distance >= 0 && distance < REACH * above.size && (distance < gap || isPartOfFraction);
    });
    const before = line.letters[line.letters.indexOf(letters[0]!) - 1];
    const beside: Box = [x0 - SAME_END * size, y + 1, x0, baseline];
    const isOfRoot =
      before?.text === '√' ||
      drawing.shapes.some(({ bbox }) => height(bbox) > 2 && height(bbox) < HIGHEST_ROOT * size && meet(bbox, beside));
    const isOfFrame = level.some(
      other => other !== rule && isNear(other.y0, y, size) && isNear(other.x0, x0, 0.5) && isNear(other.x1, x1, 0.5),
    );
    return isUnderWord || isOfRoot || isOfFrame || isSide(rule, drawing.rules) ? [] : letters;
  }

  const found = new Map(level.map(rule => [rule, lettersBelow(rule)] as const).filter(([, letters]) => letters.length));
  const bars = new Map([...found].filter(([rule]) => !level.some(other => !found.has(other) && areDashes(rule, other))));
  if (!bars.size) return paragraphs;
  drawing.rules = drawing.rules.filter(rule => !bars.has(rule));
  const barred = groupBy([...bars.values()].flat(), ({ run }) => run);
  const written = new Map(barred.map(letters => [letters[0]!.run, withBars(letters)]));
  return paragraphs.map(one => ({
    ...one,
    lines: one.lines.map(line => ({ ...line, runs: line.runs.map(run => written.get(run) ?? run) })),
  }));
}

/** Of one line, as that of a chart's grid. */
function areDashes(a: Rule, b: Rule): boolean {
  const length = a.x1 - a.x0;
  const gap = Math.max(a.x0, b.x0) - Math.min(a.x1, b.x1);
  return isNear(a.y0, b.y0, 0.1) && isNear(b.x1 - b.x0, length, 0.1) && gap < WIDEST_GAP * length;
}

/** The letters are of one run. */
function withBars(letters: Letter[]): WordRun {
  // From the end, so that the places of those before stay true.
  return letters
    .toSorted((a, b) => b.index - a.index)
    .reduce((run, { index, text, to }) => {
      const end = index + text.length;
      return { ...run, text: run.text.slice(0, end) + OVERLINE + run.text.slice(end), xs: run.xs!.toSpliced(end, 0, to) };
    }, letters[0]!.run);
}

/** Of runs that know their places. */
function lettersOf(run: WordRun): Letter[] {
  const { text, xs, x1 } = run;
  if (xs?.length !== text.length) return [];
  return [...text.matchAll(/\S/gu)].map(({ 0: letter, index }) => ({
    run,
    index,
    text: letter,
    from: xs[index]!,
    to: xs[index + letter.length] ?? x1,
  }));
}
