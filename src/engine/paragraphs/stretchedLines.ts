// Finds the lines of justified text that were stretched to fill their column. However wide their gaps are, no column begins in
// them: each becomes one piece of its row before columns are looked for.
import { gapsBefore } from '../../shared/text/wordGaps';
import type { Matrix } from '../base/geometry';
import { NARROWEST_COLUMN, WIDEST_SPACE } from './columns';
import { lineDirection } from './lineText';
import { isBulletMarker } from './listMarkers';
import { isPageRun, type Row } from './rows';
import { boxAround, dominantOf, leftToRight, lettersOf, type PlacedRun } from './runs';
import { indexBy } from './sortedLists';

/** In points: how far apart the ends of lines in one column may lie. */
const COLUMN_EDGE = 1.5;
// All others in text sizes.
/** The first line of a paragraph begins further in by three letters at most where columns are narrow. */
const DEEPEST_INDENT = 3;
/** Ten lines up and down: a very loose paragraph may have only one line that shows how wide its column is. */
const SHOWN_WITHIN = 14;
/** The next line is no further below, also where lines stand twice as far apart as usual. */
const NEXT_LINE = 2.1;
/** How much wider the widest gap of a stretched line is than its narrowest. */
const ALIKE = { times: 1.4, plus: 0.1 };
/** As narrow as a usual space may be. */
const SPACE = 0.25;
/** The share of its column that a line fills with its words. */
const LEAST_FILLED = 0.5;
/** A word that only just didn't fit was too long by less than a letter. */
const TO_SPARE = 0.5;

/** Along the line, from where its reading begins. */
interface Stretch {
  start: number;
  end: number;
}

interface Word extends Stretch {
  text: string;
  /** The runs that draw it, wholly or in part. */
  runs: Set<PlacedRun>;
}

interface Words {
  row: Row;
  words: Word[];
  baseline: number;
  size: number;
  isTurned: boolean;
}

/** The rows with each stretched line as one run. Its own runs are its `parts`. */
export function withStretchedLinesWhole(rows: readonly Row[], userToLayout: Matrix): Row[] {
  // Many programs write each line as one run.
  if (rows.every(row => row.length < 2)) return [...rows];
  const read = rows.map(row => wordsOf(row, userToLayout));
  const linesNear = indexBy(
    read.filter(({ words }) => words.length > 0),
    ({ baseline }) => baseline,
  );
  const columns = new Map(read.map(line => [line, columnsShownBy(line)]));
  return read.map(line => {
    const { row, words, baseline, size, isTurned } = line;
    if (words.length < 2 || row.length < 2) return row;
    const near = [...linesNear(baseline, SHOWN_WITHIN * size)].filter(other => other !== line && other.isTurned === isTurned);
    const below = near.filter(other => other.baseline > baseline + 0.3 * size && other.baseline <= baseline + NEXT_LINE * size);
    const wide = near.flatMap(other => columns.get(other)!).sort((a, b) => b.end - b.start - (a.end - a.start));
    let whole = row;
    let free = words;
    for (const column of wide) {
      const filling = free.length > 1 && wordsFilling(free, column, size);
      if (!filling || !isStretched(filling, column, below, size)) continue;
      whole = joined(whole, new Set(filling.flatMap(word => [...word.runs])));
      const left = new Set(whole);
      free = free.filter(word => [...word.runs].every(run => left.has(run)));
    }
    return whole;
  });
}

function wordsOf(row: Row, userToLayout: Matrix): Words {
  const runs = leftToRight(row.filter(isPageRun));
  const isTurned = lineDirection(runs) === 'rtl';
  const letters = runs
    .flatMap(placed => lettersOf(placed, userToLayout))
    .map(letter => (isTurned ? { ...letter, start: -letter.end, end: -letter.start } : letter))
    .sort((a, b) => a.start - b.start);
  const words: Word[] = [];
  const gaps = gapsBefore(letters);
  let isOpen = false;
  letters.forEach(({ text, start, end, placed }, index) => {
    if (!text.trim()) {
      isOpen = false;
      return;
    }
    const last = words.at(-1);
    const gap = gaps[index]!;
    const isApart = gap === 'blank' || (gap === 'doubtful' && start - last!.end > SPACE * placed.size);
    if (last && isOpen && !isApart) {
      last.end = Math.max(last.end, end);
      last.text += text;
      last.runs.add(placed);
    } else words.push({ text, start, end, runs: new Set([placed]) });
    isOpen = true;
  });
  // Not that of a small note in the margin.
  const size = runs.length > 0 ? dominantOf(runs).size : 0;
  return { row, words, baseline: row[0]!.baseline, size, isTurned };
}

