// The tables among a page's lines: which words stand in one row, and in which column. What divides cells is a gap that no blank
// explains; in which column a cell stands, all rows of its table tell together.
import type { TextLine } from '../operations/core';
import type { Point } from '../pageSpaces';
import { withRaisedSigns } from './raisedSigns';

/** Along the line's direction. */
export interface Span {
  start: number;
  end: number;
}

interface Word extends Span {
  text: string;
  /** Where it stands in its line's text. */
  from: number;
  to: number;
  /** Between it and the word before, no blank was drawn, or several. */
  isApart: boolean;
  /** Where several lines are taken as one. */
  line?: number;
  /** Its own, where it stands clearly higher or lower than its line begins: a number may stand beside the middle of its entry. */
  baseline?: number;
}

/** Where a line stands across its direction, and from where to where along it. */
export interface RowPlace extends Span {
  text: string;
  /** The text as it is copied, where that differs: with the 5 of 10⁵ as a raised one. */
  copied?: string;
  direction: TextLine['direction'];
  baseline: number;
  /** From the first baseline to the last, where several lines are taken as one. */
  height?: Span;
  size: number;
  /** Tells the drawn cell in which it begins. */
  box?: number;
  words: Word[];
  /** How many letters run to the left and to the right. */
  letters: { left: number; right: number };
}

/** In which line a word stands. */
interface PlacedWord extends Word {
  line: number;
  beginsCell: boolean;
}

export interface Cell extends Span {
  /** In reading order. */
  words: PlacedWord[];
  /** Counted from 0, in reading order. */
  column: number;
  /** How many columns it covers. */
  span: number;
}

type Segment = Omit<Cell, 'column' | 'span'>;

export interface CellTable {
  rows: Cell[][];
  columns: number;
  /** What is no table has rows of one cell, or lines that only stand side by side. */
  hasColumns: boolean;
}

interface Row {
  /** From the left to the right. */
  segments: Segment[];
  line: RowPlace;
}

/** Shares of the letters' size. */
const SAME_ROW = 0.2;
/** For an amount right behind its label. */
const SAME_AMOUNT = 0.6;
/** By so much a word is of another line, and neither raised nor lowered. */
const STEP = 0.45;
/** A table's next row, however high its cells are, and not the next table. */
const FARTHEST_ROW = 4;
/** No blank between words is as wide. */
const FAR = 2;
/** By so much a gap between cells is wider than a blank. After a comma or a full stop, TeX leaves such a gap too. */
const WIDER = 0.18;
/** Where nothing tells how wide blanks are. */
const USUAL_BLANK = 0.33;
/** That of typewriter letters. */
const WIDEST_BLANK = 0.6;
const SAME_PITCH = 0.01;
const BLANKS_OF_TEXT = 5;
/** Of a page's lines. */
const SOME = 0.1;

const WORDS_OF_HEAD = 4;
const SAME_END = 0.05;
const FEWEST_ALIGNED = 2;
/** For one that doesn't keep to the columns, as heads that stand close. */
const FEWEST_PLAIN = 2;
/** Two lines may be a fraction, or a value above its label. */
const FEWEST_UPWARDS = 3;

/** Many currencies are written in letters. */
const CURRENCY_NAME =
  '(?<!\\p{L})(?:EUR|USD|GBP|CHF|PLN|CZK|HUF|RON|SEK|NOK|DKK|TRY|Ft|Kč|zł|lei|kr|TL|лв|руб|грн|ден|дин|din)(?!\\p{L})';
