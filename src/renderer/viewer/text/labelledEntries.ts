// Labels and what they name, side by side without any lines, as in data sheets: "Brand: Supelco". Their further lines stand below them,
// in a spreadsheet too, and not among the labels.
import { areOfOneText } from '../../../shared/text/countedLines';
import { FIGURE, MARKER, spanAround, type Cell, type RowPlace, type Span } from '../../../shared/text/tableCells';
import { LINES_OF_MAP } from '../../../shared/text/tablesWithEntries';
import type { CopiedCell, CopiedTable } from './copiedTable';

type Lines = readonly (RowPlace | undefined)[];

interface Piece {
  cell: Cell;
  text: string;
  /** In which of the tables. */
  table: number;
  row: Cell[];
  first: RowPlace;
  last: RowPlace;
}

interface Line extends Piece {
  /** A bullet may stand before it. */
  all: Piece[];
}

interface Entry {
  label: Piece;
  value: Piece;
  /** Where its words begin, behind a colon. */
  start: number;
  /** The values of its block end below each other. */
  isAtRight?: true;
}

/** What goes on below an entry, each with the piece before it. */
interface Rest {
  labels: Piece[];
  values: Line[];
  /** As far as the values of the block reach. */
  room: Span;
}

const FEWEST_ENTRIES = 3;
/** Of a label. */
const MOST_LINES = 4;
/** Longer ones are the lines of a text. */
const [MOST_WORDS, USUAL_WORDS] = [7, 4];
const WORDS_OF_TEXT = 4;
/** Behind a shorter line, only what begins in a small letter goes on with it. */
const WORDS_OF_LINE = 6;
/** On average, unlike the names in a drawing. */
const WORDS_OF_VALUE = 2;
// In the letters' size.
const SAME_ROW = 0.2;
const SAME_START = 0.5;
const [FARTHEST_LINE, FARTHEST_PARAGRAPH] = [1.75, 3];
const BLANK = 0.3;
/** Of a value's further lines to its first: smaller ones are footnotes. */
const LEAST_SIZE = 0.9;

const COLON = /^:$/;
/** As in "Tel.: 2 44 66". */
const NAMES_ITSELF = /:\s+\S/;
const ENDS_IN_COLON = /:\s*$/;
/** Neither an address nor a telephone. */
const GOES_ON = /^\p{Ll}[^\d@]*$/u;

const isLabel = ({ text, cell }: Piece) =>
  /(\p{L})(?!\1)\p{L}/u.test(text) && !MARKER.test(text) && !NAMES_ITSELF.test(text) && cell.words.length <= MOST_WORDS;

export function withLabelledEntries(tables: CopiedTable[], lines: Lines): CopiedTable[] {
  if (lines.length > LINES_OF_MAP) return tables;
  const pieces = tables.flatMap(({ rows }, table) =>
    rows.flatMap(row =>
      row.map((cell): Piece => {
        const [first, last] = [lines[cell.words[0]!.line]!, lines[cell.words.at(-1)!.line]!];
        return { cell, text: cell.words.map(({ text }) => text).join(' '), table, row, first, last };
      }),
    ),
  );
  const levels = levelsOf(pieces);
  const rests = new Map<Entry, Rest>();
  const all = levels.flatMap(level => entryOn(level, lines));
  const fromLeft = blocksOf(all, ({ start }) => start).filter(own => areLabelled(own, levels));
  const others = all.filter(entry => !fromLeft.some(own => own.includes(entry)));
  const toRight = blocksOf(others, ({ value }) => value.cell.end).filter(own => areLabelled(own, levels));
  for (const entries of [...fromLeft, ...toRight.map(own => own.map(entry => ({ ...entry, isAtRight: true as const })))]) {
    const own = restsOf(entries, levels, lines);
    const values = [...entries.map(({ value }) => value), ...[...own.values()].flatMap(rest => rest.values)];
    const room = spanAround(values.map(({ cell }) => cell));
    for (const [entry, rest] of own) rests.set(entry, { ...rest, room });
  }
  return rests.size ? withRests(tables, rests) : tables;
}

/** From the top, and each from the left to the right. */
function levelsOf(pieces: Piece[]): Piece[][] {
  const levels: Piece[][] = [];
  const upright = pieces.filter(({ first }) => !first.letters.left && first.direction[0] > 0.999);
  for (const piece of upright.toSorted((a, b) => a.first.baseline - b.first.baseline)) {
    const above = levels.at(-1)?.[0];
    if (above && piece.first.baseline - above.first.baseline < SAME_ROW * piece.first.size) levels.at(-1)!.push(piece);
    else levels.push([piece]);
  }
  return levels.map(level => level.sort((a, b) => a.cell.start - b.cell.start));
}

