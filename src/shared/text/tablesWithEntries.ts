// The tables among a page's lines as they are copied: an entry of several lines is one, wherever its row stands beside it.
import { tornRows, withColumnsTogether } from './columnsApart';
import { drawnTwice, withLaterEntries } from './laterEntries';
import { isOfSeveral, withLevelEntries, type Lines } from './levelEntries';
import { tablesOfCells, type Cell, type CellTable } from './tableCells';

/** Maps have thousands of labels, and no entries. */
export const LINES_OF_MAP = 3000;

/** Finds those among some of a page's lines, with entries of several lines in their rows if each of them comes into a cell. */
export function tablesWithEntries(lines: Lines): (own: Lines) => CellTable[] {
  if (lines.length > LINES_OF_MAP) return own => tablesOfCells(own, lines);
  const later = drawnTwice(lines);
  const asDrawn = (own: Lines) => {
    const plain = tablesOfCells(own, lines);
    const placed = later ? withLaterEntries(own, lines, later) : own;
    for (const entries of new Set([withLevelEntries(placed), placed, withLevelEntries(own)])) {
      const tables = entries === own ? plain : tablesOfCells(entries, lines);
      if (holdEntries(tables, entries)) return tables;
    }
    return plain;
  };
  return own => {
    const drawn = asDrawn(own);
    const torn = tornRows(own, drawn);
    const together = withColumnsTogether(own, drawn, torn);
    const tables = together && tablesOfCells(together, lines);
    return tables && tornRows(own, tables).length < torn.length ? tables : drawn;
  };
}

/** Not where one is torn, or stands in no table. */
function holdEntries(tables: CellTable[], lines: Lines): boolean {
  const cellOf = new Map<number, Cell>();
  for (const { rows, hasColumns } of tables)
    for (const cell of hasColumns ? rows.flat() : []) for (const { line } of cell.words) cellOf.set(line, cell);
  return lines.every(line => {
    if (!line || !isOfSeveral(line)) return true;
    const cells = new Set(line.words.map(word => cellOf.get(word.line!)));
    return cells.size === 1 && !cells.has(undefined);
  });
}
