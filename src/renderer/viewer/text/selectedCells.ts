// What a drag takes where the file draws a page's text in another order: the cells of a table, row by row, and the rows of a list
// from the upper to the lower end.
import type { Point } from '../../../shared/pageSpaces';
import { areOfOneText } from '../../../shared/text/countedLines';
import { asOneLine, type Lines } from '../../../shared/text/levelEntries';
import {
  AMOUNT,
  FIGURE,
  overlap,
  runAlike,
  spanAround,
  tablesOfCells,
  type Cell,
  type RowPlace,
} from '../../../shared/text/tableCells';
import { LINES_OF_MAP } from '../../../shared/text/tablesWithEntries';
import type { CopiedTable } from './copiedTable';
import type { Caret, LineRange, PlacedLine } from './textLines';

export interface Taken {
  ranges: LineRange[];
  /** Where none of the page's own was dragged over. */
  table?: CopiedTable;
}

interface Place {
  row: number;
  cell: Cell;
  /** Nothing lies between it and the cell's first letter, or its last. */
  isAtStart: boolean;
  isAtEnd: boolean;
}

/** `order` are the page's lines as the window has them, in which the ends follow each other. */
export function takenBetween(
  lines: readonly PlacedLine[],
  tables: readonly CopiedTable[],
  ends: readonly [Caret, Caret],
  order: readonly number[],
): Taken {
  const rows = lines.map(({ row }) => row);
  const cells = cellsBetween(tables, ends);
  if (cells) return withRowsWhole(cells, rows, tables, ends) ?? { ranges: cells };
  const table = tableAcross(rows, tables, ends);
  const across = table && cellsBetween([table], ends);
  if (across) return { ranges: across, table };
  const ranges = linesBetween(lines, ends) ?? drawnBetween(lines, ends, order);
  return rowsLeftOut(rows, ranges, ends) ?? { ranges };
}

/** Some cells of a table that no lines are drawn around may be read as text beside it. */
function withRowsWhole(
  cells: LineRange[],
  lines: Lines,
  tables: readonly CopiedTable[],
  ends: readonly [Caret, Caret],
): Taken | undefined {
  if (tables.some(({ rows, isRuled }) => isRuled && placeIn(rows, ends[0]))) return undefined;
  const whole = rowsLeftOut(lines, cells, ends);
  return whole && cells.every(({ line }) => whole.ranges.some(range => range.line === line)) ? whole : undefined;
}

function drawnBetween(
  lines: readonly PlacedLine[],
  [first, last]: readonly [Caret, Caret],
  order: readonly number[],
): LineRange[] {
  const between = order.slice(order.indexOf(first.line), order.indexOf(last.line) + 1);
  const ranges = between.map(line => ({
    line,
    start: line === first.line ? first.offset : 0,
    end: line === last.line ? last.offset : lines[line]!.text.length,
  }));
  return ranges.filter(({ start, end }) => end > start);
}

/**
 * Beside a row that is shorter than the others, the row's end is meant, and not the entry above or below it that lies nearer: who drags
 * over a whole table lets go at its corner. None unless `nearest`, a line, is in another row of its table.
 */
export function besideRow(
  lines: readonly PlacedLine[],
  tables: readonly CopiedTable[],
  nearest: number,
  [x, y]: Point<'shown'>,
): Caret | undefined {
  const isOwn = (cells: Cell[]) => cells.some(({ words }) => words.some(({ line }) => line === nearest));
  const table = tables.find(({ rows }) => rows.some(isOwn));
  const place = lines[nearest]!.row;
  if (!place || !table || !(table.isRuled || hasFigures(table))) return undefined;
  const [dx, dy] = place.direction;
  const [along, across] = [x * dx + y * dy, y * dx - x * dy];
  const distanceTo = (cells: Cell[]) => {
    const own = cells.flatMap(({ words }) => words.map(({ line }) => lines[line]!.row!));
    const top = Math.min(...own.map(({ baseline, size }) => baseline - size));
    return Math.max(0, top - across, across - Math.max(...own.map(({ baseline }) => baseline)));
  };
  const row = table.rows.reduce((best, cells) => (distanceTo(cells) < distanceTo(best) ? cells : best));
  const { start, end } = spanAround(row);
  // Between two rows, either may be meant.
  const isClose = distanceTo(table.rows.find(isOwn)!) < distanceTo(row) + place.size / 2;
  if (isClose || (along > start && along < end)) return undefined;
  const isBehind = place.letters.left > place.letters.right ? along <= start : along >= end;
  const { line } = isBehind ? row.at(-1)!.words.at(-1)! : row[0]!.words[0]!;
  return { line, offset: isBehind ? lines[line]!.text.length : 0 };
}

