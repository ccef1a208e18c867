// Holds blocks in their places that form neither rows nor columns, as the head of a table or the labels of a form do:
// each gets a cell of a table without lines, which spans as many rows and columns as it needs.
import type { Box, WordBlock, WordCell, WordTable } from '../../../../shared/word/pageLayout';
import { boxAround, byTopThenLeft, meet, overlapX, width } from '../../../base/boxes';
import { union } from '../../../base/geometry';
import { joinPairs, stretches } from '../../../base/groups';
import { best } from '../../../base/numbers';
import { MOST_WORD_COLUMNS } from '../../../drawn/grid';
import { isParagraph, leastBox } from '../../measures/blocks';
import type { NextId } from '../../scan/primitives';

/** What goes into one cell. */
interface Entry {
  blocks: WordBlock[];
  bbox: Box;
}

interface Placed extends Entry {
  /** The numbers of the grid's edges around it. */
  edges: Box;
}

const TOLERANCE = 2.5;

const runsAlong = (rule: Box, cell: Box) => overlapX(rule, cell) >= Math.min(width(rule), width(cell)) / 2;

/** Rules become borders. Nothing when the blocks all overlap, or need more columns than a table can have. */
export function layoutTable(blocks: WordBlock[], nextId: NextId): WordTable | undefined {
  const rules = blocks.filter(isParagraph).filter(({ rule }) => rule);
  const held = blocks.filter(block => !isParagraph(block) || !block.rule);
  if (held.length < 2) return undefined;
  const { xs, ys, placed } = gridAround(held.map(block => ({ blocks: [block], bbox: leastBox(block) })));
  if (xs.length < 3 || xs.length - 1 > MOST_WORD_COLUMNS) return undefined;

  function cellOf({ blocks, edges: [col, row, endCol, endRow] }: Omit<Placed, 'bbox'>): WordCell {
    const bbox: Box = [xs[col]!, ys[row]!, xs[endCol]!, ys[endRow]!];
    const ruleAt = (y: number) =>
      rules.find(rule => runsAlong(rule.bbox, bbox) && best(ys, edge => -Math.abs(edge - rule.bbox[1])) === y)?.rule;
    const borders = { top: ruleAt(bbox[1]), bottom: ruleAt(bbox[3]) };
    return { row, col, rowSpan: endRow - row, colSpan: endCol - col, bbox, borders, blocks: blocks.toSorted(byTopThenLeft) };
  }
  const empty = ys.slice(1).flatMap((_, row) => freeStretches(placed, row, xs.length - 1).map(edges => ({ blocks: [], edges })));
  const cells = [...placed, ...empty].map(cellOf).sort((a, b) => a.row - b.row || a.col - b.col);
  return { type: 'table', id: nextId(), bbox: boxAround(cells), xs, ys, cells, ruled: false, rtl: false };
}

/** Entries that would share a place become one, until none do. */
function gridAround(entries: Entry[]): { xs: number[]; ys: number[]; placed: Placed[] } {
  const [, , right, bottom] = boxAround(entries);
  const [xs, ys] = [edgesOf(entries, 0, right + TOLERANCE), edgesOf(entries, 1, bottom)];
  const placed = entries.map((entry): Placed => {
    const [col, endCol] = edgesAround(xs, entry.bbox[0], entry.bbox[2]);
    const [row, endRow] = edgesAround(ys, entry.bbox[1], entry.bbox[3]);
    return { ...entry, edges: [col, row, endCol, endRow] };
  });
  const join = (a: Placed, b: Placed) =>
    meet(a.edges, b.edges)
      ? { blocks: [...a.blocks, ...b.blocks], bbox: union(a.bbox, b.bbox), edges: union(a.edges, b.edges) }
      : undefined;
  const apart = joinPairs(placed, join, 'list order');
  return apart.length < placed.length ? gridAround(apart) : { xs, ys, placed };
}

/** An edge wherever entries start, and one at the end. */
function edgesOf(entries: Entry[], side: 0 | 1, end: number): number[] {
  const starts = entries.map(({ bbox }) => bbox[side]).sort((a, b) => a - b);
  const edges = stretches(starts, (start, [first]) => start - first! <= TOLERANCE).map(([first]) => first!);
  return [...edges, Math.max(end, edges.at(-1)! + 1)];
}

function edgesAround(edges: number[], from: number, to: number): [first: number, last: number] {
  const first = edges.findLastIndex(edge => edge <= from);
  return [first, edges.findIndex((edge, index) => index > first && edge >= to - TOLERANCE)];
}

function freeStretches(placed: Placed[], row: number, columnCount: number): Box[] {
  const taken = placed.map(({ edges }) => edges).filter(([, from, , to]) => from <= row && row < to);
  const bounds = [0, ...taken.sort((a, b) => a[0] - b[0]).flatMap(([from, , to]) => [from, to]), columnCount];
  return bounds.flatMap((from, index): Box[] =>
    index % 2 === 0 && from < bounds[index + 1]! ? [[from, row, bounds[index + 1]!, row + 1]] : [],
  );
}
