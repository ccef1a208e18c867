// A form draws cells for its amounts behind the lines that ask for them. Each such line becomes the first cell of its row: as
// paragraphs above or below the table, they would lose their amounts, and take twice the room.
import type { Box, Span, WordBlock, WordCell, WordLine, WordTable } from '../../../../shared/word/pageLayout';
import { boxAround, byLeft, byTopThenLeft, middleY, overlap, type Boxed } from '../../../base/boxes';
import { joinPairs, neighbours } from '../../../base/groups';
import { smallest, sum } from '../../../base/numbers';
import { isParagraph, leastBox, withMarkerAsText } from '../../measures/blocks';
import { wordsIn } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { cutParagraph } from '../paragraphs/lineMeasures';

/** What stands beside a stretch of rows, which ends before its second number. */
interface Entry {
  rows: Span;
  blocks: WordBlock[];
}

const FEWEST_LINES = 2;
/** An entry of a form. Running text beside a table stands in a column of its own. */
const MOST_LINES = 4;
/** Of the lines: those that a line between two rows would cut through. */
const MOST_CUT = 0.2;
/** In a cell for an amount: its number, and a sign or two. */
const MOST_WORDS = 3;
/** Of the rows: those with more words, as a table's own entries have. */
const MOST_WORDY = 0.5;
/** In points: how far letters reach over the line between two rows. */
const TOLERANCE = 3;

/** Answers the blocks with such tables, and without the lines that they now hold. */
export function linesBesideTables(blocks: WordBlock[], nextId: NextId): WordBlock[] {
  let left = blocks;
  for (const table of blocks.filter(block => block.type === 'table').sort(byLeft)) {
    if (!table.ruled || table.float || table.rtl || table.ys.length < 3 || asksItself(table)) continue;
    const beside = left.filter(block => block !== table && standsBefore(block, table));
    const isMany = beside.length >= FEWEST_LINES || beside.some(block => standsInRows(block, table.ys));
    const wider = isMany ? withFirstColumn(table, beside, nextId) : undefined;
    if (wider) left = left.filter(block => !beside.includes(block)).map(block => (block === table ? wider : block));
  }
  return left;
}

/** Such as the numbers of the rows, which were read as one paragraph. */
const standsInRows = (block: WordBlock, ys: number[]) =>
  isParagraph(block) &&
  block.lines.length > MOST_LINES &&
  neighbours(block.lines).every(([above, line]) => rowsOf(line.bbox, ys)[0] === rowsOf(above.bbox, ys)[0] + 1);

/** A table whose rows begin with words needs none from beside it. It stands in another column of the page. */
function asksItself({ cells, ys }: WordTable): boolean {
  const isWordy = ({ blocks }: WordCell) => sum(blocks.map(block => (isParagraph(block) ? wordsIn(block) : 0))) > MOST_WORDS;
  return new Set(cells.filter(isWordy).map(({ row }) => row)).size > MOST_WORDY * (ys.length - 1);
}

const standsBefore = ({ bbox }: Boxed, { bbox: box }: WordTable) =>
  bbox[0] < box[0] - TOLERANCE && middleY(bbox) > box[1] && middleY(bbox) < box[3];