export const FIGURE = new RegExp(`^(?:[^\\p{L}]|${CURRENCY_NAME})*\\p{N}(?:[^\\p{L}]|${CURRENCY_NAME})*$`, 'u');
/** Accountants set it at the cell's left edge. */
const CURRENCY = /^\p{Sc}$/u;
/** As a tick or a dot, which says by its column alone what is meant. */
const MARK = /^[•●○◯■□✓✔✗✘×]$/;
const AFTER_FIGURE = /^[%)]+$/;
/** Behind a debit, as banks write it. One that stands further away is an empty cell's. */
const MINUS = /^[-\u2212]$/;
const NEAR_MINUS = 0.5;
/** Not a date such as "01.03." */
const ENDS_CLAUSE = /\p{L}["'”’)]*[.,:;!?]["'”’)]*$/u;
const ENDS_IN_COLON = /:\s*$/;
/** In money. */
export const AMOUNT = new RegExp(`^[^\\p{L}]*(?:\\p{Sc}|${CURRENCY_NAME}|\\d[.,]\\d\\d\\b)[^\\p{L}]*$`, 'u');
/** Before an entry of a list, or a clause. */
export const MARKER = /^([^\p{L}\p{N}]+|\(?([\p{L}\p{N}]{1,4}[.)])+\p{N}*)$/u;

/** Whether the blanks before each word of a line set it apart. Amid a text, people type a second one by a slip. */
export function setApart(blanks: readonly number[]): boolean[] {
  const countOf = (count: number) => blanks.filter(own => own === count).length;
  const isSlip = countOf(2) === 1 && countOf(1) > 0;
  return blanks.map((count, at) => at > 0 && count !== 1 && !(isSlip && count === 2));
}

export function rowPlace({ chars, direction, text, isWhole }: TextLine): RowPlace | undefined {
  const first = chars[0];
  if (!first) return undefined;
  const [dx, dy] = direction;
  const along = ([x, y]: Point<'shown'>) => x * dx + y * dy;
  const across = ([x, y]: Point<'shown'>) => y * dx - x * dy;
  const words: Word[] = [];
  const blanksBefore: number[] = [];
  const letters = { left: 0, right: 0 };
  let [offset, isWithin, blanks] = [0, false, 0];
  for (const { c, quad, bidi, isUndrawn, origin, size } of chars) {
    const from = offset;
    offset += c.length;
    if (/\p{L}/u.test(c)) letters[bidi % 2 ? 'left' : 'right']++;
    if (!c.trim()) {
      blanks = (isWithin ? 0 : blanks) + (isUndrawn ? 0 : 1);
      isWithin = false;
      continue;
    }
    const ends = [along([quad[4], quad[5]]), along([quad[6], quad[7]])];
    const [start, end] = [Math.min(...ends), Math.max(...ends)];
    const word = words.at(-1);
    if (isWithin && word) {
      word.text += c;
      word.to = offset;
      word.start = Math.min(word.start, start);
      word.end = Math.max(word.end, end);
    } else {
      const isStepped = size === first.size && !bidi && Math.abs(across(origin) - across(first.origin)) > STEP * size;
      words.push({ text: c, start, end, from, to: offset, isApart: false, ...(isStepped && { baseline: across(origin) }) });
      blanksBefore.push(blanks);
    }
    isWithin = true;
  }
  setApart(blanksBefore).forEach((isApart, at) => (words[at]!.isApart = isApart));
  const extent = words.length ? spanAround(words) : { start: along(first.origin), end: along(first.origin) };
  // The letters of Nastaliq climb towards the start of their word.
  const climbs = isWhole && letters.left > 0;
  const baseline = climbs
    ? chars.reduce((lowest, { origin }) => Math.max(lowest, across(origin)), -Infinity)
    : across(first.origin);
  const copied = chars.some(({ isRaised }) => isRaised) && { copied: withRaisedSigns(chars) };
  return { ...extent, text, direction, baseline, size: first.size, words, letters, ...copied };
}

export const spanAround = (spans: readonly Span[]): Span => ({
  start: Math.min(...spans.map(({ start }) => start)),
  end: Math.max(...spans.map(({ end }) => end)),
});

/** From all of a page's lines, or from some: then how wide blanks are is told by all. */
export function tablesOfCells(
  lines: readonly (RowPlace | undefined)[],
  all: readonly (RowPlace | undefined)[] = lines,
): CellTable[] {
  const blanks = blanksOf(all);
  const rows = linesInRows(lines).flatMap((own): Row[] => {
    const line = lines[own[0]!];
    // Browsers draw what floats, such as a currency sign, before the text around it.
    if (line && own.every(at => !lines[at]!.letters.left)) own.sort((a, b) => lines[a]!.start - lines[b]!.start);
    const segments = line ? segmentsOf(own.flatMap(at => wordsOf(lines[at]!, at, blanks))) : [];
    return line && segments.length ? [{ line: { ...line, height: heightOf(own.map(at => lines[at]!)) }, segments }] : [];
  });
  return inPlace(tablesOf(fromTop(rows)))
    .flatMap(table => (isOfCells(table) ? table : tablesOf(table.rows.map(withWholeLines))))
    .map(table => ({ ...cellsOf(table, blanks), hasColumns: isOfCells(table) }));
}

// Rows

/** Their numbers. The cells of a row are lines of their own on the page, unless they stand close. */
function linesInRows(lines: readonly (RowPlace | undefined)[]): number[][] {
  const rows: number[][] = [];
  const ends = new RowEnds(lines);
  lines.forEach((line, at) => {
    if (!line?.words.length) return;
    const place = rowBeside(rows, at, lines, ends) ?? (isOfLabel(rows.at(-1), line, lines) ? rows.length - 1 : rows.push([]) - 1);
    rows[place]!.push(at);
    ends.add(place, line);
  });
  return withLabelsInPlace(rows, lines);
}

/** An amount may stand somewhat higher or lower than its label, where nothing else does. */
function isOfLabel(row: number[] | undefined, line: RowPlace, lines: readonly (RowPlace | undefined)[]): boolean {
  const label = row?.length === 1 ? lines[row[0]!] : undefined;
  return (
    label !== undefined &&
    AMOUNT.test(line.text) &&
    /\p{L}{2}/u.test(label.text) &&
    runAlike(label, line) &&
    line.start > label.end &&
    Math.abs(line.baseline - label.baseline) < SAME_AMOUNT * line.size
  );
}

/** Where labels are drawn after their values, one that has none stands above the next. */
function withLabelsInPlace(rows: number[][], lines: readonly (RowPlace | undefined)[]): number[][] {
  const places = new Map(rows.flatMap((row, place) => row.map(line => [line, place] as const)));
  for (const [place, [label, ...others]] of [...rows.entries()].reverse()) {
    const next = places.get(label! + 1) ?? place;
    const [above, below] = [lines[label!], lines[label! + 1]];
    if (next < place && !others.length && isBelow(above, below) && overlap(above!, below!))
      places.set(label!, next - 1 / (rows.length + 1));
  }
  return rows.toSorted((a, b) => places.get(a[0]!)! - places.get(b[0]!)!);
}

/** The last one, or the one above in which a cell has several lines, that are listed before the cell beside it. */
function rowBeside(rows: number[][], own: number, lines: readonly (RowPlace | undefined)[], ends: RowEnds): number | undefined {
  const line = lines[own]!;
  const at = ends.lastNear(line, place => areOneRow(lines[rows[place]!.at(-1)!], line));
  if (at === undefined || at === rows.length - 1) return at;
  const row = rows[at]!;
  const cells = row.map(cell => lines[cell]!);
  const isValue =
    ENDS_IN_COLON.test(line.text) ||
    cells.every(({ text }) => FIGURE.test(text)) ||
    isUnderLabel(rows.slice(0, at), own, cells, lines);
  if (isValue && isNamedLater(rows.slice(at), line, lines)) return at;
  if (AMOUNT.test(line.text) && /\d/.test(line.text) && isColumnBefore(rows.slice(at), line, lines)) return at;
  const isUnder = (own: number) => isBelow(cells[0], lines[own]) && cells.some(cell => overlap(cell, lines[own]!));
  for (let below = at + 1; below < rows.length; below++) if (!rows[below]!.every(isUnder)) return undefined;
  if (row.length > 1 || FIGURE.test(line.text) || isAmongHeads(cells[0]!, own, lines)) return at;
  // The columns of a text stand side by side too, but not below a row with a cell for each.
  const head = rows.findLastIndex((cells, place) => place < at && cells.length > 1);
  // The head of a group may stand between them.
  const isNear = (row: number[]) =>
    isBelow(lines[row[0]!], cells[0]) ||
    (head === at - 2 && isBelow(lines[row[0]!], lines[rows[at - 1]![0]!]) && isBelow(lines[rows[at - 1]![0]!], cells[0]));
  const isHeaded =
    head >= 0 &&
    isNear(rows[head]!) &&
    rows[head]!.some(cell => overlap(lines[cell]!, line) && !overlap(lines[cell]!, cells[0]!));
  return isHeaded ? at : undefined;
}

/** A text has two columns. The heads of a table are more, and short: "Not | A little | Very", each with a line of its own below. */
function isAmongHeads(before: RowPlace, head: number, lines: readonly (RowPlace | undefined)[]): boolean {
  const line = lines[head]!;
  let at = head + 1;
  while (isBelow(line, lines[at]) && overlap(line, lines[at]!)) at++;
  const next = lines[at];
  return (
    next !== undefined &&
    areOneRow(line, next) &&
    next.start > line.end &&
    [before, ...lines.slice(head, at + 1)].every(own => own!.words.length <= WORDS_OF_HEAD && !ENDS_IN_COLON.test(own!.text))
  );
}

/** Among other labels, and in the last row above that has one in its place, values stand where these do. */
function isUnderLabel(rows: number[][], own: number, values: RowPlace[], lines: readonly (RowPlace | undefined)[]): boolean {
  const label = lines[own]!;
  const isInColumn = (at: number) => lines[at] !== undefined && overlap(lines[at], label);
  const above = [own - 1, own + 1].some(isInColumn) ? rows.findLast(row => row.some(isInColumn)) : undefined;
  const isAlike = (at: number) => values.some(value => Math.abs(lines[at]!.start - value.start) < SAME_ROW * value.size);
  return above !== undefined && isBelow(lines[above[0]!], label) && above.some(isAlike);
}

/** Some programs draw all values before their labels: since the first of the rows, nothing but values, and labels that have none. */
function isNamedLater(rows: number[][], label: RowPlace, lines: readonly (RowPlace | undefined)[]): boolean {
  let above: RowPlace | undefined;
  return (
    /\p{L}/u.test(label.text) &&
    rows.every(row => {
      const first = lines[row[0]!];
      if (!first) return false;
      if (above && overlap(first, label) && isBelow(first, label)) return true;
      // The dishes of a menu stand far apart.
      const isNext = !above || (first.baseline > above.baseline && runAlike(above, first));
      above = first;
      return isNext && row.every(own => lines[own]!.start > label.end);
    })
  );
}

/** Others draw column by column: since the first of the rows, nothing but what stands before the amount, row below row. */
function isColumnBefore(rows: number[][], amount: RowPlace, lines: readonly (RowPlace | undefined)[]): boolean {
  return rows.every((row, at) => {
    const above = at ? lines[rows[at - 1]![0]!] : undefined;
    const first = lines[row[0]!];
    return (
      first !== undefined &&
      row.every(own => lines[own]!.end < amount.start) &&
      (!at || (isBelow(above, first) && overlap(above!, first)))
    );
  });
}

/** Finds rows by the height at which their last line stands: a map has thousands. */
class RowEnds {
  private readonly step: number;
  private readonly places = new Map<number, number[]>();

  constructor(lines: readonly (RowPlace | undefined)[]) {
    this.step = SAME_ROW * lines.reduce((largest, line) => Math.max(largest, line?.size ?? 0), 1);
  }

  add(place: number, { baseline }: RowPlace): void {
    const key = Math.floor(baseline / this.step);
    const places = this.places.get(key);
    if (places) places.push(place);
    else this.places.set(key, [place]);
  }

  lastNear({ baseline }: RowPlace, isMeant: (place: number) => boolean): number | undefined {
    const key = Math.floor(baseline / this.step);
    const found = [key - 1, key, key + 1].map(near => this.places.get(near)?.findLast(isMeant) ?? -1);
    const last = Math.max(...found);
    return last < 0 ? undefined : last;
  }
}

export function areOneRow(a: RowPlace | undefined, b: RowPlace): boolean {
  if (!a || !runAlike(a, b)) return false;
  const near = SAME_ROW * Math.max(a.size, b.size);
  return Math.abs(a.baseline - b.baseline) < near && (b.start > a.end - near || b.end < a.start + near);
}

export const runAlike = (a: RowPlace, b: RowPlace) => a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1] > 0.999;
export const overlap = (a: Span, b: Span) => a.start < b.end && a.end > b.start;

