// Tables whose columns are drawn one after the other, as programs do that make statements, timetables and price lists: all names, and
// then, again from the top, all figures. Which of them belong together is told by their places on the page.
import { areOfOneText } from './countedLines';
import { asOneLine, type Lines } from './levelEntries';
import { AMOUNT, FIGURE, isBelow, overlap, runAlike, spanAround, type CellTable, type RowPlace, type Span } from './tableCells';

/** Neighbours on one height, from the left to the right. */
interface Row extends Span {
  own: number[];
  /** As read, a figure stands in another row than its neighbour. */
  isTorn: boolean;
}

const FEWEST_ROWS = 3;
/** Of a column's figures. */
const MANY = 0.7;
/** The names of a table are shorter than the lines of a text. */
const WORDS_OF_TEXT = 5;
// In the letters' size.
const LEVEL = 0.2;
/** What stands so much higher or lower may belong to the row too. */
const NEAR = 0.6;

/** As "8 581 kWh" or "0,33 c€/kWh". */
const WITH_UNIT = /^[^\p{L}]*\p{N}[^\p{L}]*\p{L}{0,3}\p{Sc}?(\/\p{L}{1,5})?\s*$/u;
/** Notes and formulas are full of them. */
const SIGNS = /^[^\p{L}\p{N}]+$|[=√]/u;
const MOST_SIGNS = 0.2;
const LABEL = /:\s*$/;
/** Between a name and its value, or two opponents. */
const COLON = /^\s*:\s*$/;
/** In the letters' size. */
const SAME_START = 0.1;

const isFigure = ({ text }: RowPlace) => FIGURE.test(text) || WITH_UNIT.test(text);
const isSign = ({ text }: RowPlace) => SIGNS.test(text);

/** The page's rows that `tables` tear apart. */
export const tornRows = (lines: Lines, tables: readonly CellTable[]): Row[] =>
  rowsAcross(lines, tables).filter(({ isTorn }) => isTorn);

/** The lines, with those of such tables row by row. Nothing where there is none. */
export function withColumnsTogether(lines: Lines, tables: readonly CellTable[], rows: Row[]): Lines | undefined {
  if (!rows.length) return undefined;
  const read = readRows(tables);
  const placed = lines.map((line, at) => (line ? [asOneLine([at], lines, line.baseline)] : [undefined]));
  const taken = new Set<number>();
  const placeAt = (first: number, own: number[]) => {
    for (const at of own) {
      taken.add(at);
      placed[at] = [];
    }
    placed[first] = own.map(at => asOneLine([at], lines, lines[at]!.baseline));
  };
  for (const block of blocksOf(rows, lines)) {
    if (block.length < FEWEST_ROWS) {
      for (const { own } of block) if (isPriced(own, lines) && !own.some(at => taken.has(at))) placeAt(own[0]!, own);
      continue;
    }
    const across = inRows(
      linesAround(block, lines, read).filter(at => !taken.has(at)),
      lines,
    );
    const own = across.flat();
    const signs = own.filter(at => isSign(lines[at]!) && !COLON.test(lines[at]!.text));
    if (own.length && signs.length <= MOST_SIGNS * own.length && !isText(across, lines)) placeAt(Math.min(...own), own);
  }
  return taken.size ? placed.flat() : undefined;
}

/** As in "Lemon cake | $40": designed menus are drawn in any order. */
function isPriced(own: number[], lines: Lines): boolean {
  const [name, price] = own.map(at => lines[at]!);
  return own.length === 2 && AMOUNT.test(price!.text) && /\p{L}{2}/u.test(name!.text) && name!.words.length < WORDS_OF_TEXT;
}

/** The lines with which each is read. */
function readRows(tables: readonly CellTable[]): Map<number, number[]> {
  const read = new Map<number, number[]>();
  for (const cells of tables.flatMap(({ rows }) => rows)) {
    const own = [...new Set(cells.flatMap(({ words }) => words.map(({ line }) => line)))];
    for (const line of own) read.set(line, own);
  }
  return read;
}

