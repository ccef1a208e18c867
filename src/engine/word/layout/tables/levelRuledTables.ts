// Finds the tables whose rows are parted by level lines only, as those of invoices and price lists. Their text tells the columns.
import type { Box, Span, WordCell, WordTable } from '../../../../shared/word/pageLayout';
import { boxAround, byLeft, gutters, height, holds, holdsCentre, overlapX, width } from '../../../base/boxes';
import { isWhite } from '../../../base/colours';
import { neighbours, stretches } from '../../../base/groups';
import { isNear, largest, mean, median, smallest, spread } from '../../../base/numbers';
import type { Fill } from '../../../drawn/drawing';
import { segments, type Segment } from '../../../drawn/grid';
import { ruleBox } from '../../../drawn/sortPath';
import { isParagraph } from '../../measures/blocks';
import { NARROWEST_GUTTER, standLevel } from '../../measures/rows';
import { freeFills, freeRules, ownWork, take, takeFills, type OwnedLine, type OwnWork, type PageWork } from '../pageWork';
import { isPlainText } from '../paragraphs/lineMeasures';
import { cutLines, placedWords, type Word } from './cutLines';
import { asEntry, fillCells, freeLinesIn } from './fillCells';
import type { TextTable } from './textTables';
import { takeTextTables } from './unruledTables';

const FEWEST_RULES = 3;
/** In text sizes, a dozen lines: two level lines that lie further apart belong to no one table. */
const TALLEST_STRIP = 16;
/** In text sizes, some four words: a shorter line stands under a sum or a heading. */
const LEAST_WIDTH = 8;
/** In text sizes: what every row leaves free between two columns, while most leave a whole `NARROWEST_GUTTER`. No plain space is as wide. */
const WIDEST_SPACE = 0.55;
/** In text sizes: what no word of any row crosses. A wide figure may come this close to the next column. */
const NARROWEST_CHANNEL = 0.15;
/** In words, three lines of a wide column: more is running text between two lines. */
const MOST_CELL_WORDS = 40;
/** In points: how far the ends of a table's lines, and the edges of its head's ground, may lie apart. */
const SAME_EDGE = 3;

export function levelRuledTables(before: PageWork, known: TextTable[]): PageWork {
  const work = ownWork(before);
  const level = segments(
    freeRules(work).filter(rule => !isWhite(rule.color) && !work.charts.some(frame => holds(frame, ruleBox(rule), 1))),
    false,
  ).filter(({ start, end }) => end - start >= LEAST_WIDTH * work.body);
  const left = new Set(level);
  for (const first of level) {
    if (!left.has(first)) continue;
    const alike = [...left].filter(
      other => isNear(other.start, first.start, SAME_EDGE) && isNear(other.end, first.end, SAME_EDGE),
    );
    for (const rule of alike) left.delete(rule);
    const isClose = ({ position }: Segment, above: Segment[]) => position - above.at(-1)!.position <= TALLEST_STRIP * work.body;
    for (const rules of stretches(alike, isClose)) if (rules.length >= FEWEST_RULES) takeTable(rules, work, known);
  }
  return work;
}

function takeTable(found: Segment[], work: OwnWork, known: TextTable[]): void {
  const [left, right] = [smallest(found.map(({ start }) => start)), largest(found.map(({ end }) => end))];
  const wordsIn = (box: Box) => freeLinesIn(box, work).flatMap(({ line }) => placedWords(line));
  // The lines under a letter's head and above a page's foot may be as long as those of the table.
  const strips = neighbours(found).map(([above, below]) => wordsIn([left, above.position, right, below.position]));
  const held = strips.map(strip => hasColumnGap(strip, work.body));
  const rules = found.slice(Math.max(0, held.indexOf(true)), held.lastIndexOf(true) + 2);
  // The lines under headings, or those of a form to write on, have entries side by side only here and there.
  if (rules.length < FEWEST_RULES || 2 * held.filter(Boolean).length < rules.length) return;

  const edges = withOuterRows(rules, [left, right], wordsIn, work);
  const bbox: Box = [left, edges[0]!, right, edges.at(-1)!];
  const inside = freeLinesIn(bbox, work);
  const lines = new Set(inside.map(({ line }) => line));
  const ofText = known.filter(({ rows }) => rows.flat().some(({ paragraph }) => paragraph.lines.some(line => lines.has(line))));
  if (ofText.length) return takeTextTables(ofText, work);
  if (inside.some(({ paragraph }) => !isPlainText(paragraph) || paragraph.rtl)) return;
  const words = wordsIn(bbox);
  const places = columnEdges(words, work.body);
  if (!places.length) return;

  const [textLeft, , textRight] = boxAround(words);
  const xs = [Math.min(left, textLeft), ...places, Math.max(right, textRight)];
  const rows = neighbours(edges).map(([from, to]) => words.filter(({ baseline }) => baseline > from && baseline < to));
  if (rows.some(row => !row.length || cellsOf(row, xs).some(cell => cell.length > MOST_CELL_WORDS))) return;
  const isBodyOfRows =
    rules.length === FEWEST_RULES && rowsOf(rows.at(-1)!).every(row => cellsOf(row, xs).every(cell => cell.length));
  const inner = isBodyOfRows ? rows.flatMap(row => rowStarts(row, xs)) : [];
  const ys = [...edges, ...inner].sort((a, b) => a - b);

  cutLines(new Map(inside.map(({ line }) => [line, places])), work);
  const ruleAt = (y: number) => {
    const rule = rules.find(({ position }) => isNear(position, y, 0.1));
    return rule && { width: rule.width, color: rule.color };
  };
  const fills = freeFills(work).filter(({ rect }) => holdsCentre(bbox, rect, 1));
  const isGroundOf = ({ rect }: Fill, box: Box) => overlapX(rect, box) > 0.7 * width(box) && holdsCentre(rect, box, 1);
  const cells = neighbours(ys).flatMap(([top, bottom], row) =>
    neighbours(xs).map(([x0, x1], col): WordCell => {
      const box: Box = [x0, top, x1, bottom];
      const fill = fills.find(one => isGroundOf(one, box))?.color;
      const borders = { top: ruleAt(top), bottom: ruleAt(bottom) };
      return { row, col, rowSpan: 1, colSpan: 1, bbox: box, borders, fill, blocks: [] };
    }),
  );
  const whole: Box = [xs[0]!, ys[0]!, xs.at(-1)!, ys.at(-1)!];
  const table = fillCells({ type: 'table', id: work.nextId(), bbox: whole, xs, ys, cells, ruled: false, rtl: false }, work);
  take(
    rules.flatMap(segment => segment.rules),
    work,
  );
  takeFills(fills, fill => cells.some(({ bbox }) => isGroundOf(fill, bbox)), work);
  work.tables = [...work.tables, withAlignedColumns(table)];
}

