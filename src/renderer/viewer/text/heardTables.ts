// The tables that a screen reader is told of, so that it names the column of each cell. A page says nowhere what is one: only those
// are told that nobody would take for anything else, and the others are read line by line.
import type { Cell, CellTable, RowPlace } from '../../../shared/text/tableCells';
import { withWholeEntries } from '../../../shared/text/wholeEntries';

export interface HeardCell {
  /** None where the row has nothing in that column. */
  lines: number[];
  span: number;
}

export interface HeardTable {
  /** Its lines follow one another as they are seen: their places there. */
  first: number;
  last: number;
  rows: HeardCell[][];
  hasHead: boolean;
}

const LEAST_ROWS = 3;

const hasCells = (row: Cell[]) => row.length > 1;
const linesOf = ({ words }: Cell) => [...new Set(words.map(({ line }) => line))];

type Lines = readonly (RowPlace | undefined)[];

/** `order` holds the lines' numbers as they are seen. */
export function heardTables(tables: CellTable[], lines: Lines, order: number[]): HeardTable[] {
  const places: number[] = [];
  order.forEach((line, place) => (places[line] = place));
  // An entry of several lines is heard as one, where these follow one another on the page.
  return tables.flatMap(
    table => heardTable(withWholeEntries(table, lines), lines, places) ?? heardTable(table, lines, places) ?? [],
  );
}

function heardTable({ rows: all, columns, hasColumns }: CellTable, lines: Lines, places: number[]): HeardTable | undefined {
  // What stands above and below them is a caption, or text.
  const rows = all.slice(all.findIndex(hasCells), all.findLastIndex(hasCells) + 1);
  const own = rows.flat().flatMap(cell => linesOf(cell).map(line => places[line]!));
  const [first, last] = [own[0] ?? 0, own.at(-1) ?? 0];
  const isInOrder = own.length === last - first + 1 && own.every((place, at) => place === first + at);
  if (!hasColumns || !isInOrder || rows.filter(hasCells).length < LEAST_ROWS || areNumbered(rows, columns, lines))
    return undefined;
  return { first, last, rows: rows.map(row => withEmptyCells(row, columns)), hasHead: hasHead(rows, columns) };
}

const textOf = (cell: Cell | undefined) => cell?.words.map(({ text }) => text).join(' ') ?? '';
/** Years stand at the head of many columns. */
const hasDigit = (cell: Cell | undefined) => /\p{N}/u.test(textOf(cell).replace(/\b(19|20)\d\d\b/g, ''));

/** Such as the lines of a program, and clauses. */
function areNumbered(rows: Cell[][], columns: number, lines: Lines): boolean {
  return columns === 2 && rows.filter(hasCells).every(([number]) => /^\P{L}*$/u.test(lines[number!.words[0]!.line]!.text));
}

/** A head is all words; in two columns it could as well be a first "Name, Miller", unless there are figures below. */
function hasHead([head, ...rows]: Cell[][], columns: number): boolean {
  const isFull = head!.length >= columns - 1 && head!.every(({ span }) => span === 1);
  const isOfWords = !head!.some(hasDigit) && !textOf(head![0]).endsWith(':');
  return isFull && isOfWords && (columns > 2 || rows.every(row => hasDigit(row.at(-1))));
}

function withEmptyCells(row: Cell[], columns: number): HeardCell[] {
  const cells: HeardCell[] = [];
  let column = 0;
  for (const cell of row) {
    for (; column < cell.column; column++) cells.push({ lines: [], span: 1 });
    cells.push({ lines: linesOf(cell), span: cell.span });
    column += cell.span;
  }
  for (; column < columns; column++) cells.push({ lines: [], span: 1 });
  return cells;
}
