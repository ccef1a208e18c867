// Tables that stand above each other on a page often share columns, though a heading or a line of text parts them: the prices of a
// menu, the hours of a timetable. In a spreadsheet, what lines up on the page then stands in one column too.
import { FIGURE, overlap, spanAround, type Cell, type Span } from '../../../shared/text/tableCells';
import type { CopiedTable } from './copiedTable';

interface Column extends Span {
  figures: Span[];
}

/** In points: so far apart the edges of two figures may be that stand under each other. */
const SAME_EDGE = 1;
/** Of the figures' columns in the table that has fewer. */
const MOST = 0.5;
/** Where both would get columns that stay empty. */
const NEARLY_ALL = 0.8;

const isFigure = ({ words }: Cell) => FIGURE.test(words.map(({ text }) => text).join(' '));
const middleOf = ({ start, end }: Span) => (start + end) / 2;
const isAligned = (a: Span, b: Span) =>
  overlap(a, b) && [a.start - b.start, a.end - b.end, middleOf(a) - middleOf(b)].some(apart => Math.abs(apart) < SAME_EDGE);
const areOne = (a: Column, b: Column) => a.figures.some(figure => b.figures.some(other => isAligned(figure, other)));

/** For each table, where in a spreadsheet its columns stand. */
export function commonColumns(tables: readonly CopiedTable[]): number[][] {
  const sheets: { columns: Column[] }[] = [];
  const placed = tables.map(table => {
    const own = columnsOf(table);
    if (!table.rows.some(row => row.length > 1)) return { sheet: { columns: own }, own };
    for (const sheet of sheets.toReversed()) {
      const joined = joinedWith(sheet.columns, own);
      if (!joined) continue;
      sheet.columns = joined.columns;
      return { sheet, own: joined.own };
    }
    const sheet = { columns: own };
    sheets.push(sheet);
    return { sheet, own };
  });
  return placed.map(({ sheet, own }) => own.map(column => sheet.columns.indexOf(column)));
}

function columnsOf({ rows, columns }: CopiedTable): Column[] {
  const cells = rows.flat();
  return Array.from({ length: columns }, (_, column) => {
    const own = cells.filter(cell => cell.column === column);
    const narrow = own.filter(({ span }) => span === 1);
    return { ...spanAround(narrow.length ? narrow : own), figures: narrow.filter(isFigure) };
  });
}

/** The sheet with a table's columns, and which of it these are. Nothing where they are others. */
function joinedWith(sheet: Column[], table: Column[]): { columns: Column[]; own: Column[] } | undefined {
  const [ofSheet, ofTable] = [sheet, table].map(columns => columns.filter(({ figures }) => figures.length));
  const shared = ofTable!.filter(column => ofSheet!.some(other => areOne(column, other))).length;
  const fewest = Math.min(ofSheet!.length, ofTable!.length);
  if (!shared || shared < MOST * fewest) return undefined;

  const isReversed = table[0]!.start > table.at(-1)!.start;
  const isBefore = (a: Span, b: Span) => (isReversed ? middleOf(a) > middleOf(b) : middleOf(a) < middleOf(b));
  const columns = [...sheet];
  let next = 0;
  const own = table.map((column, at) => {
    const later = table.slice(at + 1);
    const end = columns.findIndex((other, place) => place >= next && later.some(own => areOne(own, other)));
    const free = columns.slice(next, end < 0 ? undefined : end);
    const found = columns.slice(next).find(other => areOne(column, other)) ?? free.find(other => overlap(column, other));
    if (found) {
      next = columns.indexOf(found) + 1;
      return found;
    }
    next += free.filter(other => isBefore(other, column)).length;
    columns.splice(next++, 0, column);
    return column;
  });
  const isWider = columns.length > Math.max(sheet.length, table.length);
  if (isWider && shared < Math.max(2, NEARLY_ALL * fewest)) return undefined;
  for (const [at, column] of own.entries()) if (column !== table[at]) column.figures.push(...table[at]!.figures);
  return { columns, own };
}