/** A number may stand before its label, and a colon in a column of its own. */
function entryOn(level: Piece[], lines: Lines): Entry | [] {
  const [label, ...others] = MARKER.test(level[0]!.text) ? level.slice(1) : level;
  const value = COLON.test(others[0]?.text ?? '') ? others[1] : others[0];
  if (!label || !value || value !== level.at(-1) || !isLabel(label)) return [];
  if (value.row !== label.row && !isDrawnNext(label, value, lines)) return [];
  const start = value.cell.words.find(({ text }) => !COLON.test(text))?.start ?? value.cell.start;
  return { label, value, start };
}

/** Else they are lines of two columns. */
function isDrawnNext(label: Piece, value: Piece, lines: Lines): boolean {
  const between = lines.slice(lineOf(label) + 1, lineOf(value));
  const isOfLabel = (line: RowPlace | undefined) =>
    !line?.words.length ||
    (Math.abs(line.start - label.cell.start) < SAME_START * line.size &&
      line.baseline > label.first.baseline &&
      !NAMES_ITSELF.test(line.text));
  return lineOf(value) > lineOf(label) && between.length <= MOST_LINES && between.every(isOfLabel);
}

const lineOf = ({ cell }: Piece) => cell.words[0]!.line;

/** Those whose labels begin below each other, and whose values stand so, too. */
function blocksOf(entries: Entry[], edgeOf: (entry: Entry) => number): Entry[][] {
  const blocks: Entry[][] = [];
  for (const entry of entries) {
    const near = SAME_START * entry.label.first.size;
    const isAligned = ([first]: Entry[]) =>
      Math.abs(first!.label.cell.start - entry.label.cell.start) < near && Math.abs(edgeOf(first!) - edgeOf(entry)) < near;
    const block = blocks.find(isAligned);
    if (block) block.push(entry);
    else blocks.push([entry]);
  }
  return blocks;
}

function areLabelled(entries: Entry[], levels: Piece[][]): boolean {
  const [labels, values] = [entries.map(({ label }) => label), entries.map(({ value }) => value)];
  const wordsOf = (pieces: Piece[]) => pieces.reduce((sum, { cell }) => sum + cell.words.length, 0);
  const [top, foot] = [labels[0]!.first.baseline, labels.at(-1)!.first.baseline];
  // They are the last two columns of a table.
  const isNamed = ([first]: Piece[]) =>
    first!.first.baseline >= top &&
    first!.first.baseline <= foot &&
    !MARKER.test(first!.text) &&
    first!.cell.end < labels[0]!.cell.start;
  const figures = values.filter(({ text }) => FIGURE.test(text)).length;
  return (
    entries.length >= FEWEST_ENTRIES &&
    2 * figures < entries.length &&
    wordsOf(labels) <= USUAL_WORDS * entries.length &&
    wordsOf(values) >= WORDS_OF_VALUE * entries.length &&
    levels.filter(isNamed).length < 2 &&
    !areOfOneText(
      labels.map(({ text, cell }) => ({ text, left: cell.start, right: cell.end })),
      WORDS_OF_TEXT,
    )
  );
}

function restsOf(entries: Entry[], levels: Piece[][], lines: Lines): Map<Entry, Rest> {
  const rests = new Map<Entry, Rest>();
  const firstOn = new Map(entries.map(entry => [entry.label, entry]));
  let open: { entry: Entry; rest: Rest; baseline: number; drawn: Set<number> } | undefined;
  for (const level of levels) {
    const entry = level.map(piece => firstOn.get(piece)).find(Boolean);
    const { baseline, size } = level[0]!.first;
    const step = open ? (baseline - open.baseline) / size : Infinity;
    if (entry && !(open && step < FARTHEST_LINE && goOn(open, entry))) {
      open = {
        entry,
        rest: { labels: [], values: [], room: { start: 0, end: 0 } },
        baseline: lastOf([entry.label, entry.value]),
        drawn: new Set(linesOf([entry.label, entry.value])),
      };
      continue;
    }
    if (!open) continue;
    const { label, value, start, isAtRight } = open.entry;
    const isLabelled = Math.abs(level[0]!.cell.start - label.cell.start) < SAME_START * size && level[0]!.cell.end < start;
    const values = isLabelled ? level.slice(1) : level;
    const before = open.rest.labels.at(-1) ?? label;
    const isOfLabel = (piece: Piece) =>
      !NAMES_ITSELF.test(piece.text) &&
      ((!values.length && lineOf(piece) < lineOf(value)) || (goesOn(piece, label) && !ENDS_IN_COLON.test(before.text)));
    const isRest =
      step < (isLabelled ? FARTHEST_LINE : FARTHEST_PARAGRAPH) &&
      (!isLabelled || isOfLabel(level[0]!)) &&
      (!values.length || isDrawnBehind(values[0]!, open.drawn, lines)) &&
      values.every(({ last }) => last.size > LEAST_SIZE * value.last.size) &&
      (values.length < 2 || (values.length === 2 && MARKER.test(values[0]!.text))) &&
      (!isLabelled || !values.length || lineOf(level[0]!) < lineOf(value) || /^\p{Ll}/u.test(values[0]!.text)) &&
      values.every(({ cell }) =>
        isAtRight
          ? Math.abs(cell.end - value.cell.end) < SAME_START * size && cell.start > label.cell.end
          : cell.start > start - SAME_START * size,
      );
    if (!isRest) {
      open = undefined;
      continue;
    }
    if (isLabelled) open.rest.labels.push(level[0]!);
    if (values.length) open.rest.values.push({ ...values[0]!, cell: joined(values), last: values.at(-1)!.last, all: values });
    open.baseline = lastOf(level);
    for (const line of linesOf(level)) open.drawn.add(line);
    rests.set(open.entry, open.rest);
  }
  return rests;
}

