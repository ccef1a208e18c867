// Cuts a figure at the edges of marks into which nobody will see, so that no point of it stays under them: the end of a bar tells a
// figure, and the bends of a line tell a course. Beside the marks nothing changes, since a mark is convex: whatever the outline does
// under one, a straight line from where it comes in to where it leaves encloses the same there.
import { attempt } from '../../../mupdf/attempt';
import { clamp } from '../../../shared/clamp';
import { bounds, distance, expand, intersect, invert, point, type Matrix, type Point } from '../../base/geometry';
import { serializeNumber } from '../../content/syntax/operands';
import { insideRect } from '../../base/quads';
import { holds, intersects, type Patch } from '../areas';

/** A line of two points, or a curve of four, in the space in which the path is built. */
export type Stroke = Point[];

export interface Outline {
  strokes: Stroke[];
  isClosed: boolean;
}

/** A stretch of an outline, and the marks under which it lies from end to end. */
export interface Part {
  stroke: Stroke;
  under: Patch[];
  /** The way along the outline to where it begins. */
  along: number;
}

export interface Hiding {
  patches: Patch[];
  toPage: Matrix;
  /** How far the ink lies beside the outline, in points. */
  reach: number;
}

/** How often a line or curve is looked at on its way, at most. */
const LOOKS = 24;
/** In points: no oftener than that. Maps and plots have very many strokes, and short ones. */
const LOOK_STEP = 0.5;
const HALVINGS = 16;
/** In points: a cut lies so far inside the mark. */
const INSIDE = 0.05;
/** How much longer a way may be than the straight one. */
const STRAIGHT = 1e-7;
const AROUND = Array.from({ length: 8 }, (_, at): Point => [Math.cos((at * Math.PI) / 4), Math.sin((at * Math.PI) / 4)]);

/** The outline with straight lines under the marks. None of it when nothing shows, and undefined when it needs no cut. */
export function cutOutline({ strokes, isClosed }: Outline, hiding: Hiding): Part[] | undefined {
  const isUnder = hidingTest(hiding);
  const looks = strokes.map(stroke => looksOn(stroke, hiding));
  const isTouched = (stroke: Stroke, at: number) =>
    looks[at]! > 0 && (stroke.length > 2 ? samplesOf(stroke, looks[at]!) : stroke).some(on => isUnder(on).length > 0);
  if (!strokes.some(isTouched)) return undefined;
  let along = 0;
  const pieces = strokes.flatMap((stroke, at) => {
    const own = looks[at] ? partsOf(stroke, looks[at], isUnder, along) : [{ stroke, under: [], along }];
    along += lengthOf(stroke);
    return own;
  });
  const straight = straightened(pieces, isClosed, isUnder);
  forgetTurns(straight, isClosed, hiding.toPage, isUnder);
  const hidden = straightened(straight, isClosed, isUnder);
  if (hidden.length < 3 && hidden.every(({ under }) => under.length > 0)) return [];
  const parts = rejoined(hidden);
  const isSame = (a: Stroke, b: Stroke | undefined) => a.length === b?.length && a.flat().join() === b.flat().join();
  return parts.length === strokes.length && parts.every(({ stroke }, at) => isSame(stroke, strokes[at])) ? undefined : parts;
}

type UnderTest = (at: Point) => Patch[];

/** The marks that hold a point, with the ink around it. Where two marks meet, the ink may lie under the other. */
function hidingTest({ patches, toPage, reach }: Hiding): UnderTest {
  const wellInside = patches.filter(patch => !patch.isFromText).map(({ box }) => expand(box, -reach - INSIDE));
  return at => {
    const [x, y] = point(at, toPage);
    const holding = patches.filter(patch => holds(patch, [x, y]));
    if (!holding.length || wellInside.some(box => insideRect([x, y], box))) return holding;
    const isHidden = ([dx, dy]: Point) => {
      const beside: Point = [x + dx * (reach + INSIDE), y + dy * (reach + INSIDE)];
      return patches.some(patch => holds(patch, beside));
    };
    return AROUND.every(isHidden) ? holding : [];
  };
}