export function isBelow(a: RowPlace | undefined, b: RowPlace | undefined): boolean {
  if (!a || !b || !runAlike(a, b)) return false;
  return b.baseline > a.baseline && heightOf([b]).start - heightOf([a]).end < FARTHEST_ROW * a.size;
}

const heightOf = (lines: RowPlace[]): Span =>
  spanAround(lines.map(({ baseline, height }) => height ?? { start: baseline, end: baseline }));

const extentOf = ({ segments }: Row) => spanAround(segments);

/** Some programs draw a table from its foot up. */
function fromTop(rows: Row[]): Row[] {
  const runs: Row[][] = [];
  for (const row of rows) {
    const last = runs.at(-1)?.at(-1);
    const isAbove = last && isBelow(row.line, last.line) && overlap(extentOf(row), extentOf(last));
    if (isAbove) runs.at(-1)!.push(row);
    else runs.push([row]);
  }
  return runs.flatMap(run => (run.length >= FEWEST_UPWARDS && run.some(hasCells) ? run.reverse() : run));
}

// Gaps

interface Blanks {
  /** Of the letters' size. */
  usual: number;
  /** On a page of figures, most gaps are those between its columns. */
  betweenFigures: number;
  /** Then a gap without one divides cells, however narrow. */
  areDrawn: boolean;
}

