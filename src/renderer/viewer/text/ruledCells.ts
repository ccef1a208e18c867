// The tables among a page's lines where the page draws cells: an entry of several lines is one, wherever its lines stand.
import type { RuledTable } from '../../../shared/operations/core';
import { LINES_OF_MAP, tablesWithEntries } from '../../../shared/text/tablesWithEntries';
import { FIGURE, runAlike, spanAround, type Cell, type RowPlace, type Span } from '../../../shared/text/tableCells';
import { readingOrder } from '../../../shared/text/readingOrder';
import { withWholeEntries } from '../../../shared/text/wholeEntries';
import type { CopiedTable } from './copiedTable';
import { withBoxesJoined } from './joinedBoxes';
import { withLabelledEntries } from './labelledEntries';
import { isOfRows, tablesOfRows } from './levelCells';

type Lines = readonly (RowPlace | undefined)[];
type RuledCell = RuledTable['cells'][number];

/** What stands in a cell. */
interface Entry {
  cell: RuledCell;
  words: Cell['words'];
  /** Their numbers. */
  lines: number[];
}

/** In the letters' size: how far above the baseline their middle is. */
const MIDDLE = 0.3;
/** In the letters' size. */
const LEVEL = 0.2;
/** In the letters' size: a raised figure stands less far above its word. */
const NEXT_LINE = 0.6;
/** In the letters' size: between two cells there is more room, unless they hold just a letter or two. */
const BLANK = 0.4;
/** Cells with more lines are parts of a form or of a page. */
const MOST_LINES = 6;
/** So many lines of so many words, on average, are running text in a frame. */
const [LINES_OF_TEXT, WORDS_OF_TEXT] = [4, 10];
/** Two such cells side by side may hold several rows, where only the columns are ruled. */
const LINES_OF_ROWS = 3;
/** Of the lines of an entry that runs on, so many end where its cell does. Rows end anywhere. */
const SHARE_OF_FULL = 1 / 3;
/** In a timetable, many rows have such cells, none with an amount in each line. */
const ROWS_OF_LESSONS = 3;
const FEWEST_HOURS = 4;
/** As in a timetable: many of its cells are empty. */
const COLUMNS_OF_PLAN = 4;
/** Where lines part the rows: fewer are labels and what they name. */
const COLUMNS_OF_ROWS = 3;
/** Of the lines beside a list of figures. */
const MOSTLY = 0.8;
const HOUR = /^\d{1,2}[:.]\d\d/;
/** Of the cells in a column. In a timetable, the lines of a double lesson may happen to stand level with the lessons beside it. */
const SHARE_OF_ROWS = 1 / 4;
const ROWS_OF_GRID = 3;
/** Of a full grid's cells. The others are heads above several columns. */
const SHARE_OF_SINGLE = 0.6;
/** As in "Total ........ 12": the columns of such a form aren't all ruled. */
const LEADER_WITHIN = /(\.\s?){4}\s*[\p{L}\p{N}]/u;

/** Text that stands beside the cells of a form is cut by their rows. A table may have one entry that is cut so. */
const MOST_RUNNING_ON = 1;
/** Several words, unlike a list of units. */
const BEGINS_WITHIN = /^\p{Ll}+ \S/u;
const ENDS_WITHIN = /\S+ \S+ \S*[\p{L},]$/u;

const textOf = ({ words }: Entry) => words.map(({ text }) => text).join(' ');

/** All lines are in them, as those of `tablesOfCells`. */
export function tablesToCopy(lines: Lines, ruled: readonly RuledTable[]): CopiedTable[] {
  const order = readingOrder(lines);
  if (!order) return tablesInOrder(lines, ruled);
  const tables = tablesInOrder(
    order.map(at => lines[at]),
    ruled,
  );
  const asOnPage = (cell: Cell): Cell => ({ ...cell, words: cell.words.map(word => ({ ...word, line: order[word.line]! })) });
  return tables.map(table => ({ ...table, rows: table.rows.map(row => row.map(asOnPage)) }));
}

