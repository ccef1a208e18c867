// Tells where the rows of a table, a price list or a timetable follow each other that no line parts: only the gaps between their
// words, or what stands below each other in them, show that they have cells.
import type { AreDivided } from './blocks';
import { COLUMN_GAP } from './columns';
import type { Line } from './lines';
import { isItemStart } from './listMarkers';
import { firstOf, indexBy } from './sortedLists';

interface Word {
  text: string;
  start: number;
  end: number;
  /** Between it and the word before it: how wide, and how many blanks are drawn there. */
  gap: number;
  blanks: number;
}

/** So many blanks were typed to reach the next cell. */
const TYPED_BLANKS = 3;
/** How much wider than the narrowest gap of its line a gap is that leads to another cell. A full line's were all stretched. */
const LEADS_ACROSS = 6;
/** In text sizes. */
const NARROWEST_SPACE = 0.2;
/** A blank before it is there to be filled in. */
const GOES_ON = /^[.,;]/;

/** With a comma behind it, it is one of a list in running text. */
const FIGURE = /^[^\p{L}]*\p{N}[^\p{L},;]{0,2}$/u;
/** Two stand below each other by chance, as in the telephone numbers of an address. */
const FEWEST_FIGURES = 3;
/** In text sizes: TeX leaves a little more between the cells of a table, and so wide a blank only in its worst lines. */
const BETWEEN_CELLS = 1;
/** Of other words, where a third row has them too. */
const FEWEST_WORDS = 2;
/** In points. */
const SAME_EDGE = 1;
/** In text sizes, from one row to the next. */
const FARTHEST_ROW = 2.5;

export function cellRows(lines: readonly Line[]): AreDivided {
  const known = new Map<Line, Word[]>();
  const wordsIn = (line: Line) => {
    const words = known.get(line) ?? wordsOf(line);
    known.set(line, words);
    return words;
  };
  const linesNear = indexBy(lines, line => line.baseline);
  const haveColumnsOfWords = (above: Line, below: Line) => {
    const { userSize } = above.mainRun;
    const entriesIn = (line: Line) => entriesOf(wordsIn(line), userSize);
    const shared = standingBelow(entriesIn(above), entriesIn(below));
    if (shared.length < FEWEST_WORDS) return false;
    const around = linesNear(
      (above.baseline + below.baseline) / 2,
      (below.baseline - above.baseline) / 2 + FARTHEST_ROW * userSize,
    );
    return (
      firstOf(
        around,
        line => line !== above && line !== below && standingBelow(entriesIn(line), shared).length >= FEWEST_WORDS,
      ) !== undefined
    );
  };
  return (above, below) => {
    const rows: [Word[], Word[]] = [wordsIn(above), wordsIn(below)];
    return haveGapBetweenCells(rows, above.mainRun.userSize) || haveColumnsOfFigures(rows) || haveColumnsOfWords(above, below);
  };
}

/** From the left to the right. */
function wordsOf({ clusters, direction }: Line): Word[] {
  const words: Word[] = [];
  let blanks = 0;
  for (const { text, start, end } of clusters) {
    const word = words.at(-1);
    if (!text.trim()) blanks += text.length;
    else if (word && !blanks) {
      word.text += text;
      word.start = Math.min(word.start, start);
      word.end = Math.max(word.end, end);
    } else {
      words.push({ text, start, end, gap: 0, blanks });
      blanks = 0;
    }
  }
  words.sort((a, b) => a.start - b.start);
  for (let at = words.length - 1; at >= 0; at--) {
    const [word, left] = [words[at]!, words[at - 1]];
    if (left) word.gap = word.start - left.end;
    if (direction === 'rtl') word.blanks = left?.blanks ?? 0;
  }
  return words;
}

function haveGapBetweenCells(rows: [Word[], Word[]], size: number): boolean {
  const [upper, lower] = rows.map(words => gapsBetweenCells(words, size));
  return upper!.some(one =>
    lower!.some(other => Math.min(one.start, other.start) - Math.max(one.start - one.gap, other.start - other.gap) >= size),
  );
}

/** The words behind them. */
function gapsBetweenCells(words: Word[], size: number): Word[] {
  const narrowest = Math.max(NARROWEST_SPACE * size, Math.min(...words.slice(1).map(({ gap }) => gap)));
  return words.filter(({ text, gap, blanks }, at) => {
    const isWide = gap > COLUMN_GAP * size && (blanks >= TYPED_BLANKS || gap > LEADS_ACROSS * narrowest);
    const before = () => words.slice(0, at).map(word => word.text);
    return isWide && !GOES_ON.test(text) && !isItemStart(before().join(' '));
  });
}

/** Those that begin or end below one of the others. */
function standingBelow(upper: Word[], lower: Word[]): Word[] {
  const isBelow = (one: Word, other: Word) =>
    Math.abs(one.start - other.start) <= SAME_EDGE || Math.abs(one.end - other.end) <= SAME_EDGE;
  return lower.filter(word => upper.some(other => isBelow(word, other)));
}

/** As in a timetable, where a blank parts the cells. */
function haveColumnsOfFigures(rows: [Word[], Word[]]): boolean {
  const [upper, lower] = rows.map(words => words.filter(({ text }) => FIGURE.test(text))) as typeof rows;
  const count = standingBelow(upper, lower).length;
  return count >= FEWEST_FIGURES && 2 * count >= Math.min(upper.length, lower.length);
}

/** The words behind gaps that no blank explains, unless the text goes on there. */
const entriesOf = (words: Word[], size: number) =>
  words.filter(({ gap }, at) => gap > BETWEEN_CELLS * size && !/[,;]$/.test(words[at - 1]!.text));
