// A page's lines as they are copied: with a tab between the cells of a table's row, and one for each cell before them that is
// empty, so that a spreadsheet gets each under its head.
import type { RuledTable } from '../../../shared/operations/core';
import { areOfOneText } from '../../../shared/text/countedLines';
import { SOFT_END, withoutSoftEnds } from '../../../shared/text/softEnds';
import { FIGURE, type Cell, type RowPlace } from '../../../shared/text/tableCells';
import { commonColumns } from './commonColumns';
import type { CopiedCell, CopiedTable } from './copiedTable';
import { tablesToCopy } from './ruledCells';
import type { LineRange } from './textLines';

const FEWEST_NUMBERED = 5;
/** The entries of a list are often shorter. */
const WORDS_OF_TEXT = 5;
/** So short a word has a hyphen of its own, as Russian heads for quantities do. */
const SHORT_WORD = /(?<!\p{L})(\p{L}{1,3}-)\u2028(?=\p{L}{2}(?!\p{L}))/gu;

/** Blanks that were typed to set a price apart: "Roast chicken          S/20". */
const TYPED_GAP = /(?<=\S) {4,}(?=(\p{Sc}|\p{Lu}\/)?\s?\d[\d.,]*\s?\p{Sc}?\s*$)/u;

const textToCopy = ({ text, copied }: RowPlace) => copied ?? text;

/** `lines` are all of the page, of which the ranges are copied. Other tables than the page's own hold at least these. */
export function copiedText(
  lines: readonly (RowPlace | undefined)[],
  ranges: readonly LineRange[],
  ruled: readonly RuledTable[] = [],
  tables: readonly CopiedTable[] = tablesToCopy(lines, ruled),
): string {
  const chosen = new Map(ranges.map(range => [range.line, range]));

  function textOf({ words }: Cell): string {
    const texts = [...new Set(words.map(({ line }) => line))].map(line => {
      const { start, end } = chosen.get(line) ?? { start: 0, end: 0 };
      const own = words.filter(word => word.line === line);
      return textToCopy(lines[line]!).slice(Math.max(start, own[0]!.from), Math.max(0, Math.min(end, own.at(-1)!.to)));
    });
    // A currency sign may stand far from its figure, and a bracket in a column of its own.
    return withoutSoftEnds(texts.filter(Boolean).join(SOFT_END).replace(SHORT_WORD, '$1'))
      .replace(/(\s)\s+/g, '$1')
      .replace(/ \)$/, ')');
  }

  function textsOf(cells: CopiedCell[]): { text: string; column: number; isBeside?: true }[] {
    const [cell, ...others] = cells;
    const range = chosen.get(cell!.words[0]!.line);
    const isOneLine = !others.length && cell!.words.every(({ line }) => line === cell!.words[0]!.line);
    if (isOneLine && range) {
      const text = textToCopy(lines[range.line]!).slice(range.start, range.end);
      return [{ text: text.replace(TYPED_GAP, '\t'), column: cell!.column, isBeside: cell!.isBeside }];
    }
    if (isOneLine) return [];
    return cells.map(own => ({ text: textOf(own), column: own.column, isBeside: own.isBeside })).filter(({ text }) => text);
  }

  /** Beside a label or a bullet, text runs on below itself. */
  const runsOn = (cells: { text: string; column: number; isBeside?: true }[], columns: number) =>
    cells.length === 1 && !cells[0]!.isBeside && (columns === 2 || !cells[0]!.column) && !FIGURE.test(cells[0]!.text);

  const isChosen = ({ rows }: CopiedTable) =>
    rows.some(row => row.some(({ words }) => words.some(({ line }) => chosen.has(line))));
  const copied = tables.filter(isChosen);
  const places = commonColumns(copied);
  const rows = copied
    .flatMap(({ rows, columns, isRuled }, at) =>
      // Somebody may want just the number.
      (ranges.length > 1 && !isRuled ? withoutLineNumbers(rows) : rows)
        .map(textsOf)
        .map(cells =>
          !isRuled && runsOn(cells, columns)
            ? [{ ...cells[0]!, column: 0 }]
            : cells.map(cell => ({ ...cell, column: places[at]![cell.column]! })),
        ),
    )
    .filter(cells => cells.length);
  const firstColumn = Math.min(...rows.map(([first]) => first!.column));
  const tabsBefore = (cells: { column: number }[], at: number) =>
    at ? Math.max(1, cells[at]!.column - cells[at - 1]!.column) : cells[0]!.column - firstColumn;
  return rows.map(cells => cells.map(({ text }, at) => '\t'.repeat(tabsBefore(cells, at)) + text).join('')).join('\n');
}

/** Bills and drafts count their lines. Whoever quotes them wants the sentences. */
function withoutLineNumbers(rows: Cell[][]): Cell[][] {
  const numbers = rows.map(([first, ...others]) => {
    const isNumber = others.length === 1 && first!.words.length === 1 && /^\d{1,4}$/.test(first!.words[0]!.text);
    return isNumber ? Number(first!.words[0]!.text) : NaN;
  });
  const isCounted = (at: number) => numbers[at]! === numbers[at - 1]! + 1 || numbers[at]! === numbers[at + 1]! - 1;
  const counted = rows.filter((_, at) => isCounted(at));
  const lines = counted.map(cells => {
    const { words, start, end } = cells.at(-1)!;
    return { text: words.map(({ text }) => text).join(' '), left: start, right: end };
  });
  const isText = counted.length >= FEWEST_NUMBERED && areOfOneText(lines, WORDS_OF_TEXT);
  return isText ? rows.map((cells, at) => (isCounted(at) ? cells.slice(1) : cells)) : rows;
}
