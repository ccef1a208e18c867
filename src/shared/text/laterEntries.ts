// Entries that are drawn after the other cells of their rows: spreadsheets write those of several lines last, browsers set some words
// of a line by themselves.
import { firstIndexWhere } from '../firstIndexWhere';
import { asOneLine, type Lines } from './levelEntries';
import { areOneRow, isBelow, overlap, runAlike, spanAround, type Span } from './tableCells';

/** By their lines' numbers: an entry, and the cells beside it. */
interface Entry {
  row: number[];
  own: number[];
}

/** Cells side by side that follow one another. */
interface Row {
  lines: number[];
  baseline: number;
}

/** Lines that surely are of one entry, and the rows that they stand beside. */
interface Part {
  lines: number[];
  rows: Row[];
}

// In the letters' size.
const BACK = 0.5;
const LEVEL = 0.25;
const FARTHEST_LINE = 1.8;
const FARTHEST_ROW = 8;

/** Some of a page's lines, where each such entry is one line beside the cells of its row. */
export function withLaterEntries(some: Lines, lines: Lines): Lines {
  const entries = laterEntries(lines).filter(({ row, own }) => [...row, ...own].every(at => some[at]));
  if (!entries.length) return some;
  const taken = new Set(entries.flatMap(({ own }) => own));
  return some.flatMap((line, at) => [
    ...(taken.has(at) ? [] : [line && asOneLine([at], lines, line.baseline)]),
    ...entries.filter(({ row }) => row.at(-1) === at).map(({ own }) => asOneLine(own, lines, lines[at]!.baseline)),
  ]);
}

function laterEntries(lines: Lines): Entry[] {
  const rows = new DrawnRows(lines);
  const entries: Entry[] = [];
  let end = 0;
  for (const first of rows.waysBack()) {
    if (first < end) continue;
    const found = entriesFrom(first, rows, lines);
    entries.push(...found);
    end = Math.max(end, ...found.map(({ own }) => own.at(-1)! + 1));
  }
  return entries;
}

class DrawnRows {
  private readonly rows: Row[] = [];
  private readonly fromTop: Row[];

  constructor(private readonly lines: Lines) {
    lines.forEach((line, at) => {
      if (!line?.words.length) return;
      const row = this.rows.at(-1);
      if (row?.lines.every(cell => areOneRow(lines[cell], line))) row.lines.push(at);
      else this.rows.push({ lines: [at], baseline: line.baseline });
    });
    this.fromTop = this.rows.toSorted((a, b) => a.baseline - b.baseline);
  }

  /** The lines with which the drawing goes on higher up. */
  waysBack(): number[] {
    return this.rows.flatMap(({ lines: [first], baseline }, at) => {
      const isBack = at > 0 && this.rows[at - 1]!.baseline - baseline > BACK * this.lines[first!]!.size;
      return isBack ? [first!] : [];
    });
  }

  /** Those at these heights that were drawn before a line. */
  before(line: number, { start, end }: Span): Row[] {
    const found: Row[] = [];
    for (
      let at = firstIndexWhere(this.fromTop, row => row.baseline >= start);
      at < this.fromTop.length && this.fromTop[at]!.baseline < end;
      at++
    ) {
      const row = this.fromTop[at]!;
      if (row.lines.at(-1)! < line && runAlike(this.lines[row.lines[0]!]!, this.lines[line]!)) found.push(row);
    }
    return found;
  }
}

/** As far as each stands in a row, and if together they are cells. */
function entriesFrom(first: number, rows: DrawnRows, lines: Lines): Entry[] {
  const entries: Entry[] = [];
  let high = 0;
  for (let at = first; at < lines.length;) {
    const run = runFrom(at, lines);
    at = run.at(-1)! + 1;
    if (!lines[run[0]!]?.words.length) continue;
    const parts = partsOf(run, first, rows, lines);
    const own = entriesOf(parts);
    if (!own.length || own.some(entry => collides(entry, lines))) {
      if (goesOnBelow(entries.at(-1), run[0]!, first, rows, lines)) return [];
      break;
    }
    entries.push(...own);
    high += parts.filter(part => part.rows.length > 1).length;
  }
  const between = new Set(entries.filter(entry => isBetween(entry, lines)));
  if (between.size === entries.length) return entries;
  const areMost = (isMeant: (entry: Entry) => boolean) => 2 * entries.filter(isMeant).length > entries.length;
  const areCells =
    3 * high <= entries.length &&
    areMost(({ row }) => row.length > 1) &&
    areMost(entry => entry.own.length > 1 || between.has(entry)) &&
    areMost(entry => between.has(entry) || keepsColumn(entry, first, rows, lines));
  return areCells ? entries : [];
}

