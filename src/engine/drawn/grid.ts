// From rules to the grid of a table: whole lines, the groups that touch, and the cells between them.
import type { Border, Box, Draft, WordCell, WordTable } from '../../shared/word/pageLayout';
import { height, overlap, width } from '../base/boxes';
import { isWhite } from '../base/colours';
import { ConnectedSets, neighbours, stretches } from '../base/groups';
import { best, isNear, largest, mean, smallest, sum } from '../base/numbers';
import type { Rule } from './drawing';

/** Rules that continue each other. `position` is the y of level ones, the x of upright ones. */
export interface Segment extends Draft<Border> {
  vertical: boolean;
  position: number;
  start: number;
  end: number;
  rules: Rule[];
}

export type GridCell = Pick<WordCell, 'row' | 'col' | 'rowSpan' | 'colSpan'>;
/** The border that runs at a position from one place to another, if there is one. */
export type EdgeTest = (position: number, from: number, to: number) => Border | undefined;

/** A table as the page draws it, its cells still empty. */
export type Grid = Pick<WordTable, 'bbox' | 'xs' | 'ys' | 'cells'>;

const MOST_CELLS = 2500;
/** Word refuses a file with a wider table. */
export const MOST_WORD_COLUMNS = 63;
const TOLERANCE = 2.5;
const SAME_LINE = 0.2;
/** Between the edges of rows: no text fits into a lower one. */
const ROW_TOLERANCE = 4.5;

/** The groups of segments that touch each other; in each, the level ones come first. */
export function touchingSegments(rules: Rule[]): Segment[][] {
  const [level, upright] = [segments(rules, false), segments(rules, true)];
  const sets = new ConnectedSets([...level, ...upright]);
  const reaches = (a: Segment, b: Segment) => b.position >= a.start - TOLERANCE && b.position <= a.end + TOLERANCE;
  level.forEach((across, row) => {
    upright.forEach((down, column) => reaches(across, down) && reaches(down, across) && sets.join(row, level.length + column));
  });
  return sets.groups();
}

export function gridOf(group: Segment[]): Grid | undefined {
  const [level, upright] = [group.filter(({ vertical }) => !vertical), group.filter(({ vertical }) => vertical)];
  if (level.length < 2 || upright.length < 2) return undefined;
  const places = (crossing: Segment[], along: Segment[]) => [
    ...crossing.map(({ position }) => position),
    ...along.flatMap(({ start, end }) => [start, end]),
  ];
  const [across, down] = [places(upright, level), places(level, upright)];
  const bbox: Box = [smallest(across), smallest(down), largest(across), largest(down)];
  const [xs, ys] = [cluster(across), cluster(down, ROW_TOLERANCE)];
  const count = (xs.length - 1) * (ys.length - 1);
  if (width(bbox) < 8 || height(bbox) < 6 || count < 1 || count > MOST_CELLS) return undefined;
  if (xs.length - 1 > MOST_WORD_COLUMNS) return undefined;

  const [levelEdge, uprightEdge] = [edgeTest(level, ROW_TOLERANCE), edgeTest(upright)];
  const cells = gridCells(xs, ys, levelEdge, uprightEdge).map((cell): WordCell => {
    const [x0, y0, x1, y1] = [xs[cell.col]!, ys[cell.row]!, xs[cell.col + cell.colSpan]!, ys[cell.row + cell.rowSpan]!];
    const borders = {
      top: levelEdge(y0, x0, x1),
      bottom: levelEdge(y1, x0, x1),
      left: uprightEdge(x0, y0, y1),
      right: uprightEdge(x1, y0, y1),
    };
    return { ...cell, bbox: [x0, y0, x1, y1], borders, blocks: [] };
  });
  return { bbox, xs, ys, cells };
}

export function segments(rules: Rule[], vertical: boolean): Segment[] {
  const isLong = ({ start, end }: Segment) => end - start >= 3;
  const all = rules
    .filter(rule => rule.vertical === vertical)
    .map((rule): Segment => {
      const [position, start, end] = vertical ? [rule.x0, rule.y0, rule.y1] : [rule.y0, rule.x0, rule.x1];
      return { vertical, position, start, end, width: rule.width, color: rule.color, rules: [rule] };
    })
    .sort((a, b) => a.position - b.position || a.start - b.start);
  const pieces = all.filter(isLong);

  const made: Segment[] = [];
  let firstNear = 0;
  for (const piece of pieces) {
    while (made[firstNear] && made[firstNear]!.position < piece.position - 1) firstNear++;
    // One piece may close the gap between two others, as positions differ by rounding.
    const [whole, ...others] = made
      .slice(firstNear)
      .filter(({ start, end }) => piece.start <= end + 1.5 && piece.end >= start - 1.5);
    if (!whole) made.push(piece);
    else for (const part of [piece, ...others]) extend(whole, part);
    for (const other of others) made.splice(made.indexOf(other), 1);
  }
  extendBy(
    all.filter(piece => !isLong(piece)),
    made,
  );
  return made;
}

