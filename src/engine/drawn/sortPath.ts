// Sorts a painted path into rules, fills and shapes.
import type { Path } from 'mupdf';
import type { Box, Colour } from '../../shared/word/pageLayout';
import { height, holds, isEmpty, meet, middleX, middleY, width } from '../base/boxes';
import { isWhite } from '../base/colours';
import { area, bounds, distance, expand, intersect, point, type Matrix, type Point } from '../base/geometry';
import { neighbours } from '../base/groups';
import { isNear, largest, sum } from '../base/numbers';
import type { Drawing, Rule } from './drawing';

export interface Subpath {
  points: Point[];
  curved: boolean;
  closed: boolean;
}

/** Without a stroke's width, the path is filled. */
export interface Paint {
  color: Colour;
  stroke?: number;
}

interface Clipped {
  color: Colour;
  clip: Box;
}

export const emptyDrawing = (): Drawing => ({
  rules: [],
  fills: [],
  shapes: [],
  outlines: [],
  ticks: [],
  circles: [],
  panels: [],
  pictures: [],
  covers: [],
  paintsOverPictures: false,
});

const CURVE_STEPS = 8;
// Of a box with round corners: the shares of its width that is straight, and of its area that is filled.
const LEAST_STRAIGHT = 0.4;
const LEAST_FILLED = 0.85;
/** Of the box around it, as it is drawn in steps. */
const AREA_OF_CIRCLE = 0.78;
/** Of the box around a bar with slanting ends. An arrow's head fills half of its own. */
const LEAST_OF_BAR = 0.6;
/** Comparing them takes the square of their number. */
const MOST_CELLS = 200;
/** In points. */
const GRID_LINE = 0.5;
/** In points. */
const HAIRLINE = 0.1;
/** In points: so thick a stroke is drawn to cover what it crosses, or to tint a row. */
const LEAST_OF_PEN = 7;
/** In points: how far the straight sides of a frame may lean altogether. Each of a measured curve's thousand steps leans a little. */
const MOST_LEANING = 3;
/** Three points, and what rounding to a printer's dots adds. */
export const THICKEST_RULE = 3.15;

export function walkPath(path: Pick<Path, 'walk'>, ctm: Matrix): Subpath[] {
  const subpaths: Subpath[] = [];
  const moveTo = (x: number, y: number) => subpaths.push({ points: [point([x, y], ctm)], curved: false, closed: false });
  path.walk({
    moveTo,
    lineTo: (x, y) => subpaths.at(-1)?.points.push(point([x, y], ctm)) ?? moveTo(x, y),
    curveTo(x1, y1, x2, y2, x3, y3) {
      const open = subpaths.at(-1);
      if (!open) return;
      open.curved = true;
      open.points.push(...curvePoints(open.points.at(-1)!, point([x1, y1], ctm), point([x2, y2], ctm), point([x3, y3], ctm)));
    },
    closePath() {
      if (subpaths.length) subpaths.at(-1)!.closed = true;
    },
  });
  return subpaths;
}

function curvePoints(a: Point, b: Point, c: Point, d: Point): Point[] {
  return Array.from({ length: CURVE_STEPS }, (_, step): Point => {
    const t = (step + 1) / CURVE_STEPS;
    const s = 1 - t;
    const along = (axis: 0 | 1) => s ** 3 * a[axis] + 3 * s * s * t * b[axis] + 3 * s * t * t * c[axis] + t ** 3 * d[axis];
    return [along(0), along(1)];
  });
}