function blanksOf(lines: readonly (RowPlace | undefined)[]): Blanks {
  const gaps = lines.map(line =>
    (line?.words ?? []).slice(1).map((word, at) => ({
      width: widthOf(gapBetween(line!.words[at]!, word)) / line!.size,
      isApart: word.isApart,
      isOfText: !FIGURE.test(line!.words[at]!.text) && !FIGURE.test(word.text),
    })),
  );
  const usualOf = (own: { width: number }[]) => {
    const widths = own.map(({ width }) => width).sort((a, b) => a - b);
    return Math.min(widths[widths.length >> 2] ?? USUAL_BLANK, WIDEST_BLANK);
  };
  const usual = usualOf(gaps.flat());
  const ofText = gaps.flat().filter(({ isOfText }) => isOfText);
  const betweenFigures = ofText.length < BLANKS_OF_TEXT ? usual : Math.min(usual, usualOf(ofText));
  const near = gaps.map(line => line.filter(({ width }) => width < usual + WIDER));
  const countOf = (line: { isApart: boolean }[], isDrawn: boolean) => line.filter(({ isApart }) => isApart !== isDrawn).length;
  // Some programs set each word by itself, others leave out a blank now and then. It shows in running text.
  const texts = gaps.flatMap((line, at) => (countOf(line, true) >= BLANKS_OF_TEXT ? [near[at]!] : []));
  const mixed = texts.filter(line => countOf(line, false));
  const areDrawn = countOf(near.flat(), true) > countOf(near.flat(), false);
  return { usual, betweenFigures, areDrawn: areDrawn && mixed.length <= SOME * texts.length };
}