function withFirstColumn(table: WordTable, beside: WordBlock[], nextId: NextId): WordTable | undefined {
  if (!areEntries(beside, table)) return undefined;
  const { xs, ys, cells } = table;
  const open = openCells(cells);
  const own = cells.filter(cell => !open.includes(cell));
  const isIn = (row: number) => (cell: WordCell) => cell.row <= row && row < cell.row + cell.rowSpan;
  const room = ys.slice(1).map((_, row) => smallest([xs.length - 1, ...own.filter(isIn(row)).map(({ col }) => col)]));

  const isNumbered = (row: number) => own.some(cell => cell.row === row && cell.blocks.length > 0);
  const held = [...beside, ...open.flatMap(({ blocks }) => blocks)].flatMap((block): WordBlock[] => {
    if (!isParagraph(block)) return [block];
    const asksAnew = (line: WordLine, above: WordLine) => {
      const [row, rowAbove] = [line, above].map(({ bbox }) => rowsOf(bbox, ys)[0]) as Span;
      return row > rowAbove && isNumbered(row) && isNumbered(rowAbove);
    };
    return cutParagraph(block, asksAnew, nextId);
  });
  const entries = joinPairs(
    held.map((block): Entry => ({ rows: rowsOf(leastBox(block), ys), blocks: [block] })),
    joined,
    'list order',
  );
  const start = smallest(beside.map(block => boxOf(block)[0])) - 2;
  const edges = [start, ...xs];
  function cellOf(from: number, to: number, firstColumn: number, lastColumn: number, blocks: WordBlock[]): WordCell {
    const bbox: Box = [edges[firstColumn]!, ys[from]!, edges[lastColumn]!, ys[to]!];
    const borders = {
      top: open.find(cell => cell.row === from)?.borders.top,
      bottom: open.find(cell => cell.row + cell.rowSpan === to)?.borders.bottom,
    };
    return { row: from, col: firstColumn, rowSpan: to - from, colSpan: lastColumn - firstColumn, bbox, borders, blocks };
  }
  const texts = entries.map(({ rows: [from, to], blocks }) =>
    cellOf(from, to, 0, smallest(room.slice(from, to)) + 1, blocks.toSorted(byTopThenLeft)),
  );
  const blanks = room.flatMap((count, row) => {
    const from = texts.find(isIn(row))?.colSpan ?? 0;
    return from > count ? [] : cellOf(row, row + 1, from, count + 1, []);
  });
  const all = [...texts, ...blanks, ...own.map(cell => ({ ...cell, col: cell.col + 1 }))];
  return { ...table, bbox: boxAround([table, ...texts]), xs: edges, cells: all.sort((a, b) => a.row - b.row || a.col - b.col) };
}

/** Beside the other column of a page, there is running text, and its lines and the rows keep to no common places. */
function areEntries(blocks: WordBlock[], { bbox: [, top, , bottom], ys }: WordTable): boolean {
  const lines = blocks.flatMap(block => (isParagraph(block) ? block.lines : []));
  const isCut = ({ bbox }: Boxed) => ys.slice(1, -1).some(y => y > bbox[1] + TOLERANCE && y < bbox[3] - TOLERANCE);
  const isEntry = (block: WordBlock) =>
    isParagraph(block)
      ? !block.turned && (block.lines.length <= MOST_LINES || standsInRows(block, ys))
      : block.bbox[1] > top - TOLERANCE && block.bbox[3] < bottom + TOLERANCE;
  return blocks.every(isEntry) && lines.filter(isCut).length <= MOST_CUT * lines.length;
}

/** The places at the start of the rows that no line shuts: what they hold belongs to the text before the table. */
function openCells(cells: WordCell[]): WordCell[] {
  let open = cells.filter(({ borders, fill }) => !borders.left && !fill);
  for (;;) {
    const shut = cells.filter(cell => !open.includes(cell));
    const isFirst = (cell: WordCell) =>
      !shut.some(
        other => other.col < cell.col && overlap(other.row, other.row + other.rowSpan, cell.row, cell.row + cell.rowSpan) > 0,
      );
    const first = open.filter(isFirst);
    if (first.length === open.length) return open;
    open = first;
  }
}

const joined = (a: Entry, b: Entry): Entry | undefined =>
  overlap(...a.rows, ...b.rows) > 0
    ? { rows: [Math.min(a.rows[0], b.rows[0]), Math.max(a.rows[1], b.rows[1])], blocks: [...a.blocks, ...b.blocks] }
    : undefined;

const boxOf = (block: WordBlock) => (isParagraph(block) ? withMarkerAsText(block).bbox : block.bbox);

function rowsOf([, top, , bottom]: Box, ys: number[]): Span {
  const from = ys.slice(1, -1).filter(y => y <= top + TOLERANCE).length;
  return [from, Math.max(from + 1, ys.slice(1, -1).filter(y => y < bottom - TOLERANCE).length + 1)];
}