function rowsAcross(lines: Lines, tables: readonly CellTable[]): Row[] {
  const read = readRows(tables);
  const main = lines.find(line => line && isFigure(line));
  const levels = inRows(
    lines.flatMap((line, at) => (main && line?.words.length && runAlike(line, main) ? at : [])),
    lines,
  );
  const strays = strayFigures(lines, new Set(levels.flatMap(level => level.slice(1))));
  const names = namesBehind(lines, levels, read);
  const hasNoWords = (line: RowPlace) => isFigure(line) || isSign(line);
  const areAlone = (at: number) =>
    hasNoWords(lines[at]!) && !strays.has(at) && (read.get(at)?.every(own => hasNoWords(lines[own]!)) ?? true);
  const isFirst = (at: number) => read.get(at)?.every(own => lines[own]!.start >= lines[at]!.start) ?? true;
  const isValueOf = (label: number, at: number) =>
    LABEL.test(lines[label]!.text) && read.get(label)?.length === 1 && isFirst(at) && !LABEL.test(lines[at]!.text);
  /** Nor does something stand there a little higher or lower. */
  const isClear = (gap: Span, at: number, place: number) => {
    const { baseline, size } = lines[at]!;
    const isIn = (other: number) => overlap(lines[other]!, gap) && Math.abs(lines[other]!.baseline - baseline) < NEAR * size;
    return !levels.slice(Math.max(0, place - 2), place + 3).some(level => level.some(isIn));
  };
  /** As in "24/07 | Cafe | Oxford | 4.20". */
  const isEntry = (level: number[]) =>
    level.length > 2 && level.every((at, place) => hasNoWords(lines[at]!) === (place === 0 || place === level.length - 1));
  return levels.flatMap((level, place) => {
    const rows: Row[] = [];
    const isWhole = isEntry(level) && AMOUNT.test(lines[level.at(-1)!]!.text);
    for (const at of level) {
      const row = rows.at(-1);
      const last = row?.own.at(-1);
      const isRead = row?.own.some(own => read.get(own) === read.get(at));
      const isNamed = () => {
        const { start } = lines[at]!;
        if (areAlone(at) || isValueOf(last!, at) || (names.has(at) && isFirst(at)))
          return isClear({ start: row!.end, end: start }, at, place);
        return row!.own.every(areAlone) && isFirst(at) && isClear({ start: -Infinity, end: row!.start }, at, place);
      };
      if (isRead || (last !== undefined && (isWhole || isNamed()))) {
        row!.own.push(at);
        row!.end = Math.max(row!.end, lines[at]!.end);
        row!.isTorn ||= !isRead && !isSign(lines[at]!);
      } else rows.push({ start: lines[at]!.start, end: lines[at]!.end, own: [at], isTorn: false });
    }
    return rows;
  });
}

/** Such as those at the axis of a chart: of their column, only some happen to stand level with something. */
function strayFigures(lines: Lines, beside: ReadonlySet<number>): Set<number> {
  const columns: number[][] = [];
  for (const [at, line] of lines.entries()) {
    if (!line || !isFigure(line)) continue;
    const above = lines[at - 1];
    const goesOn = columns.at(-1)?.at(-1) === at - 1 && (isBelow(above, line) || isBelow(line, above)) && overlap(above!, line);
    if (goesOn) columns.at(-1)!.push(at);
    else columns.push([at]);
  }
  return new Set(columns.filter(own => own.filter(at => beside.has(at)).length < MANY * own.length).flat());
}

/** Names that end their rows, as those of the guests in a list of results: "Lutz | 378 | 1 | 0 | 362 | Zipperer". */
function namesBehind(lines: Lines, levels: readonly number[][], read: ReadonlyMap<number, number[]>): Set<number> {
  const isName = ({ text, words }: RowPlace) => /\p{L}/u.test(text) && !LABEL.test(text) && words.length < WORDS_OF_TEXT;
  const hasFigure = (at: number) => read.get(at)?.some(own => isFigure(lines[own]!)) ?? false;
  const behind = new Set(
    levels.flatMap(level =>
      level.filter((at, place) => {
        const before = level[place - 1];
        if (before === undefined || !isName(lines[at]!)) return false;
        // A menu's columns have one price each.
        const endsRow = place === level.length - 1 && level.filter(own => isFigure(lines[own]!)).length > 1;
        if (COLON.test(lines[before]!.text) || (endsRow && isFigure(lines[before]!))) return true;
        // No list is drawn before the one on its left.
        const next = level[place + 1] ?? Infinity;
        return next < before && isFigure(lines[next]!) && hasFigure(before);
      }),
    ),
  );
  const columns: number[][] = [];
  for (const at of levels.flat().filter(at => isName(lines[at]!))) {
    const { start, size } = lines[at]!;
    const column = columns.findLast(own => Math.abs(lines[own.at(-1)!]!.start - start) < SAME_START * size);
    if (column && isBelow(lines[column.at(-1)!], lines[at])) column.push(at);
    else columns.push([at]);
  }
  const areNames = (own: number[]) => own.length >= FEWEST_ROWS && 2 * own.filter(at => behind.has(at)).length > own.length;
  return new Set(columns.filter(areNames).flat());
}