/** None where the two ends aren't in two columns of one table. */
export function cellsBetween(tables: readonly CopiedTable[], ends: readonly [Caret, Caret]): LineRange[] | undefined {
  for (const table of tables) {
    const { rows, isRuled } = table;
    const [first, last] = ends.flatMap(end => placeIn(rows, end) ?? []).sort(inOrder);
    if (!first || !last) continue;
    if (!isRuled && (!hasFigures(table) || ends[0].line === ends[1].line)) return undefined;
    const between = cellsFrom(first, last, rows);
    const isColumn = first.cell.column === last.cell.column;
    return between.length && !(isColumn && isWellDrawn(between, first.cell.column, tables, ends)) ? rangesOf(between) : undefined;
  }
  return undefined;
}

const cellsFrom = (first: Place, last: Place, rows: Cell[][]): Cell[] =>
  rows.slice(first.row, last.row + 1).flatMap((cells, at) =>
    cells.filter(cell => {
      const isBefore = at === 0 && (cell === first.cell ? first.isAtEnd : cell.column < first.cell.column);
      const isBehind = at === last.row - first.row && (cell === last.cell ? last.isAtStart : cell.column > last.cell.column);
      return !isBefore && !isBehind;
    }),
  );

/** Straight down a column, the order in which it is drawn tells whether its rows belong together, as long as it takes them whole. */
function isWellDrawn(between: Cell[], column: number, tables: readonly CopiedTable[], ends: readonly [Caret, Caret]): boolean {
  const [from, to] = ends.map(({ line }) => line).sort((a, b) => a - b);
  const linesOf = (cells: Cell[]) =>
    new Set(cells.flatMap(({ words }) => words.map(({ line }) => line)).filter(line => line > from! && line < to!));
  const drawn = linesOf(tables.flatMap(({ rows }) => rows.flat()));
  const [own, ofColumn] = [linesOf(between), linesOf(between.filter(cell => cell.column === column))];
  const areRows = between.every(({ words }) => words.every(({ line }) => line >= from! && line <= to!));
  return [...drawn].every(line => ofColumn.has(line)) || (areRows && [...drawn].every(line => own.has(line)));
}

/** As in "200 ml", "80pln" or "€ 12 per person". */
const WITH_UNIT = /^\P{L}*(\p{N}\P{L}*\p{L}{1,4}\.?$|\p{Sc})/u;

/** In the letters' size: a price in a box of its own may stand so much higher or lower than what it is for. */
const LEVEL = 0.6;

const SAME_ROW = 0.2;

/** The lines about a dish are shorter. */
const WORDS_OF_TEXT = 7;

/**
 * What stands between the ends, read across: recognised statements and designed menus are drawn column by column.
 * None unless one end stands further down and further on than the other, nor where they have their rows already.
 */
export function tableAcross(
  lines: Lines,
  tables: readonly CopiedTable[],
  ends: readonly [Caret, Caret],
): CopiedTable | undefined {
  const [upper, lower] = ends.flatMap(({ line }) => lines[line] ?? []).sort((a, b) => a.baseline - b.baseline);
  if (!upper || !lower || lower.start < upper.end || lower.baseline - upper.baseline < LEVEL * lower.size) return undefined;
  const priced = tables.flatMap(({ rows }) => rows.filter(cells => cells.length > 1 && isFigure(cells.at(-1)!)));
  const drawnCells = tables.flatMap(({ rows, isRuled }) => (isRuled ? rows : []));
  const rowsOfEnds = ends.flatMap(end => priced.filter(cells => placeIn([cells], end)).map(spanAround));
  // Beside each other, they have their rows already. Below, the columns may differ.
  const haveRows = rowsOfEnds.length > 1 && !overlap(rowsOfEnds[0]!, rowsOfEnds[1]!);
  if (haveRows || ends.some(end => placeIn(drawnCells, end))) return undefined;
  const level = lines.flatMap((line, at) => {
    const isLevel =
      line?.words.length &&
      runAlike(line, upper) &&
      line.baseline > upper.baseline - LEVEL * line.size &&
      line.baseline < lower.baseline + LEVEL * line.size;
    return isLevel ? at : [];
  });
  const own = level.filter(at => overlap(lines[at]!, { start: upper.start, end: lower.end }));
  // Unless the order of drawing leads beyond the ends' rows.
  const [first, last] = ends.map(({ line }) => line).sort((a, b) => a - b);
  if (lines.every((line, at) => !line?.words.length || at <= first! || at >= last! || level.includes(at))) return undefined;
  // Nor across the columns of a text with numbered formulas.
  return isOfText(own, upper, lines) ? undefined : tableAround(own, lines);
}