/** A column of text beside a table does. */
function goesOnBelow(entry: Entry | undefined, next: number, first: number, rows: DrawnRows, lines: Lines): boolean {
  const [last, line] = [lines[entry?.own.at(-1) ?? -1], lines[next]!];
  if (!last || !isBelow(last, line) || !overlap(last, line)) return false;
  const room = { start: last.baseline + BACK * last.size, end: line.baseline - BACK * line.size };
  return !rows.before(first, room).length;
}

/** Lines below each other that follow one another. */
function runFrom(first: number, lines: Lines): number[] {
  const run = [first];
  for (let at = first + 1; at < lines.length; at++) {
    const [above, line] = [lines[at - 1], lines[at]];
    const step = above && line ? (line.baseline - above.baseline) / line.size : 0;
    if (!above || !line || step < LEVEL || step > FARTHEST_LINE || !runAlike(above, line) || !overlap(above, line)) break;
    run.push(at);
  }
  return run;
}

/** A line that ends in a blank goes on in the next. */
function partsOf(run: number[], first: number, rows: DrawnRows, lines: Lines): Part[] {
  const parts: number[][] = [];
  for (const [index, at] of run.entries()) {
    if (index && /\s$/.test(lines[run[index - 1]!]!.text)) parts.at(-1)!.push(at);
    else parts.push([at]);
  }
  return parts.map(own => {
    const [top, foot] = [lines[own[0]!]!, lines[own.at(-1)!]!];
    const heights = { start: top.baseline - LEVEL * top.size, end: foot.baseline + LEVEL * foot.size };
    return { lines: own, rows: rows.before(first, heights) };
  });
}

/** Rows stand level with the last lines of their entries, or else with the first ones. */
function entriesOf(parts: Part[]): Entry[] {
  const areLevelAtEnd = parts.at(-1)!.rows.length > 0;
  const entries: Entry[] = [];
  let above: number[] = [];
  for (const { lines, rows } of parts) {
    if (rows[0]) {
      entries.push({ row: rows[0].lines, own: [...above, ...lines] });
      above = [];
    } else if (entries.length && !areLevelAtEnd) entries.at(-1)!.own.push(...lines);
    else above.push(...lines);
  }
  return entries;
}

const extentOf = ({ own }: Entry, lines: Lines) => spanAround(own.map(at => lines[at]!));

function collides(entry: Entry, lines: Lines): boolean {
  const extent = extentOf(entry, lines);
  return entry.row.some(cell => overlap(lines[cell]!, extent));
}

/** Two cells of its row. */
function isBetween(entry: Entry, lines: Lines): boolean {
  const { start, end } = extentOf(entry, lines);
  return entry.row.some(cell => lines[cell]!.end <= start) && entry.row.some(cell => lines[cell]!.start >= end);
}

/** A row above or below has a cell there, and another one above or below those of its row. */
function keepsColumn(entry: Entry, first: number, rows: DrawnRows, lines: Lines): boolean {
  const extent = extentOf(entry, lines);
  const { baseline, size } = lines[entry.row[0]!]!;
  const near = { start: baseline - FARTHEST_ROW * size, end: baseline + FARTHEST_ROW * size };
  const cells = entry.row.map(at => lines[at]!);
  return rows.before(first, near).some(row => {
    const others = row.lines.map(at => lines[at]!);
    return (
      others.some(other => overlap(other, extent)) &&
      others.some(other => cells.some(cell => cell !== other && overlap(cell, other)))
    );
  });
}