const gapBetween = (a: Span, b: Span): Span => ({ start: Math.min(a.end, b.end), end: Math.max(a.start, b.start) });
const widthOf = ({ start, end }: Span) => end - start;
const middleOf = ({ start, end }: Span) => (start + end) / 2;

/** In typewriter letters, such as those of a program's lines, a blank is as wide as they are. */
function blankOf({ words, size }: RowPlace, { usual }: Blanks): number {
  const pitches = words.filter(({ text }) => /\p{L}{2}/u.test(text)).map(word => widthOf(word) / word.text.length / size);
  const isTyped = pitches.length > 1 && Math.max(...pitches) - Math.min(...pitches) < SAME_PITCH;
  return isTyped ? Math.max(usual, pitches[0]!) : usual;
}

/** Its neighbours in reading order don't stand side by side. */
const isMixed = ({ letters }: RowPlace) => letters.left > 0 && letters.right > 0;

const isOfFigures = (words: Word[]) => 2 * words.filter(({ text }) => FIGURE.test(text)).length > words.length;

const areAmountAndMinus = (amount: Word | undefined, sign: Word) =>
  MINUS.test(sign.text) && AMOUNT.test(amount?.text ?? '') && /\d$/.test(amount!.text);

/** Tells where a line has more than a blank between two words. */
function wordsOf(place: RowPlace, line: number, blanks: Blanks): PlacedWord[] {
  const { words, size, letters } = place;
  const usual = blankOf(place, blanks);
  const gaps = words.slice(1).map((word, at) => widthOf(gapBetween(words[at]!, word)) / size);
  // Words that are stretched to their column stand equally far apart, but for a few. Figures aren't stretched.
  const blankIn = (line: number | undefined) => {
    const own = gaps.filter((_, at) => words[at]!.line === line && words[at + 1]!.line === line).sort((a, b) => a - b);
    return isOfFigures(words) ? usual : Math.max(usual, own[(own.length - 1) >> 2] ?? 0);
  };
  const blanksOfLines = new Map([...new Set(words.map(word => word.line))].map(line => [line, blankIn(line)]));
  return words.map((word, at): PlacedWord => {
    const isNextLine = word.line !== words[at - 1]?.line;
    const areFigures = at > 0 && FIGURE.test(words[at - 1]!.text) && FIGURE.test(word.text);
    const blank = blanksOfLines.get(word.line)!;
    const own = areFigures ? Math.min(blank, blanks.betweenFigures) : blank;
    const isApart = !isNextLine && (gaps[at - 1]! > own + WIDER || (blanks.areDrawn && word.isApart && !letters.left));
    const isMinus = areAmountAndMinus(words[at - 1], word) && gaps[at - 1]! < NEAR_MINUS;
    return {
      ...word,
      line: word.line ?? line,
      beginsCell:
        !at || (isApart && !isMinus && !isMixed(place) && (gaps[at - 1]! > FAR || !ENDS_CLAUSE.test(words[at - 1]!.text))),
    };
  });
}