export function sortPath(subpaths: Subpath[], { color, stroke }: Paint, clip: Box, drawing: Drawing): void {
  const extent = expand(bounds(subpaths.flatMap(subpath => subpath.points)), (stroke ?? 0) / 2);
  if (!subpaths.length || isEmpty(intersect(clip, expand(extent, 1)))) return;

  const squared = subpaths.map(withoutRoundCorners);
  const look = { color, clip };
  if (stroke === undefined && (takeFrame(squared, look, drawing) || takeGrid(squared, look, drawing))) return;
  const others = squared.filter(
    subpath =>
      subpath.curved ||
      !(stroke === undefined ? takeFilled(subpath, look, drawing) : takeStroked(subpath, stroke, look, drawing)),
  );
  if (stroke !== undefined) drawing.circles.push(...others.filter(isCircle).map(({ points }) => bounds(points)));
  if (others.length && !(stroke === undefined && isWhite(color)))
    drawing.shapes.push({ bbox: intersect(extent, clip), ...(stroke === undefined && { color }) });
}

/** The cards and buttons of today's pages are boxes like any other. */
function withoutRoundCorners(subpath: Subpath): Subpath {
  const { points, curved } = subpath;
  if (!curved) return subpath;
  const box = bounds(points);
  const sides = neighbours([...points, points[0]!]);
  const straight = (axis: 0 | 1, edge: number) => {
    const along = sides.filter(side => side.every(end => isNear(end[axis], edge, 0.1)));
    return largest(along.map(side => distance(...side)));
  };
  const areStraight = [box[1], box[3]].every(edge => straight(1, edge) >= LEAST_STRAIGHT * width(box));
  const reachesSides = straight(0, box[0]) > 0 || width(box) > height(box);
  return areStraight && reachesSides && enclosed(points) >= LEAST_FILLED * area(box) ? around(box) : subpath;
}

function isCircle({ points, curved }: Subpath): boolean {
  const box = bounds(points);
  return (
    curved &&
    isNear(width(box), height(box), 0.05 * width(box)) &&
    isNear(enclosed(points), AREA_OF_CIRCLE * area(box), 0.02 * area(box))
  );
}

export function around([left, top, right, bottom]: Box): Subpath {
  const points: Point[] = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
  ];
  return { points, curved: false, closed: true };
}

/** The area within a closed line. */
function enclosed(points: Point[]): number {
  const sides = neighbours([...points, points[0]!]);
  return Math.abs(sum(sides.map(([[x0, y0], [x1, y1]]) => x0 * y1 - x1 * y0))) / 2;
}

/** A border that is drawn as the area between two boxes. */
function takeFrame(subpaths: Subpath[], look: Clipped, drawing: Drawing): boolean {
  const [outer, inner] = subpaths.map(({ points }) => asBox(points)).sort((a, b) => (b && a ? area(b) - area(a) : 0));
  if (subpaths.length !== 2 || !outer || !inner || !holds(outer, inner)) return false;
  const sides = outer.map((edge, at) => Math.abs(edge - inner[at]!));
  if (largest(sides) > THICKEST_RULE) return false;
  const middle = outer.map((edge, at) => (edge + inner[at]!) / 2) as Box;
  return takeStroked(around(middle), sum(sides) / sides.length, look, drawing);
}

/** The lines of a table that are drawn as the area between its cells. */
function takeGrid(subpaths: Subpath[], look: Clipped, drawing: Drawing): boolean {
  if (subpaths.length < 3 || subpaths.length > MOST_CELLS) return false;
  const boxes = subpaths.map(({ points }) => asBox(points)).filter(box => box !== undefined);
  if (boxes.length < subpaths.length) return false;
  const cellsIn = (outer: Box) => boxes.filter(box => area(box) < area(outer) && holds(outer, box, 0.1));
  const grids = new Map(boxes.map(outer => [outer, cellsIn(outer)]));
  for (const [outer, cells] of grids) if (sum(cells.map(area)) < LEAST_FILLED * area(outer)) grids.delete(outer);
  const cells = new Set([...grids.values()].flat());
  if (!grids.size || !boxes.every(box => cells.has(box) || grids.has(box))) return false;
  for (const cell of cells) takeStroked(around(cell), GRID_LINE, look, drawing);
  return true;
}

/** However its line runs to and fro at the corners. */
function asBox(points: Point[]): Box | undefined {
  const box = bounds(points);
  return enclosed(points) >= LEAST_FILLED * area(box) ? box : undefined;
}