function tablesInOrder(drawn: Lines, ruled: readonly RuledTable[]): CopiedTable[] {
  const lines = inBoxes(drawn, ruled);
  const tables = ruledTables(lines, ruled);
  const taken = new Set(tables.flatMap(({ own }) => own));
  const others = tablesWithEntries(lines)(lines.map((line, at) => (taken.has(at) ? undefined : line)));
  const whole = others.map(table => (table.hasColumns ? withWholeEntries(table, lines) : table));
  const copied = withLabelledEntries(whole, lines);
  for (const { first, table } of tables) {
    const isLater = ({ rows }: CopiedTable) => rows.flat().every(({ words }) => words.every(({ line }) => line > first));
    const next = copied.findIndex(isLater);
    copied.splice(next < 0 ? copied.length : next, 0, table);
  }
  return copied;
}

/** Also where a form's cells make no table, none of its entries goes on in the next one. */
function inBoxes(lines: Lines, ruled: readonly RuledTable[]): Lines {
  const boxes = ruled.flatMap(({ cells }) => cells.map(({ bbox }) => bbox));
  return lines.map(line => {
    if (!line || line.direction[0] < 0.999) return line;
    const y = line.baseline - MIDDLE * line.size;
    const isIn = ([x0, y0, x1, y1]: RuledCell['bbox']) => line.start >= x0 && line.start <= x1 && y >= y0 && y <= y1;
    const box = boxes.findIndex(isIn);
    return box < 0 ? line : { ...line, box };
  });
}

/** Whose cells a drag takes. Among the thousand labels of a map, to find those that aren't drawn takes a second. */
export const tablesToSelect = (lines: Lines, ruled: readonly RuledTable[]): CopiedTable[] =>
  lines.length > LINES_OF_MAP ? ruledTables(lines, ruled).map(({ table }) => table) : tablesToCopy(lines, ruled);

/** Those that the page draws with lines, as they follow each other. */
export function ruledTables(lines: Lines, ruled: readonly RuledTable[]): { first: number; own: number[]; table: CopiedTable }[] {
  const taken = new Set<number>();
  const tables: ReturnType<typeof ruledTables> = [];
  // A table may stand in the cell of another one, which is then no more than its frame.
  const direction = mainDirection(lines);
  const found = withBoxesJoined(ruled).flatMap(drawn => {
    const hasRows = isOfRows(drawn);
    return (hasRows ? tablesOfRows(drawn, lines) : [drawn]).map(own => {
      const table = turned(own, direction);
      const entries = withUnruledHeads(withUnruledRows(entriesIn(table, lines, direction), lines), table, lines);
      return { table, entries, hasRows };
    });
  });
  found.sort((a, b) => a.entries.length - b.entries.length);
  for (const { table, entries, hasRows } of found) {
    if (!(hasRows ? isTableOfRows(entries, lines) : isFullGrid(table, entries, lines) || isTable(entries, lines))) continue;
    entries.push(...uprightIn(table, entries, lines, direction));
    const own = entries.flatMap(entry => entry.lines);
    if (own.some(line => taken.has(line))) continue;
    for (const line of own) taken.add(line);
    tables.push({ first: Math.min(...own), own, table: tableOf(entries, lines) });
  }
  return tables.filter(({ table }) => !isNamedBeside(table, lines, taken)).sort((a, b) => a.first - b.first);
}

/** Only its figures have drawn cells, and the names of its rows stand outside. Text of a column beside it runs on. */
function isNamedBeside({ rows }: CopiedTable, lines: Lines, taken: ReadonlySet<number>): boolean {
  const others = lines.filter((line, at): line is RowPlace => !taken.has(at) && /\p{L}{2}/u.test(line?.text ?? ''));
  const isNamed = (row: Cell[]) => {
    const own = row.flatMap(({ words }) => words.map(({ line }) => lines[line]!));
    const first = own[0]!;
    return (
      own.every(line => isLevel(first, line)) &&
      others.some(other => runAlike(first, other) && isLevel(first, other) && other.end < row[0]!.start)
    );
  };
  return rows.slice(1).every(isNamed);
}

const isLevel = (a: RowPlace, b: RowPlace) => Math.abs(a.baseline - b.baseline) < LEVEL * Math.max(a.size, b.size);

/** The way that most of the page's lines run, where it is along an edge of the page. */
function mainDirection(lines: Lines): RowPlace['direction'] {
  const countOf = ([dx, dy]: RowPlace['direction']) =>
    lines.filter(line => line && line.direction[0] * dx + line.direction[1] * dy > 0.999).length;
  const ways: RowPlace['direction'][] = [
    [1, 0],
    [0, 1],
    [-1, 0],
    [0, -1],
  ];
  return ways.reduce((most, way) => (countOf(way) > countOf(most) ? way : most));
}