/** The cells of a row, as far as it tells them by itself. */
function segmentsOf(words: PlacedWord[]): Segment[] {
  const isFigure = (at: number) => FIGURE.test(words[at]?.text ?? '');
  const sign = words.findIndex(({ text }, at) => CURRENCY.test(text) && (isFigure(at - 1) || isFigure(at + 1)));
  // The dots that lead from a label to its amount are the label's, however far apart they stand.
  const isLeader = (at: number) =>
    isDots(words[at]) && (words[at]!.text.length > 3 || isDots(words[at - 1]) || isDots(words[at + 1]));
  const areBefore = isFigure(sign + 1) && (!isFigure(sign - 1) || words[sign]!.beginsCell);
  const beginsCell = ({ text, beginsCell: isApart }: PlacedWord, at: number) => {
    if (isLeader(at)) return false;
    if (isLeader(at - 1) && isFigure(at)) return true;
    if (!isFigure(at - 1)) return isApart && !(areBefore && isFigure(at) && CURRENCY.test(words[at - 1]!.text));
    return CURRENCY.test(text) ? areBefore : isApart && !AFTER_FIGURE.test(text);
  };
  const segments: PlacedWord[][] = [];
  words.forEach((word, at) => {
    if (!at || beginsCell(word, at)) segments.push([word]);
    else segments.at(-1)!.push(word);
  });
  return segments.map(segmentOf).sort((a, b) => a.start - b.start);
}

const isDots = (word: Word | undefined) => word !== undefined && /^[.…]+$/.test(word.text);
const segmentOf = (words: PlacedWord[]): Segment => ({ ...spanAround(words), words });
const textOf = ({ words }: Segment) => words.map(({ text }) => text).join(' ');

function withWholeLines({ segments, line }: Row): Row {
  const words = segments.flatMap(segment => segment.words).sort((a, b) => a.line - b.line || a.from - b.from);
  // An amount stands at the end of its line, far behind what it is for.
  const isAmount = (at: number) =>
    widthOf(gapBetween(words[at - 1]!, words[at]!)) > FAR * line.size && AMOUNT.test(textOf(segmentOf(words.slice(at))));
  return {
    line,
    segments: segmentsOf(words.map((word, at) => ({ ...word, beginsCell: word.line !== words[at - 1]?.line || isAmount(at) }))),
  };
}

// Tables

interface Table {
  rows: Row[];
  /** The room between its columns, from the left to the right. */
  edges: Span[];
}

function tablesOf(rows: Row[]): Table[] {
  const tables: Table[] = [];
  for (const row of rows) {
    const table = tables.at(-1);
    const edges = table && isBelow(table.rows.at(-1)!.line, row.line) ? edgesWith(table, row) : undefined;
    if (edges) {
      table!.rows.push(row);
      table!.edges = edges;
    } else tables.push({ rows: [row], edges: edgesOf([row]) });
  }
  return withHeads(tables);
}

/** What stands above the first row that has several cells is its head, as long as it keeps to the columns. */
function withHeads(tables: Table[]): Table[] {
  const whole: Table[] = [];
  for (const table of tables.toReversed()) {
    const below = whole.at(-1);
    const isHead = below && !table.rows.some(hasCells) && below.rows.some(hasCells) && isPlain(table.rows[0]!, below.edges);
    if (isHead && isBelow(table.rows[0]!.line, below.rows[0]!.line)) below.rows.unshift(...table.rows);
    else whole.push(table);
  }
  return whole.reverse();
}