/** Word draws the sides of a cell in two pieces, the upper of which may be short. Dashes don't touch. */
function extendBy(short: Segment[], made: Segment[]): void {
  let firstNear = 0;
  for (const piece of short) {
    while (made[firstNear] && made[firstNear]!.position < piece.position - SAME_LINE) firstNear++;
    for (let at = firstNear; made[at] && made[at]!.position <= piece.position + SAME_LINE; at++) {
      const whole = made[at]!;
      if (isNear(piece.end, whole.start, SAME_LINE) || isNear(piece.start, whole.end, SAME_LINE)) extend(whole, piece);
    }
  }
}

function extend(whole: Segment, piece: Segment): void {
  // Office programs draw a white line beside a black one.
  const [wasWhite, addsWhite] = [whole, piece].map(({ color }) => isWhite(color));
  if (wasWhite === addsWhite ? piece.end - piece.start > whole.end - whole.start : wasWhite) whole.color = piece.color;
  whole.start = Math.min(whole.start, piece.start);
  whole.end = Math.max(whole.end, piece.end);
  whole.width = Math.max(whole.width, piece.width);
  whole.rules.push(...piece.rules);
}

/** The means of the values that lie close together, ascending. */
export function cluster(values: number[], tolerance = TOLERANCE): number[] {
  const ascending = values.toSorted((a, b) => a - b);
  return stretches(ascending, (value, group) => value - group.at(-1)! <= tolerance).map(mean);
}

export function thickest(candidates: Segment[]): Border {
  const seen = candidates.filter(segment => !isWhite(segment.color));
  const { width, color } = best(seen.length ? seen : candidates, segment => segment.width)!;
  return { width, color };
}

function edgeTest(parallel: Segment[], tolerance = TOLERANCE): EdgeTest {
  return (position, from, to) => {
    const covered = ({ start, end }: Segment) => overlap(start, end, from, to);
    const along = parallel.filter(segment => isNear(segment.position, position, tolerance) && covered(segment) > 0);
    return along.length && sum(along.map(covered)) >= 0.6 * (to - from) ? thickest(along) : undefined;
  };
}

/** Places with no edge between them make one cell, if together they are a rectangle; else one in each row. */
function gridCells(xs: number[], ys: number[], levelEdge: EdgeTest, uprightEdge: EdgeTest): GridCell[] {
  const [columns, rows] = [xs.length - 1, ys.length - 1];
  const places = Array.from({ length: rows * columns }, (_, index): GridCell => {
    return { row: Math.floor(index / columns), col: index % columns, rowSpan: 1, colSpan: 1 };
  });
  const sets = new ConnectedSets(places);
  places.forEach(({ row, col }, index) => {
    if (col + 1 < columns && !uprightEdge(xs[col + 1]!, ys[row]!, ys[row + 1]!)) sets.join(index, index + 1);
    if (row + 1 < rows && !levelEdge(ys[row + 1]!, xs[col]!, xs[col + 1]!)) sets.join(index, index + columns);
  });

  const edgesIn = (row: number, { col, colSpan }: GridCell) =>
    neighbours([...xs.keys()].slice(col, col + colSpan)).flatMap(([, inner]) =>
      uprightEdge(xs[inner]!, ys[row]!, ys[row + 1]!) ? inner : [],
    );
  /** A box that is open at its top, as for a sum within a text, still has its sides. */
  function alongLines(cell: GridCell): GridCell[] {
    const rows = Array.from({ length: cell.rowSpan }, (_, index) => cell.row + index);
    const columns = Array.from({ length: cell.colSpan }, (_, index) => cell.col + index);
    const isParted = (row: number) => columns.some(col => levelEdge(ys[row]!, xs[col]!, xs[col + 1]!));
    const strips = stretches(
      rows,
      (row, [first]) => edgesIn(row, cell).join() === edgesIn(first!, cell).join() && !isParted(row),
    );
    if (strips.length === 1) return [cell];
    return strips.flatMap(([row, ...more]) =>
      neighbours([cell.col, ...edgesIn(row!, cell), cell.col + cell.colSpan]).map(([from, to]) => ({
        row: row!,
        col: from,
        rowSpan: 1 + more.length,
        colSpan: to - from,
      })),
    );
  }
  return sets
    .groups()
    .flatMap(merged)
    .flatMap(alongLines)
    .sort((a, b) => a.row - b.row || a.col - b.col);
}

function merged(places: GridCell[]): GridCell[] {
  const [rows, cols] = [places.map(({ row }) => row), places.map(({ col }) => col)];
  const [row, col] = [smallest(rows), smallest(cols)];
  const [rowSpan, colSpan] = [largest(rows) - row + 1, largest(cols) - col + 1];
  if (rowSpan * colSpan === places.length) return [{ row, col, rowSpan, colSpan }];
  const areNeighbours = (place: GridCell, [first, ...later]: GridCell[]) =>
    place.row === first!.row && place.col === first!.col + later.length + 1;
  return stretches(places, areNeighbours).flatMap(merged);
}
