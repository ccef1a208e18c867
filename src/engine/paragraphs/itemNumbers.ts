// Tells which numbers belong to the text behind a wide gap. In court papers and contracts, that is often an inch.
import { COLUMN_GAP, type IsParted } from './columns';
import { isClauseNumber, isNumberMarker, isSignedNumber } from './listMarkers';
import type { Row } from './rows';
import { leftToRight, type PlacedRun } from './runs';
import { firstOf, indexBy } from './sortedLists';

/** Asked of what stands before a gap, and of all that stands behind it in its row. */
export type IsNumberOf = (number: Row, behind: Row) => boolean;

// In text sizes.
/** The tab behind a number: an inch, in small text. */
const WIDEST_TAB = 6;
/** How much further in the number may stand than the lines below it. */
export const DEEPEST_NUMBER = 6.2;
/** Down to the next line, also where lines stand twice as far apart as usual. */
const NEXT_LINE = 2.5;

/** In points: beginnings that differ by less are one place. */
const SAME_START = 0.75;
/** A cell of a table has fewer, unless it is the last of its row. */
const WORDS_OF_TEXT = 5;

export function itemNumbers(rows: readonly Row[], areParted: IsParted): IsNumberOf {
  const starts = rows.flatMap(startsOf);
  const startsNear = indexBy(starts, ({ run }) => run.left);
  /** All that begin as far out as the number does, or further. */
  const beginsFurtherOut = ({ left, size }: PlacedRun, passes: (run: PlacedRun, text: string) => boolean) => {
    const reach = (DEEPEST_NUMBER * size + SAME_START) / 2;
    return firstOf(startsNear(left + SAME_START - reach, reach), ({ run, text }) => passes(run, text)) !== undefined;
  };
  return (number, behind) => {
    const token = textOf(number).trim();
    const isClause = isClauseNumber(token);
    if (!isClause && !isNumberMarker(token) && !isSignedNumber(token)) return false;
    const [first, last, next] = [number.find(run => run.text.trim())!, number.at(-1)!, behind[0]!];
    if (next.left - last.right > WIDEST_TAB * next.size || areParted(last, next)) return false;
    const text = upToGap(behind);
    const words = textOf(text).trim().split(/\s+/);
    if (!/^\P{N}?\p{L}/u.test(words[0]!) || (words.length < WORDS_OF_TEXT && text.length < behind.length)) return false;
    // Budgets have such numbers before their rows.
    return beginsFurtherOut(first, ({ baseline }, beginning) => {
      const below = baseline - first.baseline;
      if (!isClause) return Math.abs(below) > 0.5 * first.size;
      return below > 0.5 * first.size && below <= NEXT_LINE * first.size && /^\s*\p{Ll}/u.test(beginning);
    });
  };
}

const textOf = (runs: Row) => runs.map(({ text }) => text).join('');

/** The runs with which text begins, at the row's start and behind each gap between columns. */
function startsOf(row: Row): { run: PlacedRun; text: string }[] {
  const starts: { run: PlacedRun; text: string }[] = [];
  let rest = leftToRight(row).filter(({ text }) => text.trim());
  while (rest.length > 0) {
    const part = upToGap(rest);
    starts.push({ run: part[0]!, text: textOf(part) });
    rest = rest.slice(part.length);
  }
  return starts;
}

function upToGap(runs: Row): Row {
  let reach = Infinity;
  const end = runs.findIndex(run => {
    if (run.left - reach > COLUMN_GAP * run.size) return true;
    reach = reach === Infinity ? run.right : Math.max(reach, run.right);
    return false;
  });
  return end < 0 ? runs : runs.slice(0, end);
}