/** 0 for one that is far from all marks. */
function looksOn(stroke: Stroke, { patches, toPage }: Hiding): number {
  const box = bounds(stroke.map(at => point(at, toPage)));
  if (!patches.some(patch => intersects(patch.box, expand(box, INSIDE)))) return 0;
  return clamp(Math.ceil(Math.hypot(box[2] - box[0], box[3] - box[1]) / LOOK_STEP), 1, LOOKS);
}

function samplesOf(stroke: Stroke, looks: number): Point[] {
  return Array.from({ length: looks + 1 }, (_, look) => pointOn(stroke, look / looks));
}

/** Cuts a line or curve wherever it comes under a mark or leaves one. */
function partsOf(stroke: Stroke, looks: number, isUnder: UnderTest, along: number): Part[] {
  const under = samplesOf(stroke, looks).map(isUnder);
  const cuts = [0, 1];
  for (let look = 0; look < looks; look++) {
    const [before, after] = [under[look]!, under[look + 1]!];
    const holdsAll = (patches: Patch[]) => (t: number) => {
      const now = isUnder(pointOn(stroke, t));
      return patches.every(patch => now.includes(patch));
    };
    // On the side that lies under the mark.
    if (before.some(patch => !after.includes(patch))) cuts.push(lastOf(look / looks, (look + 1) / looks, holdsAll(before)));
    if (after.some(patch => !before.includes(patch))) cuts.push(lastOf((look + 1) / looks, look / looks, holdsAll(after)));
  }
  cuts.sort((a, b) => a - b);
  return cuts.slice(1).flatMap((to, at) => {
    const from = cuts[at]!;
    if (to <= from) return [];
    const part = partOf(stroke, from, to);
    const ends = [part[0]!, part.at(-1)!].map(isUnder);
    const hiding = isUnder(pointOn(stroke, (from + to) / 2)).filter(patch => ends.every(end => end.includes(patch)));
    const isBent = hiding.length > 0 && part.length > 2;
    return { stroke: isBent ? [part[0]!, part.at(-1)!] : part, under: hiding, along: along + lengthOf(partOf(stroke, 0, from)) };
  });
}

/** The furthest from `from`, where it is true, towards `to`, where it isn't. */
function lastOf(from: number, to: number, isTrue: (t: number) => boolean): number {
  for (let step = 0; step < HALVINGS; step++) {
    const middle = (from + to) / 2;
    if (isTrue(middle)) from = middle;
    else to = middle;
  }
  return from;
}

/** As long as two neighbours lie under one mark, a single line takes their place. */
function straightened(parts: Part[], isClosed: boolean, isUnder: UnderTest): Part[] {
  const done: Part[] = [];
  const add = (part: Part) => {
    while (done.at(-1)?.under.some(patch => part.under.includes(patch))) part = joined(done.pop()!, part, isUnder);
    done.push(part);
  };
  parts.forEach(add);
  while (isClosed && done.length > 1 && done.at(-1)!.under.some(patch => done[0]!.under.includes(patch))) add(done.shift()!);
  return done;
}

function joined(part: Part, next: Part, isUnder: UnderTest): Part {
  const [from, to] = [part.stroke[0]!, next.stroke.at(-1)!];
  const ends = isUnder(to);
  return { ...part, stroke: [from, to], under: isUnder(from).filter(patch => ends.includes(patch)) };
}

/** Where an outline goes on from one mark to the next it goes through the middle of what they share, wherever it went before. */
function forgetTurns(parts: Part[], isClosed: boolean, toPage: Matrix, isUnder: UnderTest): void {
  const fromPage = attempt(() => invert(toPage));
  for (let at = isClosed ? 0 : 1; fromPage && at < parts.length; at++) {
    const [before, behind] = [parts.at(at - 1)!, parts[at]!];
    for (const [one, other] of before.under.flatMap(first => behind.under.map(second => [first, second] as const))) {
      const [left, top, right, bottom] = intersect(one.box, other.box);
      const middle = point([(left + right) / 2, (top + bottom) / 2], fromPage);
      const holding = isUnder(middle);
      if (!holding.includes(one) || !holding.includes(other)) continue;
      [before.stroke, behind.stroke] = [
        [before.stroke[0]!, middle],
        [middle, behind.stroke[1]!],
      ];
      break;
    }
  }
}