const isWide = ({ start, end }: Stretch, size: number) => end - start >= NARROWEST_COLUMN * size;

/** Its words that stand close. */
function columnsShownBy({ words, size }: Words): Stretch[] {
  const stretches: Stretch[] = [];
  for (const { start, end } of words) {
    const last = stretches.at(-1);
    if (last && start - last.end <= WIDEST_SPACE * size) last.end = end;
    else stretches.push({ start, end });
  }
  return stretches.filter(stretch => isWide(stretch, size));
}

/** No dots that lead to a page number, nor the signs of a form. */
const isText = (words: readonly Word[]) =>
  words.some(({ text }) => text.length > 1) && words.filter(({ text }) => /^[.\u2026]+$/.test(text)).length < 2;

const gapsOf = (words: readonly Word[]) => words.slice(1).map(({ start }, index) => start - words[index]!.end);

function areAlike(words: readonly Word[], size: number): boolean {
  const gaps = gapsOf(words);
  return Math.max(...gaps) <= ALIKE.times * Math.min(...gaps) + ALIKE.plus * size;
}

/** All that stand in the column, if they reach from its one end to its other. The first line of a paragraph begins further in. */
function wordsFilling(words: readonly Word[], { start, end }: Stretch, size: number): Word[] | undefined {
  const inside = words.filter(word => word.end > start + COLUMN_EDGE && word.start < end - COLUMN_EDGE);
  const [first, last] = [inside[0], inside.at(-1)];
  if (!first || first.start < start - COLUMN_EDGE || first.start > start + DEEPEST_INDENT * size) return undefined;
  if (Math.abs(last!.end - end) > COLUMN_EDGE) return undefined;
  // Else the line goes on, or began before.
  const [before, after] = [words[words.indexOf(first) - 1], words[words.indexOf(last!) + 1]];
  const standsFree =
    (!before || first.start - before.end > WIDEST_SPACE * size) && (!after || after.start - last!.end > WIDEST_SPACE * size);
  return standsFree ? inside : undefined;
}

function isStretched(words: Word[], column: Stretch, below: readonly Words[], size: number): boolean {
  // What an item begins with may stand apart from its text.
  if (words.length > 2 && isBulletMarker(words[0]!.text)) words.shift();
  if (words.length < 2 || !areAlike(words, size) || !isText(words)) return false;
  const next = below
    .map(({ words }) => words.find(word => word.end > column.start + COLUMN_EDGE && word.start < column.end - COLUMN_EDGE))
    .find(word => word !== undefined);
  const width = words.reduce((sum, { start, end }) => sum + end - start + SPACE * size, 0);
  if (!next) return words.length > 2 && width >= LEAST_FILLED * (column.end - column.start);
  return width + next.end - next.start > column.end - words[0]!.start - TO_SPARE * size;
}

/** With the blanks between them that runs of their own draw. */
function joined(row: Row, drawn: ReadonlySet<PlacedRun>): Row {
  const [left, , right] = boxAround([...drawn]);
  const isPart = (run: PlacedRun) =>
    drawn.has(run) || (isPageRun(run) && !run.text.trim() && run.left >= left && run.right <= right);
  const parts = leftToRight(row.filter(isPart));
  const [boxLeft, top, boxRight, bottom] = boxAround(parts);
  const whole = {
    ...parts.at(-1)!,
    left: boxLeft,
    top,
    right: boxRight,
    bottom,
    text: parts.map(({ text }) => text).join(''),
    parts,
  };
  return [...row.filter(run => !parts.includes(run)), whole];
}
