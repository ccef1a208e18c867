// Tables that are drawn in two goes, as spreadsheets do: all cells of one line first, and then, again from the top, those of several.
import { asOneLine, type Lines } from './levelEntries';
import { overlap, runAlike, spanAround, type RowPlace, type Span } from './tableCells';

/** One line, or several that surely are of one cell. */
interface Part extends Span {
  lines: number[];
  heights: Span;
  isLater: boolean;
}

/** What stands side by side. */
interface Row {
  parts: Part[];
  heights: Span;
}

export interface DrawnTwice {
  /** Its first line, and the one behind its last. */
  from: number;
  to: number;
  rows: Row[];
}

/** The farthest ways back up the page are tried, for one of them leads to the second go. */
const MOST_STARTS = 4;
// In the letters' size.
const BACK = 0.5;
const FARTHEST_LINE = 1.8;
const [HEIGHT, DEPTH] = [0.65, 0.1];

/** More are running text. */
const MOST_WORDS = 5;
/** Of the rows: enough to be a column. */
const MANY = 0.7;
/** Of the later cells: the others hold links, or line breaks of their own. */
const LONG = 0.2;
/** Of all cells: a merged one may come before its row. */
const ASTRAY = 0.15;

/** Some of a page's lines, with the cells of such a table row by row. Each cell is one line. */
export function withLaterEntries(some: Lines, lines: Lines, table = drawnTwice(lines)): Lines {
  if (!table) return some;
  const cells = table.rows.flatMap(({ parts }) => {
    const baseline = Math.max(...parts.map(part => lines[part.lines.at(-1)!]!.baseline));
    return cellsOf(parts).map(own => ({ own, baseline }));
  });
  const asDrawn = (from: number, to?: number) =>
    some.slice(from, to).map((line, at) => line && asOneLine([from + at], lines, line.baseline));
  return [
    ...asDrawn(0, table.from),
    ...cells.flatMap(({ own, baseline }) => {
      const left = own.filter(at => some[at]);
      return left.length ? asOneLine(left, lines, baseline) : [];
    }),
    ...asDrawn(table.to),
  ];
}

/** On a drawing with a thousand labels, to find out takes a tenth of a second. */
export function drawnTwice(lines: Lines): DrawnTwice | undefined {
  let last: RowPlace | undefined;
  const backs = lines.flatMap((line, at) => {
    if (!line?.words.length) return [];
    const height = last && runAlike(last, line) ? last.baseline - line.baseline : 0;
    last = line;
    return height > BACK * line.size ? [{ at, height }] : [];
  });
  const farthest = backs.toSorted((a, b) => b.height - a.height).slice(0, MOST_STARTS);
  for (const { at, height } of farthest) {
    const from = backs.findLast(back => back.at < at && 2 * back.height > height)?.at ?? 0;
    const found = tableAround(at, from, lines);
    if (found) return found;
  }
  return undefined;
}

/** `second` is the first line of the second go. */
function tableAround(second: number, start: number, lines: Lines): DrawnTwice | undefined {
  const partsFrom = (from: number, to: number) => [...partsOf(from, second, lines, false), ...partsOf(second, to, lines, true)];
  // Text may stand above and below the table, but for the row with its heads.
  const all = rowsOf(partsFrom(start, lines.length));
  const inBoth = all.slice(Math.max(0, all.findIndex(isOfBoth) - 1), all.findLastIndex(isOfBoth) + 1);
  const own = inBoth.flatMap(({ parts }) => parts.flatMap(part => part.lines));
  const from = Math.min(second, ...own);
  let to = Math.max(second, ...own) + 1;
  while (lines[to]?.words.length && isNextLine(lines[to - 1]!, lines[to]!)) to++;
  const parts = partsFrom(from, to);
  if (from === second || !parts.every(part => runAlike(lines[part.lines[0]!]!, lines[second]!))) return undefined;
  const rows = withWholeCells(rowsOf(parts));
  return isTable(rows, parts, lines) ? { from, to, rows } : undefined;
}

const isOfBoth = ({ parts }: Row) => parts.some(part => part.isLater) && parts.some(part => !part.isLater);

/** In the second go, a line that ends in a blank goes on in the next. */
function partsOf(from: number, to: number, lines: Lines, isLater: boolean): Part[] {
  const parts: number[][] = [];
  for (let at = from; at < to; at++) {
    const [line, above] = [lines[at], lines[at - 1]];
    if (!line?.words.length) continue;
    const goesOn = isLater && parts.at(-1)?.at(-1) === at - 1 && /\s$/.test(above!.text) && isNextLine(above!, line);
    if (goesOn) parts.at(-1)!.push(at);
    else parts.push([at]);
  }
  return parts.map(own => {
    const [first, last] = [lines[own[0]!]!, lines[own.at(-1)!]!];
    const heights = { start: first.baseline - HEIGHT * first.size, end: last.baseline + DEPTH * last.size };
    return { ...spanAround(own.map(at => lines[at]!)), lines: own, heights, isLater };
  });
}

export function isNextLine(above: RowPlace, line: RowPlace): boolean {
  const step = line.baseline - above.baseline;
  return step > BACK * line.size && step < FARTHEST_LINE * line.size && overlap(above, line);
}