/** Names of programs and the like are all in small letters. */
const goesOn = (piece: Piece, label: Piece) => GOES_ON.test(piece.text) && /^\p{Lu}/u.test(label.text);

/** What stands there but is drawn elsewhere is of another column. */
function isDrawnBehind(piece: Piece, drawn: Set<number>, lines: Lines): boolean {
  let before = lineOf(piece) - 1;
  while (before >= 0 && !lines[before]?.words.length) before--;
  return drawn.has(before);
}

const linesOf = (pieces: Piece[]) => pieces.flatMap(({ cell }) => cell.words.map(({ line }) => line));

const lastOf = (pieces: Piece[]) => Math.max(...pieces.map(({ last }) => last.baseline));

/** Both the label and what it names have a second line there. */
const goOn = ({ entry, rest }: { entry: Entry; rest: Rest }, { label, value }: Entry) =>
  GOES_ON.test(label.text) && /^\p{Ll}/u.test(value.text) && !ENDS_IN_COLON.test((rest.labels.at(-1) ?? entry.label).text);

function withRests(tables: CopiedTable[], rests: Map<Entry, Rest>): CopiedTable[] {
  /** A line ends there because the next word had no room. */
  const isFull = ({ cell, last }: Piece, next: Piece, room: Span, isAtRight?: true) => {
    const [word] = next.cell.words;
    if (next.first.baseline - last.baseline > FARTHEST_LINE * last.size) return false;
    if (cell.words.length < WORDS_OF_LINE && !/^\p{Ll}/u.test(next.text)) return false;
    const wanted = BLANK * last.size + word!.end - word!.start;
    return isAtRight ? cell.start - wanted < room.start : cell.end + wanted > room.end;
  };
  const used = new Set<Cell>();
  const taken = new Set<Cell>();
  const rowsOf = new Map<Cell, CopiedCell[][]>();
  const columns = tables.map(table => table.columns);
  for (const [{ label, value, isAtRight }, { labels, values, room }] of rests) {
    // Two blocks may meet.
    const further = [value, ...labels, ...values.flatMap(({ all }) => all)].map(({ cell }) => cell);
    if ([label.cell, ...further].some(cell => used.has(cell))) continue;
    for (const cell of [label.cell, ...further]) used.add(cell);
    for (const cell of further) taken.add(cell);
    const isApart = value.table !== label.table || value.cell.column <= label.cell.column;
    const column = isApart ? label.cell.column + label.cell.span : value.cell.column;
    columns[label.table] = Math.max(columns[label.table]!, column + 1);
    const rows: CopiedCell[][] = [];
    let before: Piece = value;
    let whole: Piece[] = [value];
    const close = () => rows.push([{ ...joined(whole), column, span: 1, ...(rows.length && { isBeside: true as const }) }]);
    for (const next of values) {
      if (isFull(before, next, room, isAtRight)) whole.push(next);
      else {
        close();
        whole = [next];
      }
      before = next;
    }
    close();
    rows[0]!.unshift({ ...joined([label, ...labels]), column: label.cell.column, span: label.cell.span });
    rowsOf.set(label.cell, rows);
  }
  const whole = tables.map(({ rows, ...table }, at) => ({
    ...table,
    columns: columns[at]!,
    rows: rows.flatMap((row): CopiedCell[][] => {
      const left = row.filter(cell => !taken.has(cell));
      const label = left.find(cell => rowsOf.has(cell));
      if (!label) return left.length ? [left] : [];
      const [first, ...others] = rowsOf.get(label)!;
      return [left.flatMap(cell => (cell === label ? first! : cell)).sort((a, b) => a.column - b.column), ...others];
    }),
  }));
  return whole.filter(({ rows }) => rows.length);
}

const joined = (pieces: Piece[]): Cell => ({
  ...pieces[0]!.cell,
  ...spanAround(pieces.map(({ cell }) => cell)),
  words: pieces.flatMap(({ cell }) => cell.words),
});