/** The rows of a table may be drawn in any order, and text that stands elsewhere between them. */
function inPlace(tables: Table[]): Table[] {
  const placed: Table[] = [];
  for (const table of tables) {
    const last = placed.at(-1);
    const mayBeApart = table.rows.some(hasCells) && !(last && isBelow(last.rows.at(-1)!.line, table.rows[0]!.line));
    let [whole, place] = [table, placed.length];
    for (let at = mayBeApart ? place - 1 : -1; at >= 0; at--) {
      const joined = oneTableOf(placed[at]!, whole, placed);
      if (joined) [whole, place] = [joined, at];
      if (joined) placed.splice(at, 1);
    }
    placed.splice(place, 0, whole);
  }
  return placed;
}

/** If they stand in each other, or close, keep to the same columns, and nothing else stands among their rows. */
function oneTableOf(a: Table, b: Table, all: Table[]): Table | undefined {
  if (!a.rows.some(hasCells) || !runAlike(a.rows[0]!.line, b.rows[0]!.line)) return undefined;
  const isFar = (above: Table, below: Table) =>
    below.rows[0]!.line.baseline - above.rows.at(-1)!.line.baseline > FARTHEST_ROW * above.rows.at(-1)!.line.size;
  if (isFar(a, b) || isFar(b, a)) return undefined;
  const rows = [...a.rows, ...b.rows].sort((one, other) => one.line.baseline - other.line.baseline);
  const isLevel = rows.some((row, at) => at && row.line.baseline - rows[at - 1]!.line.baseline < SAME_ROW * row.line.size);
  const edges = edgesOf(rows);
  const several = rows.filter(hasCells);
  const others = several.filter(row => !isPlain(row, edges));
  const [from, to] = [rows[0]!.line.baseline, rows.at(-1)!.line.baseline];
  const isAmong = ({ line }: Row) => line.baseline > from && line.baseline < to;
  return edges.length > 1 &&
    edges.length === Math.max(a.edges.length, b.edges.length) &&
    !isLevel &&
    FEWEST_PLAIN * others.length < several.length &&
    !all.some(other => other !== a && other.rows.some(isAmong))
    ? { rows, edges }
    : undefined;
}

const hasCells = ({ segments }: Row) => segments.length > 1;

/** Nothing if the row doesn't belong to the table. */
function edgesWith({ rows, edges }: Table, row: Row): Span[] | undefined {
  const last = rows.at(-1)!;
  if (!hasCells(row)) {
    // One line across the columns is a heading among the rows, several are the text below.
    return rows.some(hasCells) && (isPlain(row, edges) || isPlain(last, edges)) ? edges : undefined;
  }
  if (isPlain(row, edges) && gapsOf(row).every(gap => edges.some(edge => holds(gap, edge)))) return edges;
  const all = [...rows, row];
  const found = edgesOf(all);
  const fullest = Math.max(...all.map(({ segments }) => segments.length));
  return found.length < fullest || all.filter(hasCells).every(own => isPlain(own, found)) ? found : undefined;
}

const holds = (a: Span, b: Span) => a.start <= b.start && a.end >= b.end;
/** No cell reaches over several columns. */
const isPlain = ({ segments }: Row, edges: Span[]) => !segments.some(segment => edges.some(edge => holds(segment, edge)));

const gapsOf = ({ segments }: Row): Span[] =>
  segments.slice(1).map(({ start }, at) => ({ start: segments[at]!.end, end: start }));

/** As few as part all neighbours: a cell may stand anywhere in its column, such as a centred head. */
function edgesOf(rows: Row[]): Span[] {
  const gaps = [...rows.flatMap(gapsOf), ...gapsOfFigures(rows)].sort((a, b) => a.end - b.end);
  const edges: Span[] = [];
  for (const { start, end } of gaps) {
    if (start < (edges.at(-1)?.end ?? -Infinity)) continue;
    const shared = gaps.filter(gap => gap.start < end && gap.end >= end);
    edges.push({ start: Math.max(...shared.map(gap => gap.start)), end });
  }
  return edges;
}

/** Figures of one column line up, so those that don't are of two, though no row may have both. A head such as "2023" may stand anywhere. */
function gapsOfFigures(rows: Row[]): Span[] {
  const body = rows.filter(hasCells).slice(1);
  const figures = body.flatMap(({ segments }) => segments.filter(segment => FIGURE.test(textOf(segment))));
  const marks = body.flatMap(({ segments }) => segments.slice(1).filter(segment => MARK.test(textOf(segment))));
  return [figures, marks].flatMap(gapsOfAligned);
}