/** As who reads the lines sees it: a wide table may lie on its side. */
function turned({ cells }: RuledTable, [dx, dy]: RowPlace['direction']): RuledTable {
  const before = (at: number, span: number) => -(at + span);
  const seen = cells.map(({ row, col, rowSpan, colSpan, bbox: [x0, y0, x1, y1] }): RuledCell => {
    const [along, across] = [
      [x0 * dx + y0 * dy, x1 * dx + y1 * dy],
      [y0 * dx - x0 * dy, y1 * dx - x1 * dy],
    ];
    const bbox: RuledCell['bbox'] = [Math.min(...along), Math.min(...across), Math.max(...along), Math.max(...across)];
    if (dx) {
      const place = dx > 0 ? { row, col } : { row: before(row, rowSpan), col: before(col, colSpan) };
      return { ...place, rowSpan, colSpan, bbox };
    }
    const place = dy > 0 ? { row: before(col, colSpan), col: row } : { row: col, col: before(row, rowSpan) };
    return { ...place, rowSpan: colSpan, colSpan: rowSpan, bbox };
  });
  return { cells: seen.sort((a, b) => a.row - b.row || a.col - b.col) };
}

/** None where a line runs across the table's edge. */
function entriesIn({ cells }: RuledTable, lines: Lines, [dx, dy]: RowPlace['direction']): Entry[] {
  const entries = new Map<RuledCell, Entry>();
  const parting = partingEdges(cells, lines);
  for (const [at, line] of lines.entries()) {
    if (!line?.words.length || line.direction[0] * dx + line.direction[1] * dy < 0.999) continue;
    const y = line.baseline - MIDDLE * line.size;
    const level = cells.filter(({ bbox }) => y >= bbox[1] && y <= bbox[3]);
    const holders: (RuledCell | undefined)[] = [];
    for (const [index, { start, end, isApart }] of line.words.entries()) {
      // An entry may run on over the next cell.
      const before = line.words[index - 1];
      const isClose = !isApart && before !== undefined && Math.abs(start - before.end) < BLANK * line.size;
      const runsOn = isClose && !parting.some(x => liesBetween(x, before, { start, end }));
      const holder = level.find(({ bbox }) => (start + end) / 2 >= bbox[0] && (start + end) / 2 <= bbox[2]);
      // An entry may run out of the table.
      const last = !holder && holders.at(-1) ? level.reduce((a, b) => (b.bbox[2] > a.bbox[2] ? b : a)) : undefined;
      const runsOut = last !== undefined && end > last.bbox[2];
      if ((holder || runsOut) && runsOn) holders.push(holders.at(-1));
      else holders.push(runsOut && start < last.bbox[2] ? last : holder);
    }
    if (!holders.some(Boolean)) continue;
    for (const [index, cell] of holders.entries()) {
      if (!cell) return [];
      const entry: Entry = entries.get(cell) ?? { cell, words: [], lines: [] };
      entries.set(cell, entry);
      entry.words.push({ ...line.words[index]!, line: at, beginsCell: false });
      if (entry.lines.at(-1) !== at) entry.lines.push(at);
    }
  }
  return cells.flatMap(cell => {
    const entry = entries.get(cell);
    return entry ? asRead(entry, lines) : [];
  });
}

/** What runs up or down in a high cell that holds nothing else, as the days beside a timetable's lessons. */
function uprightIn({ cells }: RuledTable, entries: Entry[], lines: Lines, [dx, dy]: RowPlace['direction']): Entry[] {
  const upright = lines.flatMap((line, at) => {
    if (!line?.words.length || Math.abs(line.direction[0] * dx + line.direction[1] * dy) > 0.001) return [];
    const turn = line.direction[0] * dy - line.direction[1] * dx;
    // Where its middle is, along the other lines and across them.
    return { at, words: line.words, x: turn * line.baseline, y: (-turn * (line.start + line.end)) / 2 };
  });
  const free = cells.filter(cell => cell.rowSpan > 1 && !entries.some(entry => entry.cell === cell));
  return free.flatMap(cell => {
    const [start, top, end, bottom] = cell.bbox;
    const own = upright.filter(({ x, y }) => x > start && x < end && y > top && y < bottom);
    const words = own.flatMap(({ at, words }) => words.map(word => ({ ...word, start, end, line: at, beginsCell: false })));
    return own.length ? { cell, words, lines: own.map(({ at }) => at) } : [];
  });
}

