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
  const placed = lines.length > MOST_LINES ? lines : withLaterEntries(lines, lines);
  const tables = lines.length > MOST_LINES ? [] : tablesOfCells(placed, lines);
  const order = seenOrder(lines, placed, tables);
  return { order, tables: heardTables(tables, lines, order) };
}

/** What is in no table stays as it is drawn. */
function seenOrder(lines: Lines, placed: Lines, tables: CellTable[]): number[] {
  const places = placesOf(lines, placed);
  const order = lines.map((_, line) => ({ line, place: places[line]!, within: 0 }));
  for (const table of tables) {
    if (!table.hasColumns) continue;
    // Either the lines beside each other follow one another, or those of an entry: as most of them are drawn.
    const [byLines, byEntries] = [linesOf(table), linesOf(withWholeEntries(table, lines))];
    const leapsIn = (own: number[]) => own.filter((line, at) => at && places[line] !== places[own[at - 1]!]! + 1).length;
    const own = leapsIn(byEntries) < leapsIn(byLines) ? byEntries : byLines;
    if (leapsIn(own) === 0) continue;
    const place = own.map(line => places[line]!).sort((a, b) => a - b)[own.length >> 1]!;
    own.forEach((line, within) => (order[line] = { line, place, within: within + 1 }));
  }
  return order.sort((a, b) => a.place - b.place || a.within - b.within).map(({ line }) => line);
}

/** The lines' places among those that hold words. */
function placesOf(lines: Lines, placed: Lines): number[] {
  const places: number[] = [];
  const own = [...new Set(placed.flatMap((line, at) => line?.words.map(word => word.line ?? at) ?? []))];
  own.forEach((line, place) => (places[line] = place));
  // Blank lines stay behind those that they follow.
  lines.forEach((_, line) => (places[line] ??= (places[line - 1] ?? -1) + 1 / lines.length));
  return places;
}

const linesOf = ({ rows }: CellTable) => [...new Set(rows.flat().flatMap(({ words }) => words.map(({ line }) => line)))];
