// Tables whose cells are boxes of their own, with room between, as the days of a menu for a week.
import type { RuledTable } from '../../../shared/operations/core';

type RuledCell = RuledTable['cells'][number];

interface Boxes {
  cells: RuledCell[];
  bbox: RuledCell['bbox'];
}

/** In points. */
const SAME_EDGE = 3;
/** Of the smaller one of two boxes. */
const CLOSE = 0.2;

/** Boxes that stand close beside each other are a row, and such rows below each other one table. */
export function withBoxesJoined(ruled: readonly RuledTable[]): RuledTable[] {
  const isColumn = ({ cells }: RuledTable) => cells.every(({ col }) => col === cells[0]!.col);
  const boxes = ruled.filter(isColumn).map(({ cells }) => ({ cells, bbox: boxAround(cells) }));
  const rows = joinedAlong(boxes, 0).filter(row => !boxes.includes(row));
  const joined = new Set(rows.flatMap(({ cells }) => cells));
  const others = ruled.filter(({ cells }) => !joined.has(cells[0]!));
  return [...others, ...joinedAlong(rows, 1).map(({ cells }) => ({ cells: inGrid(cells) }))];
}

/** Those that follow each other along an axis, and have their edges across it in common. */
function joinedAlong(boxes: Boxes[], axis: 0 | 1): Boxes[] {
  const lengthOf = ({ bbox }: Boxes) => bbox[axis + 2]! - bbox[axis];
  const joined: Boxes[] = [];
  for (const box of boxes.toSorted((a, b) => a.bbox[axis] - b.bbox[axis])) {
    const at = joined.findIndex(before => {
      const gap = box.bbox[axis] - before.bbox[axis + 2]!;
      const isClose = gap > -SAME_EDGE && gap < CLOSE * Math.min(lengthOf(box), lengthOf(before));
      return isClose && [1 - axis, 3 - axis].every(side => Math.abs(box.bbox[side]! - before.bbox[side]!) < SAME_EDGE);
    });
    const cells = [...(joined[at]?.cells ?? []), ...box.cells];
    if (at < 0) joined.push(box);
    else joined[at] = { cells, bbox: boxAround(cells) };
  }
  return joined;
}

const boxAround = (cells: RuledCell[]): RuledCell['bbox'] => [
  Math.min(...cells.map(({ bbox }) => bbox[0])),
  Math.min(...cells.map(({ bbox }) => bbox[1])),
  Math.max(...cells.map(({ bbox }) => bbox[2])),
  Math.max(...cells.map(({ bbox }) => bbox[3])),
];

function inGrid(cells: RuledCell[]): RuledCell[] {
  const placesOn = (axis: 0 | 1) => {
    const edges: number[] = [];
    for (const edge of cells.map(({ bbox }) => bbox[axis]).sort((a, b) => a - b))
      if (!edges.length || edge - edges.at(-1)! >= SAME_EDGE) edges.push(edge);
    return ({ bbox }: RuledCell) => {
      const first = edges.findLastIndex(edge => edge <= bbox[axis]);
      return [first, edges.filter(edge => edge > edges[first]! && edge < bbox[axis + 2]! - SAME_EDGE).length + 1] as const;
    };
  };
  const [columnOf, rowOf] = [placesOn(0), placesOn(1)];
  const placed = cells.map(cell => {
    const [[col, colSpan], [row, rowSpan]] = [columnOf(cell), rowOf(cell)];
    return { ...cell, col, colSpan, row, rowSpan };
  });
  return placed.sort((a, b) => a.row - b.row || a.col - b.col);
}