/** Title blocks draw the label of a cell after its value, and a part of a number before it. */
function asRead({ cell, words, lines: own }: Entry, lines: Lines): Entry {
  const read = own.toSorted((first, second) => {
    const [a, b] = [lines[first]!, lines[second]!];
    const below = a.baseline - b.baseline;
    if (Math.abs(below) > NEXT_LINE * Math.max(a.size, b.size)) return below;
    return a.letters.left > a.letters.right ? b.start - a.start : a.start - b.start;
  });
  const places = new Map(read.map((line, place) => [line, place]));
  return { cell, words: words.toSorted((a, b) => places.get(a.line)! - places.get(b.line)!), lines: read };
}

const rowsOf = (entries: Entry[]) =>
  [...new Set(entries.map(({ cell }) => cell.row))].map(row => entries.filter(({ cell }) => cell.row === row));

/** Most of its cells are drawn one by one: then each is an entry, whatever it holds. */
function isFullGrid({ cells }: RuledTable, entries: Entry[], lines: Lines): boolean {
  const [rows, columns] = [new Set(cells.map(({ row }) => row)).size, new Set(cells.map(({ col }) => col)).size];
  const single = cells.filter(({ rowSpan, colSpan }) => rowSpan === 1 && colSpan === 1).length;
  const several = rowsOf(entries).filter(row => row.length > 1).length;
  return (
    rows >= ROWS_OF_GRID &&
    columns >= COLUMNS_OF_ROWS &&
    single >= SHARE_OF_SINGLE * rows * columns &&
    several >= ROWS_OF_GRID &&
    2 * several > rowsOf(entries).length &&
    entries.filter(entry => runsOn(entry, entries)).length <= MOST_RUNNING_ON &&
    !holdLists(rowsOf(entries)) &&
    !hasColumnOfRows(entries, lines)
  );
}

/** Where most columns are as narrow as their entries: edges that lie between two words in most rows, and within few. No entry runs on there. */
function partingEdges(cells: RuledCell[], lines: Lines): number[] {
  const [top, bottom] = [Math.min(...cells.map(({ bbox }) => bbox[1])), Math.max(...cells.map(({ bbox }) => bbox[3]))];
  const rows = new Set(cells.map(({ row }) => row)).size;
  const isInside = (line: RowPlace | undefined): line is RowPlace =>
    line !== undefined && line.direction[0] > 0.999 && line.baseline > top && line.baseline < bottom;
  const inside = lines.filter(isInside);
  const edges = [...new Set(cells.map(({ bbox }) => bbox[0]))];
  const parting = edges.filter(x => {
    const parted = inside.filter(({ words }) => words.some((word, at) => at > 0 && liesBetween(x, words[at - 1]!, word)));
    const crossed = inside.filter(({ words }) => words.some(({ start, end }) => start < x - 1 && end > x + 1));
    return parted.length >= Math.max(ROWS_OF_GRID, rows / 2) && parted.length >= 2 * crossed.length;
  });
  return 2 * parting.length > edges.length ? parting : [];
}

const liesBetween = (x: number, before: Span, word: Span) => x > before.end - 1 && x < word.start + 1;

/** In lines. Figures side by side are one: not each column may be ruled. */
function heightOf(entry: Entry, lines: Lines): number {
  const { lines: own } = entry;
  if (!textsIn(entry).every(text => FIGURE.test(text))) return own.length;
  return own.filter((at, place) => !place || !isLevel(lines[own[place - 1]!]!, lines[at]!)).length;
}

/** And not a form, a frame, or columns whose rows aren't ruled. */
function isTable(entries: Entry[], lines: Lines): boolean {
  const rows = rowsOf(entries);
  const high = rows.map(row => row.filter(entry => heightOf(entry, lines) >= LINES_OF_ROWS)).filter(row => row.length > 1);
  const areLessons = high.length >= ROWS_OF_LESSONS && !high.flat().some(isOfFigures);
  return (
    rows.filter(row => row.length > 1).length > 1 &&
    entries.filter(entry => runsOn(entry, entries)).length <= MOST_RUNNING_ON &&
    (areOfText(rows, lines) ||
      ((high.length === 0 || areLessons) && !entries.some(entry => heightOf(entry, lines) > MOST_LINES || isText(entry)))) &&
    !entries.some(entry => LEADER_WITHIN.test(textOf(entry))) &&
    !hasColumnOfRows(entries, lines)
  );
}

