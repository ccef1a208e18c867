// Lines as they are copied. The cells of a table's row are lines of their own on the page, and one line in a table elsewhere.
import type { TextLine } from '../../../shared/operations/core';

/** Where a line stands across its direction, and from where to where along it. */
export interface RowPlace {
  direction: TextLine['direction'];
  baseline: number;
  start: number;
  end: number;
  size: number;
  words: Word[];
}

interface Word extends Span {
  text: string;
}

export interface CopiedLine {
  text: string;
  place?: RowPlace;
}

/** A share of the letters' size. */
const SAME_ROW = 0.2;
const FIGURE = /^[^\p{L}]*\p{N}[^\p{L}]*$/u;
/** Of the letters' size. Typewriter letters leave 0.6 for a blank. */
const WIDEST_BLANK = 0.65;
/** Of the letters' size: a table's next row, however high its cells are, and not the next table. */
const FARTHEST_ROW = 4;

export function rowPlace({ chars, direction }: TextLine): RowPlace | undefined {
  const first = chars[0];
  if (!first) return undefined;
  const [dx, dy] = direction;
  const alongs = [first, chars.at(-1)!].flatMap(({ quad }) => [quad[4] * dx + quad[5] * dy, quad[6] * dx + quad[7] * dy]);
  const baseline = first.origin[1] * dx - first.origin[0] * dy;
  const words = wordsOf(chars, ([x, y]) => x * dx + y * dy);
  return { direction, baseline, start: Math.min(...alongs), end: Math.max(...alongs), size: first.size, words };
}

function wordsOf(chars: TextLine['chars'], along: (point: [number, number]) => number): Word[] {
  const words: Word[] = [];
  let isWithin = false;
  for (const { c, quad } of chars) {
    if (!c.trim()) {
      isWithin = false;
      continue;
    }
    const ends = [along([quad[4], quad[5]]), along([quad[6], quad[7]])];
    const [start, end] = [Math.min(...ends), Math.max(...ends)];
    const word = words.at(-1);
    if (isWithin && word)
      words[words.length - 1] = { text: word.text + c, start: Math.min(word.start, start), end: Math.max(word.end, end) };
    else words.push({ text: c, start, end });
    isWithin = true;
  }
  return words;
}

/** With a tab between the cells of a row, and one for each cell before them that is empty: so a spreadsheet gets each under its head. */
export function copiedText(lines: readonly CopiedLine[]): string {
  const rows: CopiedLine[][] = [];
  for (const line of lines) {
    const cells = figuresApart(line);
    const row = rowBeside(rows, cells[0]!);
    if (row) row.push(...cells);
    else rows.push(cells);
  }
  return tablesOf(rows).flatMap(textsOfRows).join('\n');
}

/** The last one, or the one above in which a cell has several lines, that are listed before the cell beside it. */
function rowBeside(rows: CopiedLine[][], line: CopiedLine): CopiedLine[] | undefined {
  const last = rows.at(-1);
  if (!last || areOneRow(last.at(-1)!.place, line.place)) return last;
  const at = rows.findLastIndex(row => row.length > 1 || areOneRow(row.at(-1)!.place, line.place));
  const row = rows[at];
  if (!row || !areOneRow(row.at(-1)!.place, line.place)) return undefined;
  const cells = spansOf(row);
  const goesOn = rows.slice(at + 1).every(([below]) => isBelow(row, [below!]) && columnsUnder(cells, below!.place!).length > 0);
  // The columns of a text stand side by side too.
  return goesOn && (row.length > 1 || FIGURE.test(line.text)) ? row : undefined;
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
  for (const line of rows) {
    const table = tables.at(-1);
    const row = table ? cellsOf(line, table.columns) : line;
    const columns = table && isBelow(table.rows.at(-1)!, row) ? columnsWith(table, row) : undefined;
    if (columns) {
      table!.columns = columns;
      table!.rows.push(row);
    } else tables.push({ columns: spansOf(row), rows: [row] });
  }
  return tables;
}

/** Figures with more than a blank between them are cells of their own, and those with less may be one, such as "12 500". */
function figuresApart(line: CopiedLine): CopiedLine[] {
  const { place } = line;
  if (!place || !isWhole(line, place)) return [line];
  const cells: Word[][] = [];
  for (const word of place.words) {
    const last = cells.at(-1)?.at(-1);
    const isApart =
      last && word.start - last.end > WIDEST_BLANK * place.size && [last, word].every(({ text }) => FIGURE.test(text));
    if (last && !isApart) cells.at(-1)!.push(word);
    else cells.push([word]);
  }
  return cells.length > 1 ? cells.map(words => cellOf(words, place)) : [line];
}

/** Of a line that is selected in part nobody knows the places. */
const isWhole = ({ text }: CopiedLine, { words }: RowPlace) => text.trim() === words.map(word => word.text).join(' ');

function cellOf(words: Word[], place: RowPlace): CopiedLine {
  const own = { start: words[0]!.start, end: words.at(-1)!.end, words };
  return { text: words.map(word => word.text).join(' '), place: { ...place, ...own } };
}

/** Where columns stand close, several cells of a row are read as one line. It falls apart where other rows have their columns. */
function cellsOf(row: CopiedLine[], columns: Span[], isOfFigures = false): CopiedLine[] {
  return row.flatMap(line => {
    const { place } = line;
    if (!place || columnsUnder(columns, place).length < 2 || !isWhole(line, place)) return line;
    const cells: Word[][] = [];
    let last = -1;
    for (const word of place.words) {
      const column = columns.findIndex(span => standsIn(span, word, SAME_ROW * place.size));
      if (column > last || !cells.length) cells.push([word]);
      else cells.at(-1)!.push(word);
      last = Math.max(last, column);
    }
    const others = cells.slice(1);
    const figures = others.filter(words => words.every(word => !/\p{L}/u.test(word.text)));
    // Words may stand under each other in any text.
    if (others.some(words => words.length > 1) || (!isOfFigures && 2 * figures.length <= others.length)) return line;
    return cells.map(words => cellOf(words, place));
  });
}

/** Under its left or right edge or its middle, as cells are aligned. */
function standsIn(column: Span, cell: Span, near: number): boolean {
  const distances = [column.start - cell.start, column.end - cell.end, (column.start + column.end - cell.start - cell.end) / 2];
  return distances.some(distance => Math.abs(distance) < near);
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

function textsOfRows({ columns, rows: lines }: Table): string[] {
  const cells = lines.filter(line => line.length > 1).flat();
  const isOfFigures = 2 * cells.filter(({ text }) => FIGURE.test(text)).length > cells.length;
  const rows = lines.map(line => cellsOf(line, columns, isOfFigures));
  const isSure = columns.length > 2;
  return rows.map(row => {
    const places = isSure ? columnPlaces(columns, spansOf(row)) : undefined;
    const tabsBefore = (at: number) => (places ? places[at]! - (places[at - 1] ?? 0) : Math.min(at, 1));
    return row.map(({ text }, at) => '\t'.repeat(tabsBefore(at)) + text).join('');
  });
}
