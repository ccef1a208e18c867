// What a drag over a table takes that the page draws with lines: its cells row by row, in whatever order the file draws them.
import type { Cell } from '../../../shared/text/tableCells';
import type { CopiedTable } from './ruledCells';
import type { Caret, LineRange } from './textLines';

interface Place {
  row: number;
  cell: Cell;
  /** Nothing lies between it and the cell's first letter, or its last. */
  isAtStart: boolean;
  isAtEnd: boolean;
}

/** None where the two ends aren't in two columns of one table. */
export function cellsBetween(tables: readonly CopiedTable[], ends: readonly [Caret, Caret]): LineRange[] | undefined {
  for (const { rows } of tables) {
    const [first, last] = ends.flatMap(end => placeIn(rows, end) ?? []).sort(inOrder);
    if (!first || !last) continue;
    // Straight down a column, the order in which it is drawn tells whether its rows belong together.
    if (first.cell.column === last.cell.column) return undefined;
    const between = rows.slice(first.row, last.row + 1).flatMap((cells, at) =>
      cells.filter(cell => {
        const isBefore = at === 0 && (cell === first.cell ? first.isAtEnd : cell.column < first.cell.column);
        const isBehind = at === last.row - first.row && (cell === last.cell ? last.isAtStart : cell.column > last.cell.column);
        return !isBefore && !isBehind;
      }),
    );
    return between.length ? rangesOf(between) : undefined;
  }
  return undefined;
}

const inOrder = (one: Place, other: Place) => one.row - other.row || one.cell.column - other.cell.column;

function placeIn(rows: Cell[][], { line, offset }: Caret): Place | undefined {
  for (const [row, cells] of rows.entries()) {
    const own = cells.filter(({ words }) => words.some(word => word.line === line));
    const cell = own.find(({ words }) => words.some(word => word.line === line && word.to >= offset)) ?? own.at(-1);
    if (!cell) continue;
    const [start, end] = [cell.words[0]!, cell.words.at(-1)!];
    return {
      row,
      cell,
      isAtStart: start.line === line && offset <= start.from,
      isAtEnd: end.line === line && offset >= end.to,
    };
  }
  return undefined;
}

function rangesOf(cells: Cell[]): LineRange[] {
  const ranges = new Map<number, LineRange>();
  for (const { line, from, to } of cells.flatMap(({ words }) => words)) {
    const { start, end } = ranges.get(line) ?? { start: from, end: to };
    ranges.set(line, { line, start: Math.min(start, from), end: Math.max(end, to) });
  }
  return [...ranges.values()];
}