/** Where each entry is one line, the text tells its rows too. Nothing may stand side by side in one. */
function isTableOfRows(entries: Entry[], lines: Lines): boolean {
  const areAbove = (own: number[]) => own.every((at, place) => !place || !isLevel(lines[own[place - 1]!]!, lines[at]!));
  return (
    areWhole(rowsOf(entries)) &&
    !holdLists(rowsOf(entries)) &&
    entries.some(({ lines: own }) => own.length > 1) &&
    entries.every(({ lines: own }) => areAbove(own))
  );
}

/** Most rows have an entry in each column, however long it is. */
function areWhole(rows: Entry[][]): boolean {
  const columns = new Set(rows.flat().map(({ cell }) => cell.col)).size;
  const whole = rows.filter(row => row.length === columns);
  const several = rows.filter(row => row.length > 1);
  const isSeen = columns >= COLUMNS_OF_ROWS || (columns > 1 && areDrawnApart(whole));
  return isSeen && whole.length >= ROWS_OF_GRID && 2 * whole.length > several.length;
}

/** Browsers draw what floats beside the text first, so that all labels of a form come before what they name. */
function areDrawnApart(rows: Entry[][]): boolean {
  const isApart = (row: Entry[]) => Math.abs(row[1]!.lines[0]! - row[0]!.lines.at(-1)!) > 1;
  return rows.every(row => row[0]!.lines.length === 1 && isApart(row));
}

/** Where figures stand side by side in several lines, only the columns are ruled, or only every second row has a ground. */
function holdLists(rows: Entry[][]): boolean {
  const areLists = (row: Entry[], fewest: number) =>
    row.filter(entry => entry.lines.length >= fewest && textsIn(entry).every(text => FIGURE.test(text))).length > 1;
  const areTwoRows = (row: Entry[]) => row.every(({ lines }) => lines.length === row[0]!.lines.length) && areLists(row, 2);
  return rows.some(row => areLists(row, LINES_OF_ROWS)) || 2 * rows.filter(areTwoRows).length > rows.length;
}

/** As in a list of steps or tasks: most rows have an entry in each column, unless these are many, and the long ones run on. */
function areOfText(rows: Entry[][], lines: Lines): boolean {
  const columns = new Set(rows.flat().map(({ cell }) => cell.col)).size;
  const isHigh = (entry: Entry) => entry.lines.length >= LINES_OF_ROWS;
  const whole = rows.filter(row => row.length === columns);
  const areWhole = whole.length > 1 && whole.length > rows.length / 2 && (columns > 2 || !rows.some(([name]) => isHigh(name!)));
  const isPlan = columns >= COLUMNS_OF_PLAN && !rows.flat().some(entry => entry.cell.colSpan > 1 && isText(entry));
  return (areWhole || isPlan) && runOnWithin(rows.slice(1).flat().filter(isHigh), lines);
}

/** Many of their lines end where the next word has no room. Lines of one word each, or of figures, are rows. */
function runOnWithin(entries: Entry[], lines: Lines): boolean {
  const isFull: boolean[] = [];
  for (const { cell, words, lines: own } of entries) {
    const parts = own.map(at => words.filter(({ line }) => line === at));
    if (parts.every(part => part.length === 1 || part.every(({ text }) => FIGURE.test(text)))) return false;
    for (const [at, [next]] of parts.slice(1).entries()) {
      const { start, end } = spanAround(parts[at]!);
      const { size } = lines[next!.line]!;
      const room = cell.bbox[2] - cell.bbox[0] - size - (end - start);
      isFull.push(BLANK * size + next!.end - next!.start > room);
    }
  }
  return isFull.filter(Boolean).length >= SHARE_OF_FULL * isFull.length;
}

const isText = ({ words, lines }: Entry) => lines.length >= LINES_OF_TEXT && words.length >= WORDS_OF_TEXT * lines.length;

function textsIn({ words, lines }: Entry): string[] {
  const texts = new Map<number, string>();
  for (const { line, text } of words) texts.set(line, texts.has(line) ? `${texts.get(line)} ${text}` : text);
  return lines.map(at => texts.get(at) ?? '');
}

function isOfFigures(entry: Entry): boolean {
  const texts = textsIn(entry);
  return texts.every(text => FIGURE.test(text)) && !texts.some(text => HOUR.test(text));
}

