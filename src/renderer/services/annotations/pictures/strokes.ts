// Smooths hand-drawn lines, and finds how wide the pen was along them.
import { clamp } from '../../../../shared/clamp';

type Position = [x: number, y: number];

/** `time` is in milliseconds. */
export interface StrokePoint {
  x: number;
  y: number;
  pressure: number;
  time: number;
}
export interface Stroke {
  points: StrokePoint[];
}

/** A mouse reports 0 or 0.5. */
export function isRealPressure(pressure: number): boolean {
  return pressure > 0 && Math.abs(pressure - 0.5) > 0.01;
}

export function meanPressure(samples: { pressure: number }[]): number {
  const real = samples.map(sample => sample.pressure).filter(isRealPressure);
  return real.length ? real.reduce((sum, pressure) => sum + pressure) / real.length : 0.5;
}

export function widthAtPressure(base: number, pressure: number): number {
  return base * (0.35 + 0.95 * clamp(pressure, 0, 1));
}

/** By pressure where the pen tells it; else a fast stroke is thinner. */
export function strokeWidths(points: StrokePoint[], base: number): number[] {
  const hasPressure = points.some(point => isRealPressure(point.pressure));
  function target(point: StrokePoint, before?: StrokePoint): number {
    if (hasPressure) return widthAtPressure(base, point.pressure);
    if (!before) return base;
    const speed = Math.hypot(point.x - before.x, point.y - before.y) / Math.max(1, point.time - before.time);
    return base * clamp(1.3 - 0.35 * speed, 0.55, 1.25);
  }
  const widths: number[] = [];
  for (const [index, point] of points.entries()) {
    const wanted = target(point, points[index - 1]);
    widths.push(index === 0 ? wanted : 0.7 * widths[index - 1]! + 0.3 * wanted);
  }
  return widths;
}

function dedupe(points: Position[], minDistance = 0.4): Position[] {
  if (points.length < 3) return [...points];
  const kept = [points[0]!];
  for (const [x, y] of points.slice(1, -1)) {
    const [lastX, lastY] = kept.at(-1)!;
    if (Math.hypot(x - lastX, y - lastY) >= minDistance) kept.push([x, y]);
  }
  return [...kept, points.at(-1)!];
}

/** A loop that ends where it began has no line to measure from, so there its one point serves. */
function distanceFromLine([x, y]: Position, [ax, ay]: Position, [bx, by]: Position): number {
  const length = Math.hypot(bx - ax, by - ay);
  return length ? Math.abs((by - ay) * x - (bx - ax) * y + bx * ay - by * ax) / length : Math.hypot(x - ax, y - ay);
}

/** Ramer-Douglas-Peucker. */
function simplify(points: Position[], tolerance: number): Position[] {
  const kept = new Set([0, points.length - 1]);
  const spans: [first: number, last: number][] = [[0, points.length - 1]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [first, last] = span;
    let farthest = { index: -1, distance: tolerance };
    for (let index = first + 1; index < last; index++) {
      const distance = distanceFromLine(points[index]!, points[first]!, points[last]!);
      if (distance > farthest.distance) farthest = { index, distance };
    }
    if (farthest.index < 0) continue;
    kept.add(farthest.index);
    spans.push([first, farthest.index], [farthest.index, last]);
  }
  return points.filter((_, index) => kept.has(index));
}

/** Cuts every corner, and keeps both ends. */
function chaikin(points: Position[], iterations = 2): Position[] {
  if (iterations === 0 || points.length < 3) return [...points];
  const near = (p: Position, q: Position): Position => [0.75 * p[0] + 0.25 * q[0], 0.75 * p[1] + 0.25 * q[1]];
  const cuts = points.slice(1).flatMap((next, index) => [near(points[index]!, next), near(next, points[index]!)]);
  return chaikin([points[0]!, ...cuts, points.at(-1)!], iterations - 1);
}

export function smoothStroke(points: Position[], tolerance = 0.35): Position[] {
  if (points.length < 3) return [...points];
  const rounded = (value: number) => Math.round(value * 100) / 100;
  return chaikin(simplify(dedupe(points, tolerance), tolerance)).map(([x, y]) => [rounded(x), rounded(y)]);
}
