// The order in which a page's lines are seen. Programs draw a table from its foot up, its labels after their values, or entries of
// several lines last; but who drags over it wants all that lies between, and who hears it wants one row after the other.
import { withLaterEntries } from '../../../shared/text/laterEntries';
import { tablesOfCells, type CellTable, type RowPlace } from '../../../shared/text/tableCells';
import { withWholeEntries } from '../../../shared/text/wholeEntries';
import { heardTables, type HeardTable } from './heardTables';

/** Maps have thousands of labels, and would take a second. */
const MOST_LINES = 3000;

type Lines = readonly (RowPlace | undefined)[];

interface SeenLines {
  /** Their numbers. */
  order: number[];
  tables: HeardTable[];
}

export function seenLines(lines: Lines): SeenLines {
  const tables = lines.length > MOST_LINES ? [] : tablesOfCells(withLaterEntries(lines, lines), lines);
  const order = seenOrder(lines, tables);
  return { order, tables: heardTables(tables, lines, order) };
}

/** What is in no table stays as it is drawn. */
function seenOrder(lines: Lines, tables: CellTable[]): number[] {
  const order = lines.map((_, line) => ({ line, place: line, within: 0 }));
  for (const table of tables) {
    if (!table.hasColumns) continue;
    // Either the lines beside each other follow one another, or those of an entry: as most of them are drawn.
    const [byLines, byEntries] = [linesOf(table), linesOf(withWholeEntries(table, lines))];
    const own = leapsIn(byEntries) < leapsIn(byLines) ? byEntries : byLines;
    if (own.every((line, at) => !at || follows(line, own[at - 1]!, lines))) continue;
    const place = own.toSorted((a, b) => a - b)[own.length >> 1]!;
    own.forEach((line, within) => (order[line] = { line, place, within: within + 1 }));
  }
  return order.sort((a, b) => a.place - b.place || a.within - b.within).map(({ line }) => line);
}

const follows = (line: number, before: number, lines: Lines) =>
  line > before && !lines.slice(before + 1, line).some(between => between?.words.length);
const linesOf = ({ rows }: CellTable) => [...new Set(rows.flat().flatMap(({ words }) => words.map(({ line }) => line)))];
const leapsIn = (own: number[]) => own.filter((line, at) => at && line !== own[at - 1]! + 1).length;