/** From the top, and each from the left to the right. */
function inRows(own: number[], lines: Lines): number[][] {
  const rows: number[][] = [];
  for (const at of own.toSorted((a, b) => lines[a]!.baseline - lines[b]!.baseline)) {
    const first = rows.at(-1)?.[0];
    const isLevel =
      first !== undefined && lines[at]!.baseline - lines[first]!.baseline < LEVEL * Math.max(lines[at]!.size, lines[first]!.size);
    if (isLevel) rows.at(-1)!.push(at);
    else rows.push([at]);
  }
  return withPrices(rows, lines).map(row => row.sort((a, b) => lines[a]!.start - lines[b]!.start));
}

/** Designed menus set prices somewhat higher or lower than what they are for. */
function withPrices(rows: number[][], lines: Lines): number[][] {
  const isPriceOf = (name: RowPlace, price: RowPlace) =>
    AMOUNT.test(price.text) && !AMOUNT.test(name.text) && /\p{L}{2}/u.test(name.text) && price.start > name.end;
  const whole: number[][] = [];
  for (const row of rows) {
    const [above, below] = [lines[whole.at(-1)?.[0] ?? -1], lines[row[0]!]!];
    const isNear = above && whole.at(-1)!.length === 1 && row.length === 1 && below.baseline - above.baseline < NEAR * below.size;
    if (isNear && (isPriceOf(above, below) || isPriceOf(below, above))) whole.at(-1)!.push(...row);
    else whole.push(row);
  }
  return whole;
}

/** Rows that follow each other. */
function blocksOf(rows: Row[], lines: Lines): Row[][] {
  const blocks: Row[][] = [];
  for (const row of rows) {
    const above = blocks.findLast(
      block => overlap(block.at(-1)!, row) && isBelow(lines[block.at(-1)!.own[0]!], lines[row.own[0]!]),
    );
    if (above) above.push(row);
    else blocks.push([row]);
  }
  return blocks;
}

/** With the names that have no figure, and with the heads, each of which is drawn before its column. */
function linesAround(rows: Row[], lines: Lines, read: ReadonlyMap<number, number[]>): number[] {
  const { start, end } = spanAround(rows);
  const [first, last] = [lines[rows[0]!.own[0]!]!, lines[rows.at(-1)!.own[0]!]!];
  const isWithin = (line: RowPlace | undefined): line is RowPlace =>
    !!line?.words.length &&
    runAlike(line, first) &&
    2 * (Math.min(end, line.end) - Math.max(start, line.start)) > line.end - line.start;
  const own = new Set(
    lines.flatMap((line, at) => {
      const isAmong =
        isWithin(line) && line.baseline > first.baseline - LEVEL * line.size && line.baseline < last.baseline + LEVEL * line.size;
      return isAmong ? (read.get(at) ?? at) : [];
    }),
  );
  for (let at = lines.length - 2; at >= 0; at--) {
    const [head, below] = [lines[at], lines[at + 1]];
    const isHead = own.has(at + 1) && isWithin(head) && isBelow(head, below) && overlap(head, below!);
    if (isHead && read.get(at)?.every(other => other === at || own.has(other))) own.add(at);
  }
  return [...own];
}

/** Whose lines have numbers beside them. */
function isText(rows: number[][], lines: Lines): boolean {
  const names = rows.flatMap(row => row.map(at => lines[at]!).find(line => !isFigure(line)) ?? []);
  return areOfOneText(
    names.map(({ text, start, end }) => ({ text, left: start, right: end })),
    WORDS_OF_TEXT,
  );
}
