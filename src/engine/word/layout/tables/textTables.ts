// Takes the tables that a page's text shows by itself out of its lines, before these are read as paragraphs.
import { FIGURE, setApart, tablesOfCells, type Cell, type RowPlace, type Span } from '../../../../shared/text/tableCells';
import type { Box, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { boxAround, holdsCentre, inside, overlap } from '../../../base/boxes';
import { stretches } from '../../../base/groups';
import { largest, smallest, sum } from '../../../base/numbers';
import type { Rule } from '../../../drawn/drawing';
import { segments } from '../../../drawn/grid';
import { standLevel } from '../../measures/rows';
import { LETTER_OR_DIGIT, lineText, withSpaceBehind } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { ownedLines, type OwnedLine } from '../pageWork';
import { isPlainText, lineSize, remake, withLines, withOwnLeading } from '../paragraphs/lineMeasures';
import { runsBetween } from '../paragraphs/runCuts';

/**
 * One entry of a table. Columns count from 0, and a slot without text has no entry at all, so a
 * row may hold fewer entries than the table has columns.
 */
export interface TextCell {
  paragraph: WordParagraph;
  column: number;
  span: number;
}

export interface TextTable {
  rows: TextCell[][];
  columns: number;
}

// In text sizes.
const WIDEST_GAP = 1;
/**
 * How far from the table's box goesOnAround looks: 25 units for text of size 10.
 */
const FARTHEST_ROW = 2.5;
/**
 * How much the blanks of one line may differ: at size 10, gaps of 2.5 and 3.4 still pass as alike,
 * 2.5 and 3.6 do not.
 */
const UNEVEN = 0.1;
/** They never follow each other in one entry. */
const TWO_AMOUNTS = /\d[.,]\d{2} [-(+]?\d/;
/**
 * Four dots, with or without a blank behind each, or two ellipsis signs. They lead the eye to a
 * page number, so isTable refuses rows whose lines hold them.
 */
const LEADER = /(\.\s?){4}|…{2}/;

/** The shared answer, as far as a table is sure: other rows are told by their paragraphs. After this, no line needs its `drawn`. */
export function textTables(
  paragraphs: WordParagraph[],
  rules: Rule[],
  nextId: NextId,
): { tables: TextTable[]; rest: WordParagraph[] } {
  // Just the height is compared, not the place across the page: an upright line beside the text
  // counts as well.
  const upright = segments(rules, true);
  // Upright lines show the columns, or a box with text of its own.
  const isBoxed = ({ baseline }: WordLine) => upright.some(({ start, end }) => start < baseline && baseline < end);
  const plain = ownedLines(paragraphs.filter(isPlainText));
  const lines = plain.filter(({ line }) => !line.rtl && !line.runs.some(run => run.rtl) && !isBoxed(line));
  // These can't become entries, but they still count: a table whose box holds the centre of one of
  // them is dropped, as it would lie over foreign text.
  const others = plain.filter(owned => !lines.includes(owned));
  // Without any parts both readings below find nothing, and the paragraphs merely lose their
  // `drawn`.
  const parts = mayHoldTables(lines) ? lines.flatMap(partsOf) : [];
  // The same parts are read twice, in the order they were drawn and from the top down. The words
  // of a found cell name their part by its index, so the tables must stay with the very list they
  // were found in.
  const [drawn, level] = [inOrder(parts), inRows(parts)].map(all => ({ all, tables: tablesAmong(all, others) })) as [
    Found,
    Found,
  ];
  // Recognised statements are drawn in blocks of columns.
  const across = { ...level, tables: level.tables.filter(table => !areListsBesideOthers(table)) };
  // The reading whose tables hold more parts wins. At a tie, say 12 parts each, the drawn order is
  // kept.
  const { all, tables } = heldBy(across) > heldBy(drawn) ? across : drawn;
  // Whole lines are taken although cells are made of parts. No text is lost by this, because
  // isTable refuses a table that holds just some parts of a line.
  const taken = new Set(tables.flatMap(({ own }) => own.flat().flatMap(({ words }) => words.map(({ line }) => all[line]!.line))));
  const rest = paragraphs.flatMap(paragraph => {
    const lines = paragraph.lines.filter(line => !taken.has(line));
    if (lines.length === paragraph.lines.length) return paragraph;
    // Lines that no longer follow each other must not be joined: if the third of five lines is
    // taken, the first two and the last two become paragraphs of their own, with new ids.
    return stretches(lines, (line, above) => paragraph.lines.indexOf(line) === paragraph.lines.indexOf(above.at(-1)!) + 1).map(
      part => withOwnLeading(remake(paragraph, part, nextId())),
    );
  });
  return {
    tables: tables.map(({ own, columns }) => ({ columns, rows: entriesOf(own, all, nextId) })),
    rest: rest.map(paragraph => withLines(paragraph, line => ({ ...line, drawn: undefined }))),
  };
}

/**
 * The `line` of a cell's word is an index into `all`, not a line of the page; reordering `all`
 * would break every lookup.
 */
interface Found {
  all: PlacedPart[];
  tables: { own: Cell[][]; columns: number }[];
}

/**
 * Several words may name the same part, so the set is needed to count parts rather than words.
 */
const heldBy = ({ all, tables }: Found) => new Set(tables.flatMap(({ own }) => partsIn(own, all))).size;

function tablesAmong(all: PlacedPart[], others: OwnedLine[]): Found['tables'] {
  // Candidates without columns get no rows, which isTable refuses before boxOf is asked for a box
  // around nothing.
  const candidates = tablesOfCells(all.map(({ place }) => place))
    .map(({ rows, columns, hasColumns }) => ({ columns, own: hasColumns ? withoutTextAround(rows, columns) : [] }))
    .filter(({ own, columns }) => isTable(own, columns, all) && !holdsAny(boxOf(own, all), others));
  // Gathered from all candidates before the last filter, so that the entries of one table don't
  // count as loose text beside its neighbour.
  const known = new Set(candidates.flatMap(({ own }) => partsIn(own, all)));
  return candidates.filter(({ own }) => !goesOnAround(own, all, known));
}

/** Their columns repeat, as the names and pages of an index do. */
function areListsBesideOthers({ own, columns }: Found['tables'][number]): boolean {
  const kinds = Array.from({ length: columns }, (_, column) => {
    const cells = own.flat().filter(cell => cell.column === column);
    return 2 * cells.filter(cell => FIGURE.test(textOf(cell))).length > cells.length ? 'figures' : 'words';
  });
  // Two columns of words and figures, twice over, give "wordsfigureswordsfigures" and match. So do
  // two columns of words alone, while words, figures, figures do not.
  return /^(.+)\1+$/.test(kinds.join(''));
}

/**
 * Keeps the way back from the detection's answer to the line and paragraph that the text came
 * from.
 */
interface PlacedPart extends OwnedLine {
  place: RowPlace;
}

/** As far as a line's words stand close: the detection reads on across wide gaps. */
function partsOf({ line, paragraph }: OwnedLine): PlacedPart[] {
  const { baseline, drawn } = line;
  const size = lineSize(line);
  const blanksIn = (from: number, to: number) => drawn?.blanks.filter(x => x > from && x < to).length ?? 0;
  const parts: RowPlace['words'][] = [];
  for (const word of wordsOf(line)) {
    const last = parts.at(-1)?.at(-1);
    // At size 10 a gap of 9 keeps the words together and one of 10 parts them. A word that starts
    // left of the one before opens a new part too.
    if (last && word.start - last.end < WIDEST_GAP * size && word.start >= last.start) parts.at(-1)!.push(word);
    else parts.push([word]);
  }
  return parts.map(own => {
    // The first word has no blank before it and counts 0. The span is widened by a twentieth of
    // the size on both sides, so that blanks right at the edge of a word are counted.
    const apart = setApart(own.map(({ start }, at) => (at ? blanksIn(own[at - 1]!.end - size / 20, start + size / 20) : 0)));
    const words = own.map((word, at) => ({ ...word, isApart: apart[at]! }));
    const text = lineText(line).slice(words[0]!.from, words.at(-1)!.to);
    // All letters count to the right, since textTables has left out right-to-left lines.
    const letters = { left: 0, right: text.match(/\p{L}/gu)?.length ?? 0 };
    const [start, end] = [words[0]!.start, words.at(-1)!.end];
    return { line, paragraph, place: { start, end, text, direction: [1, 0], baseline, size, words, letters } };
  });
}

function wordsOf({ runs }: WordLine): RowPlace['words'] {
  const words: RowPlace['words'] = [];
  let [offset, isWithin] = [0, false];
  for (const { text, x0, x1, ...run } of runs) {
    // Places are used when there is one for every character; otherwise the run's width is shared
    // out evenly. In a run of 10 characters from 0 to 50, a word at index 4 then starts at 20.
    const xs = run.xs?.length === text.length ? run.xs : undefined;
    const placeAt = (at: number) => (xs ? (xs[at] ?? x1) : x0 + (at * (x1 - x0)) / text.length);
    for (const { 0: word, index } of text.matchAll(/\S+/g)) {
      const [from, to] = [offset + index, offset + index + word.length];
      const [start, end] = [placeAt(index), placeAt(index + word.length)];
      const last = words.at(-1);
      // A word may change its format halfway: if the last run ended without a blank and this one
      // starts without one, "12" and "34" become the single word "1234".
      if (last && isWithin && !index) Object.assign(last, { text: last.text + word, to, end: Math.max(last.end, end) });
      else words.push({ text: word, start, end, from, to, isApart: false });
    }
    offset += text.length;
    isWithin = /\S$/.test(text);
  }
  return words;
}

/** Most pages are running text, whose lines stand alone and whose blanks are alike: that is seen at once. */
function mayHoldTables(lines: OwnedLine[]): boolean {
  const fromTop = lines.map(({ line }) => line).sort((a, b) => a.baseline - b.baseline);
  const isUneven = (line: WordLine) => {
    let [least, most, blanks] = [Infinity, 0, 0];
    for (const { text, xs, x1 } of line.runs) {
      // Blanks that can't be measured count as uneven, so the full search decides.
      if (xs?.length !== text.length) return true;
      for (let at = text.indexOf(' '); at >= 0; at = text.indexOf(' ', at + 1)) {
        const gap = (xs[at + 1] ?? x1) - xs[at]!;
        [least, most, blanks] = [Math.min(least, gap), Math.max(most, gap), blanks + 1];
      }
    }
    const drawn = line.drawn?.blanks.length ?? 0;
    // A line without blanks gives minus infinity here and is even. Where some blanks were drawn
    // and others not, the line may hold gaps between cells.
    return most - least > UNEVEN * lineSize(line) || (drawn > 0 && drawn < blanks);
  };
  const isRow = (line: WordLine, at: number) =>
    (at > 0 && standLevel(line.baseline, fromTop[at - 1]!.baseline, lineSize(line))) || isUneven(line);
  // One such line is not enough, as a table needs two rows.
  return fromTop.filter(isRow).length > 1;
}

/** Row by row, as far as they were drawn so. Browsers draw a sign at the edge of a cell before all text. */
function inOrder(parts: PlacedPart[]): PlacedPart[] {
  const isLevel = ({ place }: PlacedPart, [first]: PlacedPart[]) => standLevel(place.baseline, first!.place.baseline, place.size);
  const isSign = ({ place }: PlacedPart) => !LETTER_OR_DIGIT.test(place.text);
  const drawn = parts.filter(part => !isSign(part)).sort((a, b) => (a.line.drawn?.z ?? 0) - (b.line.drawn?.z ?? 0));
  const rows = stretches(drawn, isLevel);
  for (const sign of parts.filter(isSign)) {
    // A sign joins a level row that has text to its right. Otherwise it becomes a row of its own,
    // behind the drawn ones.
    const row = rows.find(row => isLevel(sign, row) && row.some(({ place }) => place.start > sign.place.start));
    if (row) row.push(sign);
    else rows.push([sign]);
  }
  return rows.flatMap(row => row.sort((a, b) => a.place.start - b.place.start));
}

/** From the top of the page. */
function inRows(parts: PlacedPart[]): PlacedPart[] {
  const fromTop = parts.toSorted((a, b) => a.place.baseline - b.place.baseline);
  const rows = stretches(fromTop, ({ place }, [first]) => standLevel(place.baseline, first!.place.baseline, place.size));
  return rows.flatMap(row => row.sort((a, b) => a.place.start - b.place.start));
}

const middleOf = ({ start, end }: Span) => (start + end) / 2;
const textOf = ({ words }: Cell) => words.map(({ text }) => text).join(' ');

/** The line above the first row, and those below the last, may be text. */
function withoutTextAround(rows: Cell[][], columns: number): Cell[][] {
  const hasCells = (row: Cell[]) => row.length > 1;
  // If no row has two cells, the indexes are -1 and the slice is empty.
  const own = rows.slice(Math.max(0, rows.findIndex(hasCells)), rows.findLastIndex(hasCells) + 1);
  // Such as the legend of a chart, whose caption is followed by the table.
  return own[1]?.length === 1 && own[0]!.length < columns - 1 ? withoutTextAround(own.slice(2), columns) : own;
}

function isTable(rows: Cell[][], columns: number, lines: PlacedPart[]): boolean {
  if (columns < 2 || rows.filter(row => row.length > 1).length < 2) return false;
  const cells = rows.flat();
  const own = new Set(partsIn(rows, lines));
  const box = boxOf(rows, lines);
  const ownLines = new Set([...own].map(({ line }) => line));
  // What was drawn later belongs into the rows too, and no line may lose a part.
  const top = smallest([...ownLines].map(({ baseline }) => baseline));
  // The middle of a part decides, so one that merely reaches into the box from the side does not
  // count.
  const isWithin = ({ place }: PlacedPart) => place.baseline >= top && inside(box, middleOf(place), place.baseline);
  const isMissing = (part: PlacedPart) => ownLines.has(part.line) || isWithin(part);
  if (lines.some(part => !own.has(part) && isMissing(part))) return false;
  if (cells.some(({ words }) => LEADER.test(lineText(lines[words[0]!.line]!.line)))) return false;
  const uses = Array.from(
    { length: columns },
    (_, column) => cells.filter(cell => cell.column === column && cell.span === 1).length,
  );
  // Spanning entries fill no column here. Five rows of 4 columns need 12 single entries of 20, and
  // at least 2 in every column.
  const isFull = uses.every(count => count >= 2) && sum(uses) >= 0.6 * rows.length * columns;
  // Entries of several lines are told by their paragraphs, and so are headings among the rows.
  const isBelowFigure = ({ column }: Cell, at: number) => {
    // The nearest entry above in this column counts, even if rows between leave it empty.
    const above = rows.slice(0, at).flatMap(row => row.filter(cell => cell.column === column));
    return above.length > 0 && FIGURE.test(textOf(above.at(-1)!));
  };
  // A row without figures that is alone or leaves the first column empty looks like the second
  // line of an entry. One such row refuses the whole table, unless all its cells stand below
  // figures.
  const runsOn = (row: Cell[], at: number) =>
    at > 0 &&
    !row.some(cell => FIGURE.test(textOf(cell))) &&
    (row.length === 1 || row[0]!.column > 0) &&
    !row.every(cell => isBelowFigure(cell, at));
  if (rows.some(runsOn) || cells.some(cell => TWO_AMOUNTS.test(textOf(cell)))) return false;
  // Labels, contents and addresses stand in two columns as well.
  const values = cells.filter(({ column }) => column === 1);
  // Figures must be more than half: of 4 values, 2 are too few and 3 are enough.
  if (columns === 2 && 2 * values.filter(cell => FIGURE.test(textOf(cell))).length <= values.length) return false;
  return isFull;
}

const holdsAny = (box: Box, lines: OwnedLine[]) => lines.some(({ line }) => holdsCentre(box, line.bbox));

const partsIn = (rows: Cell[][], all: PlacedPart[]) => rows.flat().flatMap(({ words }) => words.map(({ line }) => all[line]!));

function boxOf(rows: Cell[][], all: PlacedPart[]): Box {
  // Top and bottom come from the lines, the sides from the cells. There must be at least one cell.
  const [, top, , bottom] = boxAround(partsIn(rows, all).map(({ line }) => line));
  const cells = rows.flat();
  return [smallest(cells.map(({ start }) => start)), top, largest(cells.map(({ end }) => end)), bottom];
}

/** Entries side by side just above or below that keep to no columns, such as heads of several lines: all are read together. */
function goesOnAround(rows: Cell[][], all: PlacedPart[], known: ReadonlySet<PlacedPart>): boolean {
  const box = boxOf(rows, all);
  const reach = FARTHEST_ROW * all[rows[0]![0]!.words[0]!.line]!.place.size;
  const free = all.filter(
    part =>
      !known.has(part) && LETTER_OR_DIGIT.test(part.place.text) && overlap(part.place.start, part.place.end, box[0], box[2]) > 0,
  );
  const above = free.filter(({ place }) => place.baseline <= box[1] + 1 && place.baseline > box[1] - reach);
  const below = free.filter(({ line }) => line.bbox[1] >= box[3] - 1 && line.bbox[1] < box[3] + reach);
  // Two parts on the same side are enough if one starts behind the end of the other; they need not
  // be level.
  return [above, below].some(side => side.some(({ place }) => side.some(other => other.place.start > place.end)));
}

function entriesOf(rows: Cell[][], all: PlacedPart[], nextId: NextId): TextCell[][] {
  return rows.map(row =>
    row.map((cell): TextCell => {
      const made = remake(all[cell.words[0]!.line]!.paragraph, [lineOf(cell, all)], nextId());
      // These described the place in the old paragraph. The alignment is found anew for the whole
      // column when the table is built.
      const paragraph: WordParagraph = { ...made, align: 'left', tabs: undefined, hang: undefined, numberStop: undefined };
      return { paragraph, column: cell.column, span: cell.span };
    }),
  );
}

function lineOf({ words, start, end }: Cell, all: PlacedPart[]): WordLine {
  // An entry may join parts of several lines; the first one gives the new line its remaining
  // properties.
  const numbers = [...new Set(words.map(({ line }) => line))];
  const pieces = numbers.map(number => {
    const own = words.filter(({ line }) => line === number);
    return runsBetween(all[number]!.line, own[0]!.from, own.at(-1)!.to);
  });
  // Without the added blank, "Net" above "sales" would read "Netsales".
  const runs = pieces.flatMap((piece, at) => (at < pieces.length - 1 ? piece.with(-1, withSpaceBehind(piece.at(-1)!)) : piece));
  const line = all[numbers[0]!]!.line;
  const [, top, , bottom] = boxAround(numbers.map(number => all[number]!.line));
  return {
    ...line,
    softEnd: undefined,
    drawn: undefined,
    runs: runs.map(run => ({ ...run, x1: Math.min(run.x1, end) })),
    bbox: [start, top, end, bottom],
  };
}
