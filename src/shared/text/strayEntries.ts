// Entries that are drawn apart from the other cells of their rows: spreadsheets write those of several lines last.
import { asOneLine, isAmount, isOfSeveral, withLevelEntries, type Lines } from './levelEntries';
import { areOneRow, isBelow, overlap, spanAround, tablesOfCells, type Cell, type CellTable, type RowPlace } from './tableCells';

// In the letters' size.
const FARTHEST_LINE = 1.8;
const SAME_STEP = 0.03;

/** The tables among some of a page's lines, with entries of several lines in their rows if each of them comes into a cell. */
export function tablesWithEntries(own: Lines, lines: Lines): CellTable[] {
  const plain = tablesOfCells(own, lines);
  const placed = withStrayEntries(own, plain);
  for (const entries of new Set([withLevelEntries(placed), placed, withLevelEntries(own)])) {
    const tables = entries === own ? plain : tablesOfCells(entries, lines);
    if (holdEntries(tables, entries)) return tables;
  }
  return plain;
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

/** Puts them beside the other cells of their rows; an entry of several lines becomes one line. */
function withStrayEntries(lines: Lines, tables: readonly CellTable[]): Lines {
  const placeOf = new Map(lines.flatMap((line, at) => line?.words.map(word => [word.line ?? at, at] as const) ?? []));
  const rows = tables
    .flatMap(table =>
      table.rows.map(row => [...new Set(row.flatMap(({ words }) => words.map(({ line }) => placeOf.get(line)!)))]),
    )
    .filter(row => row.length > 1);
  if (!rows.some(row => row.some(cell => isAmount(lines[cell]!)))) return lines;
  const within = new Set(rows.flat());
  const moved = new Map<number, RowPlace[]>();
  const taken = new Set<number>();
  for (const run of runsOutside(lines, within)) {
    for (const { row, own } of entriesOf(run, rows, lines)) {
      const last = Math.max(...row);
      moved.set(last, [...(moved.get(last) ?? []), asOneLine(own, lines, lines[last]!.baseline)]);
      for (const at of own) taken.add(at);
    }
  }
  if (!moved.size) return lines;
  return lines.flatMap((line, at) => [
    ...(taken.has(at) ? [] : [line && asOneLine([at], lines, line.baseline)]),
    ...(moved.get(at) ?? []),
  ]);
}

/** Lines below each other that are drawn in one go. */
function runsOutside(lines: Lines, within: Set<number>): number[][] {
  const runs: number[][] = [];
  lines.forEach((line, at) => {
    if (!line?.words.length || within.has(at)) return;
    const run = runs.at(-1);
    const before = run?.at(-1) === at - 1 ? lines[at - 1] : undefined;
    if (before && line.baseline > before.baseline && overlap(before, line)) run!.push(at);
    else runs.push([at]);
  });
  return runs;
}

interface Entry {
  row: number[];
  own: number[];
}

/** Level with their rows at their ends or at their beginnings, whichever leaves the lines of each equally far apart. */
function entriesOf(run: number[], rows: number[][], lines: Lines): Entry[] {
  const rowOf = run.map(at => rows.find(row => row.every(cell => areOneRow(lines[cell], lines[at]!))));
  const ending: Entry[] = [];
  const beginning: Entry[] = [];
  let above: number[] = [];
  for (const [index, at] of run.entries()) {
    const row = rowOf[index];
    above.push(at);
    if (row) ending.push({ row, own: above });
    if (row) above = [];
    if (row) beginning.push({ row, own: [at] });
    else if (index && stepBetween(run[index - 1]!, at, lines) < FARTHEST_LINE) beginning.at(-1)?.own.push(at);
  }
  const isSound = (entries: Entry[]) =>
    entries.every(({ row }) => isGoods(row, lines) || rows.some(next => isGoods(next, lines) && isNextTo(next, row, lines))) &&
    (keepsColumn(entries[0]!, rows, lines) || entries.every(entry => isBetween(entry, lines)));
  const isUnbroken = beginning.flatMap(({ own }) => own).every((at, index) => at === run[index]);
  const found = [ending, isUnbroken ? beginning : []].filter(
    entries => entries.length && areEven(entries, lines) && isSound(entries),
  );
  const isSame = found.length > 1 && found[0]!.every(({ own }, at) => own.length === found[1]![at]!.own.length);
  return found.length === 1 || isSame ? found[0]! : [];
}

const stepBetween = (above: number, at: number, lines: Lines) => (lines[at]!.baseline - lines[above]!.baseline) / lines[at]!.size;

const isGoods = (row: number[], lines: Lines) => row.some(cell => isAmount(lines[cell]!));

function areEven(entries: Entry[], lines: Lines): boolean {
  return entries.every(({ own }) => {
    const steps = own.slice(1).map((at, index) => stepBetween(own[index]!, at, lines));
    return !steps.length || (Math.max(...steps) < FARTHEST_LINE && Math.max(...steps) - Math.min(...steps) < SAME_STEP);
  });
}

/** Two cells of its row. */
function isBetween({ row, own }: Entry, lines: Lines): boolean {
  const extent = spanAround(own.map(at => lines[at]!));
  return row.some(cell => lines[cell]!.end <= extent.start) && row.some(cell => lines[cell]!.start >= extent.end);
}

/** The row above or below has a cell there, and others above or below those of its row. */
function keepsColumn({ row, own }: Entry, rows: number[][], lines: Lines): boolean {
  const extent = spanAround(own.map(at => lines[at]!));
  const isNear = (next: number[]) => isNextTo(next, row, lines) || isNextTo(next, own, lines);
  return rows.some(
    next =>
      isNear(next) &&
      next.some(cell => overlap(lines[cell]!, extent)) &&
      next.some(other => row.some(cell => overlap(lines[cell]!, lines[other]!))),
  );
}

const isNextTo = ([next]: number[], [row]: number[], lines: Lines) =>
  isBelow(lines[next!], lines[row!]) || isBelow(lines[row!], lines[next!]);