/**
 * The rows between the ends, where `taken` leaves out some of what stands there: designed forms, and bills that are filled in from
 * a template, are drawn in any order. From the foot of a column, text goes on at the top of the next.
 */
function rowsLeftOut(lines: Lines, taken: readonly LineRange[], ends: readonly [Caret, Caret]): Taken | undefined {
  if (lines.length > LINES_OF_MAP) return undefined;
  const [from, to] = ends.map(({ line }) => lines[line]);
  if (!from?.words.length || !to?.words.length || from === to || !runAlike(from, to)) return undefined;
  const areLevel = isLevel(from, to);
  const isReversed = from.letters.left > from.letters.right;
  const isBehind = (a: RowPlace, b: RowPlace) => (isReversed ? a.end <= b.end : a.start >= b.start);
  const isDown = areLevel ? isBehind(to, from) : from.baseline < to.baseline;
  if (!isDown && !areLevel && !overlap(from, to)) return undefined;
  const [upper, lower] = isDown ? [from, to] : [to, from];
  const column = spanAround([upper, lower]);
  const between = lines.flatMap((line, at) => {
    const isBetween =
      line?.words.length &&
      runAlike(line, upper) &&
      (isLevel(line, upper) ? isBehind(line, upper) : line.baseline > upper.baseline) &&
      (isLevel(line, lower) ? isBehind(lower, line) : line.baseline < lower.baseline);
    return isBetween ? at : [];
  });
  const within = between.filter(at => overlap(lines[at]!, column));
  const isTaken = new Set([...taken, ...ends].map(({ line }) => line));
  const isLeftOut = (at: number) => !isTaken.has(at) && /[\p{L}\p{N}]/u.test(lines[at]!.text);
  if (!within.some(isLeftOut) || isOfText(within, upper, lines)) return undefined;
  /** As in a menu of two columns, each with its prices: behind one of these, another row begins. */
  const areOfTwoRows = (a: RowPlace, b: RowPlace) => {
    const across = spanAround([a, b]);
    const row = between.map(at => lines[at]!).filter(line => isLevel(line, b) && overlap(line, across));
    const prices = row.filter(({ text }) => AMOUNT.test(text));
    return row.some(line => !FIGURE.test(line.text) && prices.some(price => price.end <= line.start));
  };
  const isOfRow = (at: number) => within.some(own => isLevel(lines[own]!, lines[at]!) && !areOfTwoRows(lines[own]!, lines[at]!));
  const others = between.filter(at => !isOfRow(at));
  // Beside them, what has its place in their rows.
  const isBeside = (at: number) =>
    !others.some(other => overlap(lines[other]!, lines[at]!)) && !isOfText(between, lines[at]!, lines);
  const own = between.filter(at => within.includes(at) || isTaken.has(at) || isBeside(at));
  if (!areRows(own, lines)) return undefined;
  const table = tableAround(own, lines);
  const [first, last] = ends.flatMap(end => placeIn(table.rows, end) ?? []).sort(inOrder);
  return first && last && { ranges: rangesOf(cellsFrom(first, last, table.rows)), table };
}

/** What stands alone between the first and the last is below a name, unlike the lines of a text's columns. */
function areRows(own: number[], lines: Lines): boolean {
  const placed = own.map(at => lines[at]!);
  const first = placed.reduce((a, b) => (b.start < a.start ? b : a));
  const between = placed.filter(line => [Math.min, Math.max].every(end => line.baseline !== end(...placed.map(b => b.baseline))));
  return between.every(line => overlap(line, first) || placed.some(other => other !== line && isLevel(line, other)));
}

/** In the column of an end. */
function isOfText(own: number[], end: RowPlace, lines: Lines): boolean {
  const column = own.map(at => lines[at]!).filter(line => overlap(line, end));
  const counted = column
    .sort((a, b) => a.baseline - b.baseline)
    .map(({ text, start, end }) => ({ text, left: start, right: end }));
  return areOfOneText(counted, WORDS_OF_TEXT);
}

/** Of lines that no table of the page holds together, as they are seen. */
function tableAround(own: number[], lines: Lines): CopiedTable {
  const rows: number[][] = [];
  for (const at of own.toSorted((a, b) => lines[a]!.baseline - lines[b]!.baseline)) {
    const line = lines[at]!;
    const row = rows.at(-1);
    const isBeside = (other: number) =>
      line.baseline - lines[other]!.baseline < LEVEL * line.size && !overlap(line, lines[other]!);
    if (row?.every(isBeside)) row.push(at);
    else rows.push([at]);
  }
  const across = rows.flatMap(row => {
    const { baseline } = lines[row[0]!]!;
    return row.sort((a, b) => lines[a]!.start - lines[b]!.start).map(at => asOneLine([at], lines, baseline));
  });
  const found = tablesOfCells(across, lines);
  return {
    rows: found.flatMap(({ rows }) => rows),
    columns: Math.max(...found.map(({ columns }) => columns)),
    hasColumns: true,
  };
}