/** What runs straight through a mark tells nothing, and stays in one piece. */
function rejoined(parts: Part[]): Part[] {
  const done: Part[] = [];
  for (const part of parts) {
    done.push(part);
    const [before, hidden, behind] = done.slice(-3);
    if (!behind || !runsThrough(before!, hidden!, behind)) continue;
    done.splice(-3, 3, { ...before!, stroke: [before!.stroke[0]!, behind.stroke[1]!] });
  }
  return done;
}

function runsThrough(before: Part, hidden: Part, behind: Part): boolean {
  if (!hidden.under.length || [before, behind].some(({ under, stroke }) => under.length > 0 || stroke.length > 2)) return false;
  const ends = [before.stroke[0]!, behind.stroke[1]!] as const;
  const detour = hidden.stroke.reduce((sum, on) => sum + distance(ends[0], on) + distance(on, ends[1]), 0) / 2;
  return detour <= distance(...ends) * (1 + STRAIGHT);
}

function lengthOf(stroke: Stroke): number {
  const points = stroke.length > 2 ? samplesOf(stroke, LOOKS) : stroke;
  return points.reduce((sum, at, index) => (index ? sum + distance(points[index - 1]!, at) : 0), 0);
}

function pointOn(stroke: Stroke, t: number): Point {
  return partOf(stroke, 0, t).at(-1)!;
}

function partOf(stroke: Stroke, from: number, to: number): Stroke {
  const upTo = to < 1 ? halves(stroke, to)[0] : stroke;
  return from > 0 ? halves(upTo, from / to)[1] : upTo;
}

/** By de Casteljau's rule: each half has the same course as before. */
function halves(stroke: Stroke, t: number): [Stroke, Stroke] {
  const [before, behind]: [Stroke, Stroke] = [[], []];
  for (
    let row = stroke;
    row.length;
    row = row.slice(1).map(([x, y], at) => [row[at]![0] + t * (x - row[at]![0]), row[at]![1] + t * (y - row[at]![1])])
  ) {
    before.push(row[0]!);
    behind.unshift(row.at(-1)!);
  }
  return [before, behind];
}

/** All of it, with what lies under the marks: for what encloses something. */
export function writeWhole(parts: Part[], isClosed: boolean): string {
  const drawn = isClosed && parts.at(-1)!.stroke.length === 2 ? parts.slice(0, -1) : parts;
  return `${written([parts[0]!.stroke[0]!])} m ${drawn.map(({ stroke }) => drawnOn(stroke)).join(' ')}${isClosed ? ' h' : ''}`;
}

/** Only what shows, and how far along the outline each stretch begins: for lines. */
export function shownStretches(parts: Part[], isClosed: boolean): { content: string; along: number }[] {
  // A closed line begins behind a gap, so that it stays whole at its first point.
  const gap = isClosed ? parts.findIndex(({ under }) => under.length > 0) : -1;
  const stretches: { content: string; along: number }[] = [];
  let isDrawing = false;
  for (const { stroke, under, along } of [...parts.slice(gap + 1), ...parts.slice(0, gap + 1)]) {
    if (!under.length && !isDrawing) stretches.push({ content: `${written([stroke[0]!])} m`, along });
    isDrawing = !under.length;
    if (isDrawing) stretches.at(-1)!.content += ` ${drawnOn(stroke)}`;
  }
  return stretches;
}

function written(points: Point[]): string {
  return points
    .flat()
    .map(value => serializeNumber(Number(value.toFixed(4))))
    .join(' ');
}

const drawnOn = ([, ...points]: Stroke) => `${written(points)} ${points.length > 1 ? 'c' : 'l'}`;