/** From the top. */
function rowsOf(parts: Part[]): Row[] {
  let rows: Row[] = [];
  const heightOf = ({ heights }: Part) => heights.end - heights.start;
  for (const part of parts.toSorted((a, b) => heightOf(a) - heightOf(b))) {
    const beside = rows.filter(row => overlap(row.heights, part.heights)).sort((a, b) => a.heights.start - b.heights.start);
    const [first, ...others] = beside;
    if (!first) {
      rows.push({ parts: [part], heights: part.heights });
      continue;
    }
    first.parts.push(part);
    // A cell may be as high as several rows, which have cells above each other.
    if (others.some(row => row.parts.some(a => first.parts.some(b => a !== part && b !== part && areApart(a, b))))) continue;
    first.parts.push(...others.flatMap(row => row.parts));
    first.heights = spanAround([part.heights, ...beside.map(row => row.heights)]);
    rows = rows.filter(row => !others.includes(row));
  }
  return rows.sort((a, b) => a.heights.start - b.heights.start);
}

const follows = (a: Part, b: Part) => a.isLater && b.isLater && b.lines[0] === a.lines.at(-1)! + 1 && overlap(a, b);
const areApart = (a: Part, b: Part) => overlap(a, b) && !follows(a, b) && !follows(b, a);

/** Where somebody has broken the lines of a cell, only its last or its first may have others beside it. */
function withWholeCells(rows: Row[]): Row[] {
  const goesOn = (above: Row | undefined, row: Row | undefined) =>
    !!above && !!row && above.parts.some(a => row.parts.some(b => follows(a, b)));
  const whole: Row[] = [];
  let alone: Row[] = [];
  for (const [at, row] of [...rows, undefined].entries()) {
    const isAlone = row?.parts.length === 1 && (goesOn(row, rows[at + 1]) || goesOn(rows[at - 1], row));
    if (isAlone) alone.push(row);
    else {
      const holder = [row, whole.at(-1)].find(other => goesOn(alone.at(-1), other) || goesOn(other, alone[0]));
      if (holder) holder.parts.push(...alone.flatMap(({ parts }) => parts));
      else whole.push(...alone);
      if (row) whole.push(row);
      alone = [];
    }
  }
  return whole;
}

/** And neither the columns of a text nor the blocks of a form, which are drawn one after the other too. */
function isTable(rows: Row[], parts: Part[], lines: Lines): boolean {
  const [earlier, later] = [parts.filter(part => !part.isLater), parts.filter(part => part.isLater)];
  const wordsOf = (part: Part) => part.lines.flatMap(at => lines[at]!.words);
  const isSeveral = (own: Part[]) => cellsOf(own).length > 1;
  const plain = rows.map(row => row.parts.filter(part => !part.isLater)).filter(isSeveral);
  const cells = rows.flatMap(row => cellsOf(row.parts.filter(part => part.isLater)));
  const long = cells.filter(own => own.length > 1);
  const areEntries = long.length > 1 && later.flatMap(wordsOf).length < MOST_WORDS * later.flatMap(part => part.lines).length;
  // Their heads, or short entries, stand above or below them.
  const inColumns = cells.filter(
    own => (areEntries && own.length > 1) || plain.flat().some(other => overlap(spanAround(own.map(at => lines[at]!)), other)),
  );
  const isColumn = Math.min(plain.length, rows.filter(isOfBoth).length) >= MANY * rows.length;

  const rowOf = new Map(rows.flatMap((row, at) => row.parts.map(part => [part, at] as const)));
  const isAstray = (part: Part, before: Part | undefined) =>
    before && (rowOf.get(part)! < rowOf.get(before)! || (rowOf.get(part) === rowOf.get(before) && part.end < before.start));
  const astray = [earlier, later].flatMap(own => own.filter((part, at) => isAstray(part, own[at - 1])));
  // The second go begins near the top.
  const leap = rowOf.get(earlier.at(-1)!)! - rowOf.get(later[0]!)!;
  return (
    leap > 0 &&
    2 * leap >= rows.length - 2 &&
    plain.length > 0 &&
    ((long.length > 0 && long.length >= LONG * cells.length) || isColumn) &&
    5 * inColumns.length > 3 * cells.length &&
    4 * rows.filter(row => isSeveral(row.parts)).length >= 3 * rows.length &&
    earlier.flatMap(wordsOf).length < MOST_WORDS * earlier.length &&
    astray.length <= ASTRAY * parts.length
  );
}

/** Their lines: what stands above each other is of one. */
function cellsOf(parts: Part[]): number[][] {
  const cells: (Span & { parts: Part[] })[] = [];
  for (const part of parts.toSorted((a, b) => a.start - b.start)) {
    const cell = cells.at(-1);
    if (cell && overlap(cell, part)) {
      cell.parts.push(part);
      cell.end = Math.max(cell.end, part.end);
    } else cells.push({ start: part.start, end: part.end, parts: [part] });
  }
  return cells.map(cell => cell.parts.sort((a, b) => a.heights.start - b.heights.start).flatMap(({ lines }) => lines));
}