/**
 * None unless the file draws the lower of the two ends first. They have to stand below each other, or the lower one is an
 * amount behind the upper: from the foot of a column, text goes on at the top of the next.
 */
export function linesBetween(lines: readonly PlacedLine[], [first, last]: readonly [Caret, Caret]): LineRange[] | undefined {
  const [lowest, topmost] = [lines[first.line], lines[last.line]];
  if (!lowest || !topmost) return undefined;
  const [dx, dy] = topmost.direction;
  const placeOf = ({ corner: [x, y], width, height }: PlacedLine) => {
    const start = x * dx + y * dy;
    return { start, end: start + width, middle: y * dx - x * dy + height / 2 };
  };
  const [lower, upper] = [placeOf(lowest), placeOf(topmost)];
  const overlaps = (one: typeof lower, other: typeof lower) => one.start < other.end && other.start < one.end;
  const letters = topmost.row?.letters;
  const isReversed = letters !== undefined && letters.left > letters.right;
  const isBehind = AMOUNT.test(lowest.text) && (isReversed ? lower.end < upper.start : lower.start > upper.end);
  if (lower.middle - upper.middle < lowest.height / 2 || !(overlaps(lower, upper) || isBehind)) return undefined;
  const column = { ...upper, start: Math.min(lower.start, upper.start), end: Math.max(lower.end, upper.end) };
  // In the rows of the two ends, what stands between their columns.
  const slack = isBehind ? Math.min(lowest.height, topmost.height) / 2 : 0;
  return lines
    .map((line, index) => ({ line, index, place: placeOf(line) }))
    .filter(({ line: { direction }, index, place }) => {
      if (index === first.line || index === last.line) return true;
      const isAlongside = direction[0] * dx + direction[1] * dy > 0.99;
      const isBetween = place.middle > upper.middle - slack && place.middle < lower.middle + slack;
      return isAlongside && isBetween && overlaps(place, column);
    })
    .sort((a, b) => a.place.middle - b.place.middle)
    .map(({ line, index }) => ({
      line: index,
      start: index === last.line ? last.offset : 0,
      end: index === first.line ? first.offset : line.text.length,
    }))
    .filter(({ start, end }) => end > start);
}

/** Addresses, and clauses behind their numbers, stand side by side too. */
function hasFigures({ rows, columns, hasColumns }: CopiedTable): boolean {
  return hasColumns === true && Array.from({ length: columns }, (_, at) => at).some(at => at > 0 && isOfFigures(rows, at));
}

function isOfFigures(rows: Cell[][], column: number): boolean {
  const entries = rows.flatMap(cells => cells.filter(cell => cell.column === column));
  const figures = entries.filter(isFigure);
  return figures.length > 1 && 2 * figures.length >= entries.length;
}

function isFigure(cell: Cell): boolean {
  const text = textOf(cell);
  return FIGURE.test(text) || WITH_UNIT.test(text);
}

const isLevel = (a: RowPlace, b: RowPlace) => Math.abs(a.baseline - b.baseline) < SAME_ROW * Math.max(a.size, b.size);

const textOf = ({ words }: Cell) => words.map(({ text }) => text).join(' ');

const inOrder = (one: Place, other: Place) => one.row - other.row || one.cell.column - other.cell.column;

function placeIn(rows: Cell[][], { line, offset }: Caret): Place | undefined {
  for (const [row, cells] of rows.entries()) {
    const own = cells.filter(({ words }) => words.some(word => word.line === line));
    const cell = own.find(({ words }) => words.some(word => word.line === line && word.to >= offset)) ?? own.at(-1);
    if (!cell) continue;
    const [start, end] = [cell.words[0]!, cell.words.at(-1)!];
    return {
      row,
      cell,
      isAtStart: start.line === line && offset <= start.from,
      isAtEnd: end.line === line && offset >= end.to,
    };
  }
  return undefined;
}

function rangesOf(cells: Cell[]): LineRange[] {
  const ranges = new Map<number, LineRange>();
  for (const { line, from, to } of cells.flatMap(({ words }) => words)) {
    const { start, end } = ranges.get(line) ?? { start: from, end: to };
    ranges.set(line, { line, start: Math.min(start, from), end: Math.max(end, to) });
  }
  return [...ranges.values()];
}