/** A sentence of the cell above goes on in it. */
function runsOn(entry: Entry, entries: Entry[]): boolean {
  const { row, col } = entry.cell;
  const above = entries.find(({ cell }) => cell.col === col && cell.row + cell.rowSpan === row);
  return above !== undefined && BEGINS_WITHIN.test(textOf(entry)) && ENDS_WITHIN.test(textOf(above));
}

function hasColumnOfRows(entries: Entry[], lines: Lines): boolean {
  const holding = entries.filter(entry => holdsRows(entry, entries, lines)).map(({ cell }) => cell.col);
  const countIn = (columns: number[], column: number) => columns.filter(other => other === column).length;
  const all = entries.map(({ cell }) => cell.col);
  return holding.some(column => countIn(holding, column) >= SHARE_OF_ROWS * countIn(all, column));
}

/** Each row beside a high cell has a line of its own in there. Cells as high as it are none of these rows. */
function holdsRows({ cell, lines: own }: Entry, entries: Entry[], lines: Lines): boolean {
  const isWithin = ({ row, rowSpan }: RuledCell) =>
    row >= cell.row && row < cell.row + cell.rowSpan && (row > cell.row || rowSpan < cell.rowSpan);
  const rows = rowsOf(entries.filter(other => isWithin(other.cell)));
  const isBeside = (row: Entry[]) =>
    row.some(entry => entry.lines.some(line => own.some(other => isLevel(lines[line]!, lines[other]!))));
  return rows.length > 1 && rows.every(isBeside);
}

/** No lines may part the heads: what stands far apart in one cell, each above a column of its own, is as many. */
function withUnruledHeads(entries: Entry[], { cells }: RuledTable, lines: Lines): Entry[] {
  const columnAt = (x: number) => Math.max(...cells.map(({ col, bbox }) => (bbox[0] <= x ? col : 0)));
  return entries.flatMap((entry): Entry[] => {
    const [first, ...others] = entry.lines.map(line => lines[line]!);
    if (entry.cell.colSpan === 1 || !others.every(line => isLevel(first!, line))) return [entry];
    const parts: Cell['words'][] = [];
    for (const word of entry.words.toSorted((a, b) => a.start - b.start)) {
      const last = parts.at(-1)?.at(-1);
      if (last && word.start - last.end < first!.size) parts.at(-1)!.push(word);
      else parts.push([word]);
    }
    const placed = parts.map((words): Entry => {
      const { start, end } = spanAround(words);
      const cell = { ...entry.cell, col: columnAt((start + end) / 2), colSpan: 1 };
      return { cell, words, lines: [...new Set(words.map(({ line }) => line))] };
    });
    return parts.length > 1 && new Set(placed.map(({ cell }) => cell.col)).size === parts.length ? placed : [entry];
  });
}

/** Nor each row: figures below each other in one cell are of as many rows, if what stands beside them is level with them. */
function withUnruledRows(entries: Entry[], lines: Lines): Entry[] {
  const figures = entries.filter(entry => isColumnOfFigures(entry, entries, lines)).flatMap(entry => entry.lines);
  if (!figures.length) return entries;
  const middleOf = (line: number) => lines[line]!.baseline - MIDDLE * lines[line]!.size;
  const tops = [...entries.map(({ cell }) => cell.bbox[1]), ...figures.map(line => lines[line]!.baseline - lines[line]!.size)];
  const edges = [...new Set(tops)];
  const rowAt = (y: number) => edges.filter(edge => edge <= y).length;
  return entries.flatMap(({ cell, words, lines: own }): Entry[] => {
    const isCut = own.some(line => figures.some(figure => isLevel(lines[line]!, lines[figure]!)));
    // One name may stand beside the middle of its rows.
    const [, top, , bottom] = cell.bbox;
    const beside = figures.map(middleOf).filter(y => y > top && y < bottom);
    const first = rowAt(beside.length ? Math.min(...beside) : top);
    const rowOf = (line: number) => (isCut ? rowAt(middleOf(line)) : first);
    return [...new Set(own.map(rowOf))].map(row => {
      const part = own.filter(line => rowOf(line) === row);
      return { cell: { ...cell, row, rowSpan: 1 }, words: words.filter(({ line }) => part.includes(line)), lines: part };
    });
  });
}

