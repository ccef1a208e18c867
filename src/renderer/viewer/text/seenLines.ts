// The order in which a page's lines are seen. Programs draw a table from its foot up, its labels after their values, or entries of
// several lines last; but who drags over it wants all that lies between, and who hears it wants one row after the other.
import { isNextLine, withLaterEntries } from '../../../shared/text/laterEntries';
import { tablesOfCells, type CellTable, type RowPlace } from '../../../shared/text/tableCells';
import { readingOrder } from '../../../shared/text/readingOrder';
import { LINES_OF_MAP } from '../../../shared/text/tablesWithEntries';
import { withWholeEntries } from '../../../shared/text/wholeEntries';
import { heardTables, type HeardTable } from './heardTables';

type Lines = readonly (RowPlace | undefined)[];

interface SeenLines {
  /** Their numbers. */
  order: number[];
  tables: HeardTable[];
}

export function seenLines(lines: Lines): SeenLines {
  const read = readingOrder(lines);
  if (!read) return seenAsDrawn(lines);
  const { order, tables } = seenAsDrawn(read.map(at => lines[at]));
  const asOnPage = (own: number[]) => own.map(at => read[at]!);
  const cellsOf = ({ rows }: HeardTable) => rows.map(row => row.map(cell => ({ ...cell, lines: asOnPage(cell.lines) })));
  return { order: asOnPage(order), tables: tables.map(table => ({ ...table, rows: cellsOf(table) })) };
}

function seenAsDrawn(lines: Lines): SeenLines {
  const placed = lines.length > LINES_OF_MAP ? lines : withLaterEntries(lines, lines);
  const tables = lines.length > LINES_OF_MAP ? [] : tablesOfCells(placed, lines);
  const order = seenOrder(lines, placed, tables);
  return { order, tables: heardTables(tables, lines, order) };
}

/** What is in no table stays as it is drawn. */
function seenOrder(lines: Lines, placed: Lines, tables: CellTable[]): number[] {
  const places = placesOf(lines, placed);
  const order = lines.map((_, line) => ({ line, place: places[line]!, within: 0 }));
  for (const table of tables) {
    if (!table.hasColumns) continue;
    const drawn = linesOf(table).sort((a, b) => places[a]! - places[b]!);
    const orders = [drawn, linesOf(withWholeEntries(table, lines)), linesOf(table)];
    const faults = orders.map(order => faultsOf(order, drawn, table, lines));
    const own = orders[faults.indexOf(Math.min(...faults))]!;
    if (own === drawn) continue;
    // Where most of its letters are drawn: captions come to the text, and not the text to them.
    const letters = drawn.flatMap(line => Array.from(lines[line]!.text, () => places[line]!));
    const place = letters[letters.length >> 1]!;
    own.forEach((line, within) => (order[line] = { line, place, within: within + 1 }));
  }
  return order.sort((a, b) => a.place - b.place || a.within - b.within).map(({ line }) => line);
}

/** How often an order goes back to what lies above or before, and how many entries it tears that are drawn in one go. */
function faultsOf(order: number[], drawn: number[], { rows }: CellTable, lines: Lines): number {
  const columns = new Map(rows.flat().flatMap(({ words, column }) => words.map(({ line }) => [line, column] as const)));
  const goesOn = (above: number | undefined, line: number) => above !== undefined && isNextLine(lines[above]!, lines[line]!);
  const entries: { column: number; start: number; end: number; size: number }[] = [];
  order.forEach((line, at) => {
    const { baseline, size } = lines[line]!;
    if (goesOn(order[at - 1], line)) entries.at(-1)!.end = baseline;
    else entries.push({ column: columns.get(line)!, start: baseline, end: baseline, size });
  });
  const backs = entries.filter((entry, at) => {
    const before = entries[at - 1];
    // The entries of a row may stand at its top, its foot or between.
    if (!before || entry.start > before.end + entry.size) return false;
    return entry.end < before.start - entry.size || entry.column < before.column;
  });
  const above = new Map(order.map((line, at) => [line, order[at - 1]]));
  const torn = drawn.filter((line, at) => goesOn(drawn[at - 1], line) && above.get(line) !== drawn[at - 1]);
  return backs.length + torn.length;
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
