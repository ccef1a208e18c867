// Keeps the numbers of a form's lines beside their texts. Many forms draw one column around all numbers, and boxes for the amounts
// at the other side: only together do they show the rows.
import type { Box, WordCell, WordTable } from '../../../../shared/word/pageLayout';
import { holds, holdsCentre, meet, overlapY } from '../../../base/boxes';
import { neighbours } from '../../../base/groups';
import { isNear } from '../../../base/numbers';
import { freeLines, type PageWork } from '../pageWork';
import { wordsOf } from '../paragraphs/runCuts';

type Grid = Pick<WordTable, 'bbox' | 'xs' | 'ys' | 'cells'>;

const LINE_NUMBER = /^\d{1,3}[a-z]?[.)]?$/;
const FEWEST_NUMBERS = 3;
/** In points. */
const SAME_EDGE = 3;

/** Nothing but ascending numbers stand in it, each on a line of its own. */
function holdsLineNumbers(cell: Box, work: PageWork): boolean {
  const words = freeLines(work)
    .filter(({ line }) => meet(line.bbox, cell))
    .flatMap(({ line }) =>
      line.runs.flatMap(wordsOf).map(({ text, x0, x1 }) => ({ text, bbox: [x0, line.bbox[1], x1, line.bbox[3]] as Box })),
    )
    .filter(({ bbox }) => holdsCentre(cell, bbox))
    .sort((a, b) => a.bbox[1] - b.bbox[1]);
  return (
    words.length >= FEWEST_NUMBERS &&
    words.every(({ text }) => LINE_NUMBER.test(text)) &&
    neighbours(words).every(([above, below]) => parseInt(above.text) <= parseInt(below.text) && !overlapY(above.bbox, below.bbox))
  );
}

/** Whether `inner` has the boxes for the amounts of a table that has its numbers in one column. */
export function hasAmountsOf(inner: Grid, outer: Grid, work: PageWork): boolean {
  const isAtSide = inner !== outer && holds(outer.bbox, inner.bbox, SAME_EDGE) && isNear(inner.bbox[2], outer.bbox[2], SAME_EDGE);
  return (
    isAtSide &&
    outer.cells.some(({ bbox }) => overlapY(bbox, inner.bbox) > 0 && bbox[2] < inner.bbox[0] && holdsLineNumbers(bbox, work))
  );
}

/** A column of numbers that goes past several rows gets a cell in each. */
export function withNumberedRows(grid: Grid, work: PageWork): Grid {
  const cells = grid.cells.flatMap(cell => {
    const edges = grid.ys.slice(cell.row, cell.row + cell.rowSpan + 1);
    return cell.rowSpan > 1 && holdsLineNumbers(cell.bbox, work) ? cutIntoRows(cell, edges) : cell;
  });
  return { ...grid, cells: cells.sort((a, b) => a.row - b.row || a.col - b.col) };
}

/** Without lines between them. */
export function cutIntoRows(cell: WordCell, edges: number[]): WordCell[] {
  const { top, bottom, ...sides } = cell.borders;
  const last = edges.length - 2;
  return neighbours(edges).map(([from, to], index) => ({
    ...cell,
    row: cell.row + index,
    rowSpan: 1,
    bbox: [cell.bbox[0], from, cell.bbox[2], to],
    borders: { ...sides, ...(index === 0 && { top }), ...(index === last && { bottom }) },
  }));
}