/** Each of which has a name level with it. People's shifts, and a lesson's beginning and end, are fewer. */
function isColumnOfFigures(entry: Entry, entries: Entry[], lines: Lines): boolean {
  const texts = textsIn(entry);
  const fewest = texts.every(text => HOUR.test(text)) ? FEWEST_HOURS : 2;
  if (heightOf(entry, lines) < fewest || !texts.every(text => FIGURE.test(text))) return false;
  const [first, last] = [lines[entry.lines[0]!]!, lines[entry.lines.at(-1)!]!];
  const others = entries.filter(({ cell }) => cell.col !== entry.cell.col).flatMap(other => other.lines.map(at => lines[at]!));
  const beside = others.filter(({ baseline }) => baseline > first.baseline - first.size && baseline < last.baseline + last.size);
  const level = beside.filter(line => entry.lines.some(own => isLevel(line, lines[own]!)));
  const named = entry.lines.filter(own => level.some(line => /\p{L}{2}/u.test(line.text) && isLevel(line, lines[own]!)));
  return level.length >= MOSTLY * beside.length && named.length >= MOSTLY * texts.length;
}

/** Not each column may be ruled: what stands level in several cells of one, with room between that no entry crosses, is of two. */
function withUnruledColumns(entries: Entry[]): Entry[] {
  return [...new Set(entries.map(({ cell }) => cell.col))].flatMap(col => {
    const column = entries.filter(({ cell }) => cell.col === col);
    const own = column.filter(({ cell }) => cell.colSpan === 1);
    const partsOf = ({ words, lines }: Entry) => lines.map(line => spanAround(words.filter(word => word.line === line)));
    const stretches: Span[] = [];
    for (const part of own.flatMap(partsOf).sort((a, b) => a.start - b.start)) {
      const last = stretches.at(-1);
      if (last && part.start < last.end) last.end = Math.max(last.end, part.end);
      else stretches.push({ ...part });
    }
    const wordsIn = ({ words }: Entry, { start, end }: Span) => words.filter(word => word.start >= start && word.end <= end);
    const isColumn = (stretch: Span) =>
      own.filter(entry => /[\p{L}\p{N}]/u.test(textOf({ ...entry, words: wordsIn(entry, stretch) }))).length > 1;
    // One may have nothing but its head, as "Min." where no value has a least.
    const isHeaded = (stretch: Span) => wordsIn(own[0]!, stretch).length > 0;
    const isWhole = stretches.every(isColumn) || (stretches.filter(isColumn).length > 1 && stretches.every(isHeaded));
    if (stretches.length < 2 || !isWhole) return column;
    const colSpan = 1 / stretches.length;
    return column.flatMap(entry =>
      own.includes(entry)
        ? stretches.flatMap((stretch, at): Entry[] => {
            const words = wordsIn(entry, stretch);
            const cell = { ...entry.cell, col: col + at * colSpan, colSpan };
            return words.length ? [{ cell, words, lines: [...new Set(words.map(({ line }) => line))] }] : [];
          })
        : entry,
    );
  });
}

function tableOf(whole: Entry[], lines: Lines): CopiedTable {
  const entries = withUnruledColumns(whole).sort((a, b) => a.cell.row - b.cell.row || a.cell.col - b.cell.col);
  // Cells that are empty in every row part nothing.
  const columns = [...new Set(entries.map(({ cell }) => cell.col))].sort((a, b) => a - b);
  const letters = entries.flatMap(entry => entry.lines.map(line => lines[line]!.letters));
  const isReversed = letters.reduce((lean, { left, right }) => lean + left - right, 0) > 0;
  const cellOf = ({ cell: { col, colSpan }, words }: Entry): Cell => {
    const column = columns.indexOf(col);
    const span = columns.filter(other => other >= col && other < col + colSpan).length;
    return { ...spanAround(words), words, span, column: isReversed ? columns.length - column - span : column };
  };
  const rows = rowsOf(entries).flatMap(row => {
    const cells = row.map(cellOf);
    const [cell] = cells;
    // What runs across most columns is a heading or a note, and no entry.
    if (cells.length > 1 || cell!.span === 1 || 2 * cell!.span < columns.length) return [cells];
    return row[0]!.lines.map(line => [{ ...cell!, words: cell!.words.filter(word => word.line === line) }]);
  });
  return { rows: isReversed ? rows.map(row => row.reverse()) : rows, columns: columns.length, isRuled: true };
}