function gapsOfAligned(cells: Segment[]): Span[] {
  const columns: Span[] = [];
  for (const cell of cells.sort((a, b) => a.start - b.start)) {
    const last = columns.at(-1);
    if (last && cell.start < last.end) columns.splice(-1, 1, spanAround([last, cell]));
    else columns.push(cell);
  }
  return columns.slice(1).map(({ start }, at) => ({ start: columns[at]!.end, end: start }));
}

/** Whether the gaps within lines are those of a table: in most of its rows each cell has a column of its own. */
function isOfCells({ edges, rows }: Table): boolean {
  const several = rows.filter(hasCells);
  const plain = several.filter(row => isPlain(row, edges));
  const isList = edges.length === 1 && several.every(({ segments }) => MARKER.test(textOf(segments[0]!)));
  return plain.length > 1 && 2 * plain.length >= several.length && !isList;
}

function cellsOf(table: Table, blanks: Blanks): Pick<CellTable, 'rows' | 'columns'> {
  const all = table.rows.flatMap(({ segments }) => segments);
  const rows = table.rows.map((row): Row => {
    return { ...row, segments: row.segments.flatMap(segment => partedByColumns(segment, table.edges, row.line, blanks, all)) };
  });
  const edges = edgesOf(rows);
  const isReversed = rows.reduce((lean, { line: { letters } }) => lean + letters.left - letters.right, 0) > 0;
  const cells = rows.map(({ segments }): Cell[] => {
    const isBefore = isReversed ? isRightOf : isLeftOf;
    return (isReversed ? segments.toReversed() : segments).map(segment => ({
      ...segment,
      column: edges.filter(edge => isBefore(edge, segment)).length,
      span: 1 + edges.filter(edge => holds(segment, edge)).length,
    }));
  });
  return { rows: cells, columns: edges.length + 1 };
}

/** The room between columns is that between most of their cells. Others reach into it, and a narrow head may lie within. */
const isLeftOf = (edge: Span, cell: Span) => (holds(edge, cell) ? middleOf(edge) < middleOf(cell) : edge.start <= cell.start);
const isRightOf = (edge: Span, cell: Span) => (holds(edge, cell) ? middleOf(edge) > middleOf(cell) : edge.end >= cell.end);

/** Where a row's cells stand so close that they read as one text, the columns of the others part them: all that it covers, or none. */
function partedByColumns(segment: Segment, edges: Span[], line: RowPlace, blanks: Blanks, all: Segment[]): Segment[] {
  const gaps = segment.words.slice(1).map((word, at) => widthOf(gapBetween(segment.words[at]!, word)) / line.size);
  // The words of a text may be stretched to its column.
  const stretched = gaps.length > 1 ? Math.min(gaps.sort((a, b) => a - b)[(gaps.length - 1) >> 2]!, WIDEST_BLANK) : 0;
  const widest = (Math.max(blankOf(line, blanks), stretched) + WIDER / 2) * line.size;
  const covered = edges.filter(edge => holds(segment, edge));
  const parts: PlacedWord[][] = [];
  const met = new Set<Span>();
  let areAligned = false;
  for (const word of segment.words) {
    const before = parts.at(-1)?.at(-1);
    const gap = before && gapBetween(before, word);
    const edgesWithin = gap ? covered.filter(edge => overlap(edge, gap)) : [];
    const areFigures = before && FIGURE.test(word.text) && (isOfFigures(segment.words) || FIGURE.test(before.text));
    const isApart = gap && (areFigures || (blanks.areDrawn && word.isApart) || widthOf(gap) > widest);
    // Two heads may stand no farther apart than words: the first ends where the cells of its column do.
    const endsColumn = !isApart && edgesWithin.length > 0 && countEndingAt(before!.end, all, line) >= FEWEST_ALIGNED;
    areAligned ||= endsColumn;
    if (!before || (edgesWithin.length && (isApart || endsColumn))) {
      parts.push([word]);
      for (const edge of edgesWithin) met.add(edge);
    } else parts.at(-1)!.push(word);
  }
  const isBetween = !areAligned && segment.words.some(word => covered.some(edge => holds(edge, word)));
  return met.size === covered.length && !isBetween && !isMixed(line)
    ? parts.map(segmentOf).sort((a, b) => a.start - b.start)
    : [segment];
}

const countEndingAt = (end: number, segments: Segment[], { size }: RowPlace) =>
  segments.filter(other => Math.abs(other.end - end) < SAME_END * size).length;
