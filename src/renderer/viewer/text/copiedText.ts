// Lines as they are copied. The cells of a table's row are lines of their own on the page, and one line in a table elsewhere.
import type { TextLine } from '../../../shared/operations/core';

/** Where a line stands across its direction, and from where to where along it. */
export interface RowPlace {
  direction: TextLine['direction'];
  baseline: number;
  start: number;
  end: number;
  size: number;
}

export interface CopiedLine {
  text: string;
  place?: RowPlace;
}

/** A share of the letters' size. */
const SAME_ROW = 0.2;
/** Of the letters' size: a table's next row, however high its cells are, and not the next table. */
const FARTHEST_ROW = 4;

export function rowPlace({ chars, direction }: TextLine): RowPlace | undefined {
  const first = chars[0];
  if (!first) return undefined;
  const [dx, dy] = direction;
  const alongs = [first, chars.at(-1)!].flatMap(({ quad }) => [quad[4] * dx + quad[5] * dy, quad[6] * dx + quad[7] * dy]);
  const baseline = first.origin[1] * dx - first.origin[0] * dy;
  return { direction, baseline, start: Math.min(...alongs), end: Math.max(...alongs), size: first.size };
}

/** With a tab between the cells of a row, and one for each cell before them that is empty: so a spreadsheet gets each under its head. */
export function copiedText(lines: readonly CopiedLine[]): string {
  const rows: CopiedLine[][] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    if (row && areOneRow(row.at(-1)!.place, line.place)) row.push(line);
    else rows.push([line]);
  }
  return tablesOf(rows).flatMap(textsOfRows).join('\n');
}

function areOneRow(a: RowPlace | undefined, b: RowPlace | undefined): boolean {
  if (!a || !b || !runAlike(a, b)) return false;
  const near = SAME_ROW * Math.max(a.size, b.size);
  return Math.abs(a.baseline - b.baseline) < near && (b.start > a.end - near || b.end < a.start + near);
}

const runAlike = (a: RowPlace, b: RowPlace) => a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1] > 0.999;

type Span = Pick<RowPlace, 'start' | 'end'>;

const spansOf = (row: CopiedLine[]): Span[] => row.flatMap(({ place }) => place ?? []);

/** Rows whose cells stand in the same columns. There are as many as the fullest row has cells. */
interface Table {
  /** In reading order. */
  columns: Span[];
  rows: CopiedLine[][];
}

function tablesOf(rows: CopiedLine[][]): Table[] {
  const tables: Table[] = [];
  for (const row of rows) {
    const table = tables.at(-1);
    const columns = table && isBelow(table.rows.at(-1)!, row) ? columnsWith(table, row) : undefined;
    if (columns) {
      table!.columns = columns;
      table!.rows.push(row);
    } else tables.push({ columns: spansOf(row), rows: [row] });
  }
  return tables;
}

function isBelow([above]: CopiedLine[], [below]: CopiedLine[]): boolean {
  const [a, b] = [above!.place, below!.place];
  return (
    a !== undefined &&
    b !== undefined &&
    runAlike(a, b) &&
    b.baseline > a.baseline &&
    b.baseline - a.baseline < FARTHEST_ROW * a.size
  );
}

/** Nothing if the row doesn't belong to the table. */
function columnsWith({ columns }: Table, row: CopiedLine[]): Span[] | undefined {
  const cells = spansOf(row);
  // A line under several columns is the text below.
  if (cells.length === 1) return columnsUnder(columns, cells[0]!).length < 2 ? columns : undefined;
  return cells.length > columns.length ? widened(cells, columns) : widened(columns, cells);
}

function widened(columns: readonly Span[], cells: readonly Span[]): Span[] | undefined {
  if (!columnPlaces(columns, cells)) return undefined;
  return columns.map((column, at) => {
    const own = cells.filter(cell => columnsUnder(columns, cell).join() === String(at));
    return {
      start: Math.min(column.start, ...own.map(cell => cell.start)),
      end: Math.max(column.end, ...own.map(cell => cell.end)),
    };
  });
}

const columnsUnder = (columns: readonly Span[], cell: Span) =>
  columns.flatMap((column, at) => (cell.start < column.end && cell.end > column.start ? at : []));

/** A cell above several columns stands in the first. Nothing where one lies beside all columns, or two in the same. */
function columnPlaces(columns: readonly Span[], cells: readonly Span[]): number[] | undefined {
  const places = cells.map(cell => columnsUnder(columns, cell)[0] ?? -1);
  return places.every((place, at) => place > (places[at - 1] ?? -1)) ? places : undefined;
}

/** A line of its own stays as it is: mostly it goes on with what a cell above it says. */
function textsOfRows({ columns, rows }: Table): string[] {
  const isSure = columns.length > 2 && rows.filter(row => row.length === columns.length).length > 1;
  return rows.map(row => {
    const places = isSure && row.length > 1 ? columnPlaces(columns, spansOf(row)) : undefined;
    const tabsBefore = (at: number) => (places ? places[at]! - (places[at - 1] ?? 0) : Math.min(at, 1));
    return row.map(({ text }, at) => '\t'.repeat(tabsBefore(at)) + text).join('');
  });
}
