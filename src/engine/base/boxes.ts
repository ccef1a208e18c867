// Questions about boxes on a page.
import type { Box, Span } from '../../shared/word/pageLayout';
import { area, intersect, union, type Matrix } from './geometry';

export interface Boxed {
  bbox: Box;
}

export const width = (box: Box) => box[2] - box[0];
export const height = (box: Box) => box[3] - box[1];
export const middleX = (box: Box) => (box[0] + box[2]) / 2;
export const middleY = (box: Box) => (box[1] + box[3]) / 2;
export const isEmpty = (box: Box) => !(width(box) > 0.01 && height(box) > 0.01);

/** The length that two intervals share. */
export const overlap = (a0: number, a1: number, b0: number, b1: number) => Math.max(0, Math.min(a1, b1) - Math.max(a0, b0));
export const overlapX = (a: Box, b: Box) => overlap(a[0], a[2], b[0], b[2]);
export const overlapY = (a: Box, b: Box) => overlap(a[1], a[3], b[1], b[3]);
export const sharedArea = (a: Box, b: Box) => area(intersect(a, b));

/** Whether they overlap once one is grown by `distance`. */
export function meet(a: Box, b: Box, distance = 0): boolean {
  return a[0] - distance < b[2] && b[0] < a[2] + distance && a[1] - distance < b[3] && b[1] < a[3] + distance;
}

export function inside(box: Box, x: number, y: number, tolerance = 0): boolean {
  return x >= box[0] - tolerance && x <= box[2] + tolerance && y >= box[1] - tolerance && y <= box[3] + tolerance;
}

export const holdsCentre = (outer: Box, inner: Box, tolerance = 0) => inside(outer, middleX(inner), middleY(inner), tolerance);

export function holds(outer: Box, inner: Box, tolerance = 0.5): boolean {
  return inside(outer, inner[0], inner[1], tolerance) && inside(outer, inner[2], inner[3], tolerance);
}

/** There must be at least one. */
export const boxAround = (things: readonly Boxed[]): Box => things.map(({ bbox }) => bbox).reduce(union);

export const byTop = (a: Boxed, b: Boxed) => a.bbox[1] - b.bbox[1];
export const byLeft = (a: Boxed, b: Boxed) => a.bbox[0] - b.bbox[0];
export const byTopThenLeft = (a: Boxed, b: Boxed) => byTop(a, b) || byLeft(a, b);

/** The empty upright channels between things that are at least `least` wide, from left to right. */
export function gutters(things: readonly Boxed[], least: number): Span[] {
  const found: Span[] = [];
  let end: number | undefined;
  for (const { bbox } of things.toSorted(byLeft)) {
    if (end !== undefined && bbox[0] - end >= least) found.push([end, bbox[0]]);
    end = Math.max(end ?? -Infinity, bbox[2]);
  }
  return found;
}

/** The factor by which a matrix scales the width of a line. */
export const expansion = ([a, b, c, d]: Matrix) => Math.sqrt(Math.abs(a * d - b * c));
