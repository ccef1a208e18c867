// The rows of a table as a spreadsheet has them: an entry of several lines makes several rows on the page, which are one.
import { FIGURE, spanAround, type Cell, type CellTable, type RowPlace } from './tableCells';

// In the letters' size.
/** Figures may stand level with the middle of an entry of two lines. */
const OVERLAPPING = 0.8;
/** By so much the step to a new row is wider than that to an entry's next line. */
const WIDER_STEP = 0.1;

/** Fewer make no row of goods and sums, but a label and its value. */
const FEWEST_CELLS = 3;
/** Longer lines are text below the row. */
const MOST_WORDS = 10;
/** Neither a label, nor a letter of one that reads downwards, nor the next number of a form. */
const NEXT_LINE = /^(?!\(?(\p{N}+\p{L}?|\p{L})[.)]\s).*\p{L}{2}.*(?<!:)$/u;
/** Of the rows of goods. What stands below fewer names the rows that follow, as "Output at 6 V" does. */
const SHARE_OF_DETAILS = 1 / 4;
/** An amount, a time, a label or a number: nothing goes on below it. */
const COMPLETE = /^[\p{Sc}\s(+-]*\d[\d.,’' ]*[.,:]\d|:$|^\(?[\p{L}\p{N}]{1,4}[.)]$/u;

const textOf = ({ words }: Cell) => words.map(({ text }) => text).join(' ');
const isOfGoods = (row: Cell[]) => row.length >= FEWEST_CELLS && row.some(cell => FIGURE.test(textOf(cell)));
/** Words alone, below a row of goods. */
const isBelowGoods = (row: Cell[], above: Cell[] | undefined) =>
  above !== undefined && row.length === 1 && row[0]!.column > above[0]!.column && isOfGoods(above);
const holderOf = (row: Cell[], { column }: Cell) => row.find(own => own.column <= column && column < own.column + own.span);

export function withWholeEntries(table: CellTable, lines: readonly (RowPlace | undefined)[]): CellTable {
  const placeOf = (row: Cell[]) => lines[row.at(-1)!.words[0]!.line]!;
  const stepTo = (at: number) => {
    const [above, own] = [placeOf(table.rows[at - 1]!), placeOf(table.rows[at]!)];
    return (own.baseline - above.baseline) / own.size;
  };
  const stepsToGoods = table.rows.flatMap((row, at) => (at && isOfGoods(row) ? stepTo(at) : []));
  const closest = stepsToGoods.length && table.columns >= FEWEST_CELLS ? Math.min(...stepsToGoods) - WIDER_STEP : 0;
  const details = table.rows.filter((row, at) => isBelowGoods(row, table.rows[at - 1]));
  const areUsual = details.length > SHARE_OF_DETAILS * table.rows.filter(isOfGoods).length;

  /** A line is drawn between them. */
  const areParted = (above: Cell | undefined, { words }: Cell) =>
    above !== undefined && lines[above.words.at(-1)!.line]!.box !== lines[words[0]!.line]!.box;

  /** Between the lines of the entry above. */
  let within = Infinity;
  const isOneRow = (at: number, above: Cell[]) => {
    const [row, step] = [table.rows[at]!, stepTo(at)];
    if (step < OVERLAPPING) return !row.some(cell => holderOf(above, cell));
    if (isRestOfWords(row, above)) return true;
    // They are no row themselves, however far apart all lines stand.
    const isUsual = areUsual && isBelowGoods(row, above);
    if (!isUsual && row.some(cell => areParted(holderOf(above, cell), cell))) return false;
    const isDetail = isUsual || (isBelowGoods(row, above) && /^\p{Ll}/u.test(textOf(row[0]!)));
    const widest = Math.min(within + WIDER_STEP, isDetail ? closest + 2 * WIDER_STEP : closest);
    if (step >= widest || !goesOn(row, above, placeOf(row).size, within < Infinity)) return false;
    within = step;
    return true;
  };

  const rows: Cell[][] = [];
  for (const [at, row] of table.rows.entries()) {
    const above = rows.at(-1);
    if (above && isOneRow(at, above)) rows.splice(-1, 1, joined(above, row));
    else {
      rows.push(row);
      within = Infinity;
    }
  }
  return { ...table, rows };
}

/** What fills fewer columns, and goes on from words in each: with words, and later also with a date or the like. */
function goesOn(row: Cell[], above: Cell[], size: number, isLater: boolean): boolean {
  const isNextLine = (cell: Cell) => {
    const held = holderOf(above, cell);
    // It may be wider than its column.
    const isBelow = held && (cell.span === 1 || (cell.span === 2 && Math.abs(cell.start - held.start) < size / 2));
    const isText = NEXT_LINE.test(textOf(cell)) || (isLater && row.length === 1 && FIGURE.test(textOf(cell)));
    return isBelow && isText && cell.words.length <= MOST_WORDS && !COMPLETE.test(textOf(held));
  };
  return row.length < above.length && row.every(isNextLine);
}

/** "ha-" and below it "fif". */
function isRestOfWords(row: Cell[], above: Cell[]): boolean {
  const isRest = (cell: Cell) => {
    const held = holderOf(above, cell);
    return held && /\p{L}[-\u00ad\u2010]$/u.test(textOf(held)) && /^\p{Ll}/u.test(textOf(cell));
  };
  return row.length < above.length && row.every(isRest);
}

function joined(above: Cell[], row: Cell[]): Cell[] {
  const whole = above.map((held): Cell => {
    const own = row.filter(cell => holderOf([held], cell));
    return own.length ? { ...held, ...spanAround([held, ...own]), words: [held, ...own].flatMap(({ words }) => words) } : held;
  });
  return [...whole, ...row.filter(cell => !holderOf(above, cell))].sort((a, b) => a.column - b.column);
}
