// Tells where the rows of a table, a price list or a timetable follow each other that no line parts: only the gaps between their
// words, or what stands below each other in them, show that they have cells.
import type { AreDivided } from './blocks';
import { COLUMN_GAP, WIDEST_SPACE } from './columns';
import type { Line } from './lines';
import { clustersAsRead } from './lineText';
import { isItemStart } from './listMarkers';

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
/** In points. */
const SAME_EDGE = 1;
/** Of figures, two stand below each other by chance, as in the telephone numbers of an address; of others, where a wide gap is before each, not. */
const [FEWEST_FIGURES, FEWEST_WORDS] = [3, 2];

export function cellRows(): AreDivided {
  const known = new Map<Line, Word[]>();
  const wordsIn = (line: Line) => {
    const words = known.get(line) ?? wordsOf(line);
    known.set(line, words);
    return words;
  };
  return (above, below) => {
    const { userSize } = above.mainRun;
    const rows: [Word[], Word[]] = [wordsIn(above), wordsIn(below)];
    const isFigure = ({ text }: Word) => FIGURE.test(text);
    const standsApart = ({ gap }: Word) => gap > WIDEST_SPACE * userSize;
    return (
      haveGapBetweenCells(rows, userSize) ||
      haveColumns(rows, isFigure, FEWEST_FIGURES) ||
      haveColumns(rows, standsApart, FEWEST_WORDS)
    );
  };
}

/** From the left to the right. */
function wordsOf({ runs, direction }: Line): Word[] {
  const words: Omit<Word, 'gap'>[] = [];
  let blanks = 0;
  for (const { text, start, end } of clustersAsRead(runs, direction)) {
    const word = words.at(-1);
    if (!text.trim()) blanks += text.length;
    else if (word && !blanks) {
      word.text += text;
      word.start = Math.min(word.start, start);
      word.end = Math.max(word.end, end);
    } else {
      words.push({ text, start, end, blanks });
      blanks = 0;
    }
  }
  words.sort((a, b) => a.start - b.start);
  return words.map((word, at) => {
    const left = words[at - 1];
    return { ...word, gap: left ? word.start - left.end : 0, blanks: (direction === 'rtl' ? left : word)?.blanks ?? 0 };
  });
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

/** Words that begin or end below each other, in half of the shorter row. */
function haveColumns(rows: [Word[], Word[]], isTold: (word: Word) => boolean, fewest: number): boolean {
  const [above, below] = rows.map(words => words.filter(isTold));
  const isBelowOne = ({ start, end }: Word) =>
    above!.some(other => Math.abs(start - other.start) <= SAME_EDGE || Math.abs(end - other.end) <= SAME_EDGE);
  const count = below!.filter(isBelowOne).length;
  return count >= fewest && 2 * count >= Math.min(above!.length, below!.length);
}