/**
 * The edges of the rows. The first may have no line above it, or a ground, and the last none below it: these end with their
 * words, as a heading may stand right above them.
 */
function withOuterRows(rules: Segment[], [left, right]: Span, wordsIn: (box: Box) => Word[], work: PageWork): number[] {
  const edges = rules.map(({ position }) => position);
  const [first, last] = [edges[0]!, edges.at(-1)!];
  const steps = neighbours(edges).map(([from, to]) => to - from);
  function rowIn(from: number, to: number): Box | undefined {
    const words = wordsIn([left, from, right, to]);
    return hasColumnGap(words, work.body) ? boxAround(words) : undefined;
  }
  const isHead = ({ rect }: Fill) =>
    height(rect) <= 2 * largest(steps) &&
    rect[0] >= left - SAME_EDGE &&
    rect[2] <= right + SAME_EDGE &&
    isNear(rect[3], first, SAME_EDGE);
  const head = freeFills(work).find(isHead)?.rect;
  const step = smallest(steps);
  const top = head?.[1] ?? rowIn(first - step, first)?.[1];
  const foot = rowIn(last, last + step)?.[3];
  const bottom = foot && wholeRow(foot, freeLinesIn([left, last, right, last + largest(steps)], work));
  return [top, ...edges, bottom].filter(edge => edge !== undefined);
}

/** Where the row ends whose first lines end at `foot`: with the longest of its entries, however they stand beside each other. */
function wholeRow(foot: number, lines: OwnedLine[]): number {
  const begun = new Set(lines.filter(({ line }) => line.bbox[1] < foot - 1).map(({ paragraph }) => paragraph));
  const end = largest([foot, ...lines.filter(({ paragraph }) => begun.has(paragraph)).map(({ line }) => line.bbox[3])]);
  return end > foot ? wholeRow(end, lines) : foot;
}

/** Some entries stand side by side. */
const hasColumnGap = (words: Word[], body: number) =>
  rowsOf(words).some(row => neighbours(row.sort(byLeft)).some(([a, b]) => b.bbox[0] - a.bbox[2] >= NARROWEST_GUTTER * body));

const rowsOf = (words: Word[]) =>
  stretches(
    words.toSorted((a, b) => a.baseline - b.baseline),
    ({ baseline, size }, row) => standLevel(baseline, row[0]!.baseline, size),
  );

/** The middles of the channels that no word crosses, and that most rows leave wide. */
function columnEdges(words: Word[], body: number): number[] {
  if (!words.length) return [];
  const rows = rowsOf(words).map(row => row.sort(byLeft));
  return gutters(words, NARROWEST_CHANNEL * body)
    .filter(([from, to]) => {
      const gaps = rows.flatMap(row => {
        const [before, after] = [row.findLast(({ bbox }) => bbox[2] <= from + 0.1), row.find(({ bbox }) => bbox[0] >= to - 0.1)];
        return before && after ? after.bbox[0] - before.bbox[2] : [];
      });
      return gaps.length >= 2 && median(gaps) >= NARROWEST_GUTTER * body && smallest(gaps) >= WIDEST_SPACE * body;
    })
    .map(mean);
}

function cellsOf(words: Word[], xs: number[]): Word[][] {
  return neighbours(xs).map(([x0, x1]) => words.filter(({ bbox }) => bbox[0] >= x0 - 0.1 && bbox[0] < x1));
}

/** Between two lines, where the lower one has an entry in the first column and in another. */
function rowStarts(strip: Word[], xs: number[]): number[] {
  return neighbours(rowsOf(strip)).flatMap(([above, row]) => {
    const filled = cellsOf(row, xs).map(cell => cell.length > 0);
    return filled[0] && filled.filter(Boolean).length > 1 ? (boxAround(above)[3] + boxAround(row)[1]) / 2 : [];
  });
}

/** Figures end at one place, whatever their length. */
function withAlignedColumns(table: WordTable): WordTable {
  const alignments = neighbours(table.xs).map((_, col) => {
    const entries = table.cells.filter(cell => cell.col === col).flatMap(({ blocks }) => blocks.filter(isParagraph));
    const linesUp = (side: 0 | 2) => spread(entries.map(({ bbox }) => bbox[side])) <= 1.5;
    return linesUp(0) ? 'left' : linesUp(2) ? 'right' : undefined;
  });
  const cells = table.cells.map(cell => {
    const align = alignments[cell.col];
    return align ? { ...cell, blocks: cell.blocks.map(block => (isParagraph(block) ? asEntry(block, align) : block)) } : cell;
  });
  return { ...table, cells };
}