/** False for what is neither a rectangle nor nothing. */
function takeFilled({ points }: Subpath, { color, clip }: Clipped, drawing: Drawing): boolean {
  const whole = asRect(points) ?? asBar(points);
  if (!whole) return points.length <= 2;
  if (!meet(whole, clip, HAIRLINE)) return true;
  const rect = intersect(whole, clip);
  const [across, down] = [width(rect), height(rect)];
  if (across < 0.05 && down < 0.05) return true;
  if (down <= THICKEST_RULE && across >= 3 * down) drawing.rules.push(ruleAlong(rect, down, color));
  else if (across <= THICKEST_RULE && down >= 3 * across) drawing.rules.push(ruleAlong(rect, across, color));
  else if (isWhite(color)) drawing.panels.push(rect);
  else drawing.fills.push({ rect, color });
  return true;
}

/** False when a side runs at an angle. */
function takeStroked({ points, closed }: Subpath, stroke: number, { color, clip }: Clipped, drawing: Drawing): boolean {
  const outline = closed || points.length > 4 ? asRect(points) : undefined;
  if (outline) drawing.outlines.push(outline);
  if (!closed && isTick(points)) drawing.ticks.push(bounds(points));
  const sides = neighbours(closed && points.length > 2 ? [...points, points[0]!] : points);
  const straight = sides.filter(([a, b]) => Math.abs(a[0] - b[0]) < 0.5 || Math.abs(a[1] - b[1]) < 0.5);
  if (sum(straight.map(([a, b]) => Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])))) > MOST_LEANING) return false;
  for (const line of straight.filter(side => distance(...side) > 0.5).map(bounds)) {
    if (!meet(line, clip, Math.max(HAIRLINE, stroke / 2))) continue;
    const rule = ruleAlong(intersect(line, clip), stroke, color);
    if (sides.length > 1 || stroke < LEAST_OF_PEN) drawing.rules.push(rule);
    else if (isWhite(color)) drawing.panels.push(ruleBox(rule));
    else drawing.fills.push({ rect: ruleBox(rule), color });
  }
  return straight.length === sides.length;
}

/** Down, and further up again. */
function isTick([start, turn, end, more]: Point[]): boolean {
  if (!start || !turn || !end || more) return false;
  return start[0] < turn[0] && turn[0] < end[0] && end[1] < start[1] && start[1] < turn[1];
}

export function asRect(points: Point[]): Box | undefined {
  const returns = points.length === 5 && points[0]!.every((value, axis) => isNear(value, points[4]![axis]!, 0.01));
  if (points.length !== 4 && !returns) return undefined;
  const sides = neighbours([...points.slice(0, 4), points[0]!]);
  return sides.every(([a, b]) => isNear(a[0], b[0], 0.05) || isNear(a[1], b[1], 0.05)) ? bounds(points) : undefined;
}

/** Browsers and printer drivers draw a border as bars that meet at an angle, and small pieces between them. */
function asBar(points: Point[]): Box | undefined {
  const box = bounds(points);
  const [thickness, length] = [width(box), height(box)].sort((a, b) => a - b) as [number, number];
  const isBar = length >= 3 * thickness || length <= THICKEST_RULE;
  return thickness <= THICKEST_RULE && isBar && enclosed(points) >= LEAST_OF_BAR * area(box) ? box : undefined;
}

export function ruleAlong(box: Box, thickness: number, color: Colour): Rule {
  const look = { width: Math.max(0.1, thickness), color };
  const [x, y] = [middleX(box), middleY(box)];
  return width(box) < height(box)
    ? { x0: x, y0: box[1], x1: x, y1: box[3], vertical: true, ...look }
    : { x0: box[0], y0: y, x1: box[2], y1: y, vertical: false, ...look };
}

/** With its thickness. */
export const ruleBox = ({ x0, y0, x1, y1, width, vertical }: Rule): Box =>
  vertical ? [x0 - width / 2, y0, x1 + width / 2, y1] : [x0, y0 - width / 2, x1, y1 + width / 2];
