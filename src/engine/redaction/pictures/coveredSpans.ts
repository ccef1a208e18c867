// Which pixels of a picture lie under a shape.
import { clamp } from '../../../shared/clamp';
import { bounds, type Point } from '../../base/geometry';

/** The pixels of one row, without the one at `to`. */
export interface Span {
  row: number;
  from: number;
  to: number;
}

interface Grid {
  width: number;
  height: number;
}

/** In points. */
const COARSE_PIXEL = 2;
/** In pixels: an edge that reaches this little into one does not claim it. */
const SLACK = 0.001;

/** Across and down: whether a pixel is so large that blanking it would show beside the mark. `size` is the picture's, in points. */
export function isCoarse({ width, height }: Grid, size: Point): [boolean, boolean] {
  return [size[0] / width > COARSE_PIXEL, size[1] / height > COARSE_PIXEL];
}

/**
 * Every pixel that the convex shape touches; of coarse ones only those that it covers, since the others show beside it anyway.
 * The shape lies in the picture's unit square. Without a `size`, no pixel counts as coarse.
 */
export function coveredSpans(shape: Point[], grid: Grid, size: Point = [0, 0]): Span[] {
  const corners = shape.map(([x, y]): Point => [x * grid.width, y * grid.height]);
  const [isWide, isTall] = isCoarse(grid, size);
  const [, top, , bottom] = bounds(corners);
  const [firstRow, endRow] = wholePixels(top, bottom, isTall, grid.height);
  const spans: Span[] = [];
  for (let row = firstRow; row < endRow; row++) {
    const across = crossings(corners, row, row + 1);
    const [from, to] = wholePixels(Math.min(...across), Math.max(...across), isWide, grid.width);
    if (from < to) spans.push({ row, from, to });
  }
  return spans;
}

/** `others` has at most one span a row. */
export function withoutSpans(spans: Span[], others: Span[]): Span[] {
  const byRow = new Map(others.map(other => [other.row, other]));
  return spans.flatMap(span => {
    const other = byRow.get(span.row);
    if (!other) return span;
    const parts = [
      { ...span, to: Math.min(span.to, other.from) },
      { ...span, from: Math.max(span.from, other.to) },
    ];
    return parts.filter(({ from, to }) => from < to);
  });
}

function wholePixels(from: number, to: number, inwards: boolean, count: number): [number, number] {
  const first = inwards ? Math.ceil(from - SLACK) : Math.floor(from + SLACK);
  const end = inwards ? Math.floor(to + SLACK) : Math.ceil(to - SLACK);
  return [Math.max(0, first), Math.min(count, end)];
}

/** The x of both ends of each edge's stretch between two heights. */
function crossings(corners: Point[], top: number, bottom: number): number[] {
  return corners.flatMap(([x0, y0], index) => {
    const [x1, y1] = corners[(index + 1) % corners.length]!;
    if (Math.max(y0, y1) < top || Math.min(y0, y1) > bottom) return [];
    if (y0 === y1) return [x0, x1];
    return [y0, y1].map(y => x0 + ((clamp(y, top, bottom) - y0) / (y1 - y0)) * (x1 - x0));
  });
}
