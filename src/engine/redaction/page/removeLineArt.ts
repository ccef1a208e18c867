// Takes line art out from under marks, figure by figure: one path may hold all the outlined letters of a line.
import { bounds, concat, distance, expand, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { PathObject } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import { serializeNumber } from '../../content/syntax/operands';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { covers, intersects, mappedCorners, rectPatch, type Patch } from '../areas';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';
import { cutOutline, shownStretches, writeWhole, type Outline, type Part, type Stroke } from './cutFigure';

/** An operation that builds a path. */
interface Step {
  operation: ContentOperation;
  toPage: Matrix;
}

/** With its points on the page as shown. */
interface Segment {
  operation: ContentOperation;
  points: Point[];
}

/** A subpath, with the points of all its segments. */
interface Figure {
  segments: Segment[];
  points: Point[];
  toPage: Matrix;
}

/** What is left of a figure. */
interface Cut {
  parts: Part[];
  isClosed: boolean;
}

export interface LineArtJob {
  patches: Patch[];
  method: 'covered' | 'touched';
  userToPage: Matrix;
  /** Nobody will see into the marks: what reaches under them is cut at their edges. */
  cuts: boolean;
  /** Whether what the operation draws stays in any case. */
  isSpared(index: number): boolean;
}

const BUILDS = new Set(['m', 'l', 'c', 'v', 'y', 'h', 're']);
const ENDS = new Set(['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*', 'n']);
/** Before they paint, these close the last figure. */
const CLOSES = /^[sb]/;
/** A clip of so few points is a frame, and tells nothing. */
const FRAME_POINTS = 5;

export function removeLineArt(rewrite: ContentRewrite, job: LineArtJob): void {
  const saved: Matrix[] = [];
  let toPage = concat(rewrite.source.initialCTM, job.userToPage);
  let path: Step[] = [];
  let clips = false;

  rewrite.operations.forEach((operation, index) => {
    const { operator, operands } = operation;
    if (operator === 'q') saved.push(toPage);
    else if (operator === 'Q') toPage = saved.pop() ?? toPage;
    else if (operator === 'cm' && operands.length >= 6) toPage = concat(numbersOf(operation).slice(-6) as Matrix, toPage);
    else if (operator === 'W' || operator === 'W*') clips = true;
    else if (BUILDS.has(operator)) path.push({ operation, toPage });
    else if (operator === 'sh' && !job.isSpared(index)) removeShading(rewrite, index, job);
    else if (ENDS.has(operator)) {
      const painted = rewrite.objects.get(index);
      // Of the paths that are painted, only those near marks are objects: a drawing has some hundred thousand others.
      if ((painted || clips) && !job.isSpared(index) && removeFigures(figuresOf(path), operation, painted, clips, job))
        rewrite.touched.add(index);
      [path, clips] = [[], false];
    }
  });
}

function numbersOf({ operands }: ContentOperation): number[] {
  return operands.map(operand => (typeof operand === 'number' ? operand : 0));
}

function figuresOf(path: Step[]): Figure[] {
  const figures: Figure[] = [];
  for (const { operation, toPage } of path) {
    const { operator } = operation;
    if (operator === 'm' || operator === 're' || !figures.length) figures.push({ segments: [], points: [], toPage });
    const points = pointsOf(operation, toPage);
    figures.at(-1)!.segments.push({ operation, points });
    figures.at(-1)!.points.push(...points);
  }
  return figures;
}

function pointsOf(operation: ContentOperation, toPage: Matrix): Point[] {
  const values = numbersOf(operation);
  const [x = 0, y = 0, width = 0, height = 0] = values;
  if (operation.operator === 're') return mappedCorners([x, y, x + width, y + height], toPage);
  return Array.from({ length: values.length >> 1 }, (_, at) => point([values[2 * at]!, values[2 * at + 1]!], toPage));
}

/** `painted` is missing for a path that only clips. Answers whether anything went. */
function removeFigures(
  figures: Figure[],
  ending: ContentOperation,
  painted: ObjectDetail | undefined,
  clips: boolean,
  job: LineArtJob,
): boolean {
  const drawn = figures.filter(figure => figure.points.length > 0);
  const cuts = job.cuts ? cutsUnderMarks(drawn, ending, painted, clips, job) : new Map<Figure, Cut>();
  const isHidden = (figure: Figure, encloses: boolean) => {
    const { parts } = cuts.get(figure) ?? {};
    return parts !== undefined && (encloses ? !parts.length : parts.every(({ under }) => under.length > 0));
  };
  const covered = painted ? paintedUnderMarks(drawn, painted, job) : [];
  const going = painted ? drawn.filter(figure => covered.includes(figure) || isHidden(figure, !isLine(painted))) : [];
  const stopsPainting = going.length > 0 && (going.length === drawn.length || (clips && job.method === 'touched'));
  // A clip keeps what reaches beyond the marks: without it, other content would spread or vanish there.
  const taken = clips
    ? drawn.filter(figure => figure.points.length > FRAME_POINTS && (isCovered(figure, 0, job) || isHidden(figure, true)))
    : going;
  for (const figure of taken) replaceFigure(figure, '');
  for (const figure of [...taken, ...covered]) cuts.delete(figure);
  const isLastChanged = taken.includes(drawn.at(-1)!) || cuts.has(drawn.at(-1)!);
  const dashed = writeCuts(cuts, painted, clips);
  const isEmpty = dashed !== '' && drawn.every(figure => taken.includes(figure) || cuts.has(figure));
  if (stopsPainting) replaceOperation(ending, clips ? 'n' : '');
  else if (dashed || (isLastChanged && CLOSES.test(ending.operator)))
    replaceOperation(ending, `${isEmpty ? '' : endingOf(ending, isLastChanged)} ${dashed}`.trim());
  if (clips && taken.length > 0 && taken.length === drawn.length)
    replaceOperation(taken[0]!.segments[0]!.operation, '0 0 0 0 re');
  return going.length + taken.length + cuts.size > 0;
}

function replaceFigure({ segments: [first, ...others] }: Figure, content: string): void {
  replaceOperation(first!.operation, content);
  for (const { operation } of others) replaceOperation(operation, '');
}

/** The last figure may be another now. */
function endingOf({ operator }: ContentOperation, isLastChanged: boolean): string {
  return CLOSES.test(operator) ? `${isLastChanged ? '' : 'h '}${operator[0]!.toUpperCase()}${operator.slice(1)}` : operator;
}

function cutsUnderMarks(
  figures: Figure[],
  ending: ContentOperation,
  painted: ObjectDetail | undefined,
  clips: boolean,
  job: LineArtJob,
): Map<Figure, Cut> {
  const cuts = new Map<Figure, Cut>();
  const reach = painted ? reachOf(painted, job) : 0;
  // The dashes around a filled shape would shift.
  if (isStroked(painted) && painted.before.dash.length > 0 && !isLine(painted)) return cuts;
  for (const figure of figures) {
    if (clips && figure.points.length <= FRAME_POINTS) continue;
    const box = expand(bounds(figure.points), 1);
    const patches = job.patches.filter(patch => intersects(patch.box, box));
    const closes = !isStroked(painted) || (figure === figures.at(-1) && CLOSES.test(ending.operator));
    const outline = patches.length > 0 && outlineOf(figure, closes);
    const parts = outline && cutOutline(outline, { patches, toPage: figure.toPage, reach });
    if (parts) cuts.set(figure, { parts, isClosed: outline.isClosed });
  }
  return cuts;
}

/** Undefined for one that goes on after it was closed. */
function outlineOf({ segments }: Figure, closes: boolean): Outline | undefined {
  const strokes: Stroke[] = [];
  let isClosed = false;
  let start: Point | undefined;
  let at: Point = [0, 0];
  const drawTo = (...points: Point[]) => {
    strokes.push([at, ...points]);
    at = points.at(-1)!;
  };
  for (const { operation } of segments) {
    const [x = 0, y = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0] = numbersOf(operation);
    if (isClosed || (!start && !/^(m|re)$/.test(operation.operator))) return undefined;
    if (operation.operator === 'm') start = at = [x, y];
    else if (operation.operator === 'l') drawTo([x, y]);
    else if (operation.operator === 'c') drawTo([x, y], [x2, y2], [x3, y3]);
    else if (operation.operator === 'v') drawTo(at, [x, y], [x2, y2]);
    else if (operation.operator === 'y') drawTo([x, y], [x2, y2], [x2, y2]);
    else if (operation.operator === 're') {
      start = at = [x, y];
      for (const corner of [
        [x + x2, y],
        [x + x2, y + y2],
        [x, y + y2],
      ] as Point[])
        drawTo(corner);
    }
    isClosed = operation.operator === 'h' || operation.operator === 're';
  }
  isClosed ||= closes;
  if (isClosed && start && distance(at, start) > 0) drawTo(start);
  return strokes.length ? { strokes, isClosed } : undefined;
}

/** Answers what has to be drawn after the path: pieces of dashed lines, each with its own place in the pattern. */
function writeCuts(cuts: Map<Figure, Cut>, painted: ObjectDetail | undefined, clips: boolean): string {
  if (!isLine(painted) || clips) {
    for (const [figure, { parts, isClosed }] of cuts) replaceFigure(figure, writeWhole(parts, isClosed));
    return '';
  }
  const { dash, dashPhase } = painted.before;
  const setDash = (phase: number) => `[${dash.map(serializeNumber).join(' ')}] ${serializeNumber(Number(phase.toFixed(4)))} d`;
  const pieces: string[] = [];
  for (const [figure, { parts, isClosed }] of cuts) {
    const shown = shownStretches(parts, isClosed && !dash.length);
    replaceFigure(figure, dash.length ? '' : shown.map(({ content }) => content).join(' '));
    if (dash.length) pieces.push(...shown.map(({ content, along }) => `${setDash(dashPhase + along)} ${content} S`));
  }
  return pieces.length ? [...pieces, setDash(dashPhase)].join(' ') : '';
}

/** Without anything that it encloses. */
function isLine(painted: ObjectDetail | undefined): painted is ObjectDetail & { object: PathObject } {
  return isStroked(painted) && !painted.object.paint.fill;
}

function isStroked(painted: ObjectDetail | undefined): painted is ObjectDetail & { object: PathObject } {
  return painted?.object.kind === 'path' && painted.object.paint.stroke;
}

/** How far the ink lies beside the path, on the page. */
function reachOf(painted: ObjectDetail, { userToPage }: LineArtJob): number {
  if (!isStroked(painted)) return 0;
  const [a, b, c, d] = concat(painted.object.ctm, userToPage);
  return (painted.object.lineWidth * Math.sqrt(Math.abs(a * d - b * c))) / 2;
}

function paintedUnderMarks(figures: Figure[], painted: ObjectDetail, job: LineArtJob): Figure[] {
  const { object } = painted;
  const near = job.patches.filter(patch => intersects(patch.box, object.pageBBox));
  if (object.kind !== 'path' || !near.length) return [];
  if (object.clipBBox && isBoxCovered(object.clipBBox, job)) return figures;
  const reach = reachOf(painted, job);
  if (job.method === 'covered') return figures.filter(figure => isCovered(figure, reach, { ...job, patches: near }));

  const boxOf = (figure: Figure) => expand(bounds(figure.points), reach);
  const touched = figures.filter(figure => near.some(patch => intersects(patch.box, boxOf(figure))));
  // The holes of a filled figure go with it, or they would be filled in its place.
  const outlines = object.paint.fill ? touched.map(figure => rectPatch(boxOf(figure))) : [];
  return figures.filter(figure => touched.includes(figure) || outlines.some(outline => covers(outline, figure.points)));
}

function isCovered({ points }: Figure, reach: number, { patches }: LineArtJob): boolean {
  return patches.some(patch => hides(patch, points, reach));
}

function hides(patch: Patch, points: Point[], reach: number): boolean {
  return covers(patch, points) && covers(rectPatch(expand(patch.box, -reach)), points);
}

function isBoxCovered(box: Rect, { patches, userToPage }: LineArtJob): boolean {
  return patches.some(patch => covers(patch, mappedCorners(box, userToPage)));
}

function removeShading(rewrite: ContentRewrite, index: number, job: LineArtJob): void {
  const object = rewrite.objects.get(index)?.object;
  if (!object) return;
  const box = object.clipBBox ?? object.bbox;
  const isTouched = job.patches.some(patch => intersects(patch.box, transformRect(box, job.userToPage)));
  if (job.method === 'touched' ? isTouched : isBoxCovered(box, job)) rewrite.remove(index);
}
