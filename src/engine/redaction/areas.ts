// The places from which content is removed, and how other shapes lie to them. All in points of the page as shown.
import type { Quad } from '../../shared/pageSpaces';
import {
  bounds,
  distance,
  IDENTITY,
  intersect,
  point,
  transformRect,
  type Matrix,
  type Point,
  type Rect,
} from '../base/geometry';
import { insideRect, quadBounds, quadCorners, rectQuad, SLACK } from '../base/quads';
import type { DrawnObject } from '../content/model';

/** One made from text has quads; a drawn one has only its rectangle. */
export interface RedactionArea {
  rect: Rect;
  quads: Quad<'shown'>[];
}

/** One quad of an area, or its rectangle. */
export interface Patch {
  /** In order around it. */
  corners: Point[];
  box: Rect;
  isFromText: boolean;
}

/** The smallest side of a drawn area. */
const MIN_SIZE = 1;
/** Of its shorter side, at each edge. */
const CORE_INSET = 0.45;

export function areaQuads({ rect, quads }: RedactionArea): Quad<'shown'>[] {
  return quads.length ? quads : [rectQuad(rect)];
}

export function patchesOf(areas: RedactionArea[]): Patch[] {
  return areas.flatMap(area =>
    areaQuads(area).map(quad => ({ corners: quadCorners(quad), box: quadBounds(quad), isFromText: area.quads.length > 0 })),
  );
}

/** Of a mark made from text only the middle counts: its box reaches into the lines above and below. */
export function coreOf(patch: Patch): Patch {
  if (!patch.isFromText) return patch;
  const [upperLeft, upperRight, lowerRight, lowerLeft] = patch.corners as [Point, Point, Point, Point];
  const [width, height] = [distance(upperLeft, upperRight), distance(upperLeft, lowerLeft)];
  const inset = CORE_INSET * Math.min(width, height);
  const along = width && inset / width;
  const down = height && inset / height;
  const inwards = (from: Point, beside: Point, below: Point): Point => [
    from[0] + along * (beside[0] - from[0]) + down * (below[0] - from[0]),
    from[1] + along * (beside[1] - from[1]) + down * (below[1] - from[1]),
  ];
  const corners = [
    inwards(upperLeft, upperRight, lowerLeft),
    inwards(upperRight, upperLeft, lowerRight),
    inwards(lowerRight, lowerLeft, upperRight),
    inwards(lowerLeft, lowerRight, upperLeft),
  ];
  return { ...patch, corners, box: bounds(corners) };
}

export function rectPatch(box: Rect): Patch {
  return { box, corners: mappedCorners(box, IDENTITY), isFromText: false };
}

export function mappedCorners([x0, y0, x1, y1]: Rect, matrix: Matrix): Point[] {
  return [point([x0, y0], matrix), point([x1, y0], matrix), point([x1, y1], matrix), point([x0, y1], matrix)];
}

export function isLargeEnough([x0, y0, x1, y1]: Rect): boolean {
  return x1 - x0 >= MIN_SIZE && y1 - y0 >= MIN_SIZE;
}

/** Touching edges don't count. */
export function intersects(a: Rect, b: Rect): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}

/** Edges count. */
export function holds({ corners, box }: Patch, at: Point): boolean {
  if (!insideRect(at, box)) return false;
  const sides = corners.map((from, index) => distanceFromEdge(at, from, corners[(index + 1) % corners.length]!));
  return sides.every(side => side >= -SLACK) || sides.every(side => side <= SLACK);
}

export function covers(patch: Patch, points: Point[]): boolean {
  return points.every(at => holds(patch, at));
}

/** Whether the patch and a convex shape overlap: they do unless an edge of one of them runs between the two. */
export function touches({ corners, box }: Patch, shape: Point[]): boolean {
  return intersects(box, bounds(shape)) && !hasEdgeBetween(corners, shape) && !hasEdgeBetween(shape, corners);
}

function hasEdgeBetween(shape: Point[], other: Point[]): boolean {
  return shape.some((from, index) => {
    const to = shape[(index + 1) % shape.length]!;
    const inward = Math.sign(distanceFromEdge(shape[(index + 2) % shape.length]!, from, to));
    return inward !== 0 && other.every(corner => distanceFromEdge(corner, from, to) * inward <= 0);
  });
}

/** The sign tells the side. 0 for an edge of no length. */
function distanceFromEdge([x, y]: Point, [fromX, fromY]: Point, [toX, toY]: Point): number {
  const length = Math.hypot(toX - fromX, toY - fromY);
  return length && ((toX - fromX) * (y - fromY) - (toY - fromY) * (x - fromX)) / length;
}

/** What the edge of the `page` and the clips leave of an object; of no area when nothing of it shows. */
export function seenPart({ bbox, clipBBox }: DrawnObject, userToPage: Matrix, page: Rect): Rect {
  return intersect(transformRect(clipBBox ?? bbox, userToPage), page);
}
