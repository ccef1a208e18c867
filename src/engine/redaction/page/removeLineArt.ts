// Takes line art out from under marks, figure by figure: one path may hold all the outlined letters of a line.
import { bounds, concat, expand, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { PathObject } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import { serializeNumber } from '../../content/syntax/operands';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { covers, intersects, mappedCorners, rectPatch, type Patch } from '../areas';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';

/** An operation that builds a path, with its points on the page as shown. */
interface Segment {
  operation: ContentOperation;
  points: Point[];
}

/** A subpath, with the points of all its segments. */
interface Figure {
  segments: Segment[];
  points: Point[];
}

export interface LineArtJob {
  patches: Patch[];
  method: 'covered' | 'touched';
  userToPage: Matrix;
  /** What stays of a figure runs straight through the marks, which changes nothing beside them. */
  straightens: boolean;
  /** Whether what the operation draws stays in any case. */
  isSpared(index: number): boolean;
}

const BUILDS = new Set(['m', 'l', 'c', 'v', 'y', 'h', 're']);
const DRAWS_ON = new Set(['l', 'c', 'v', 'y']);
const ENDS = new Set(['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*', 'n']);
/** A clip of so few points is a frame, and tells nothing. */
const FRAME_POINTS = 5;

export function removeLineArt(rewrite: ContentRewrite, job: LineArtJob): void {
  const saved: Matrix[] = [];
  let toPage = concat(rewrite.source.initialCTM, job.userToPage);
  let figures: Figure[] = [];
  let clips = false;

  rewrite.operations.forEach((operation, index) => {
    const { operator, operands } = operation;
    if (operator === 'q') saved.push(toPage);
    else if (operator === 'Q') toPage = saved.pop() ?? toPage;
    else if (operator === 'cm' && operands.length >= 6) toPage = concat(numbersOf(operation).slice(-6) as Matrix, toPage);
    else if (operator === 'W' || operator === 'W*') clips = true;
    else if (BUILDS.has(operator)) addSegment(figures, operation, toPage);
    else if (operator === 'sh' && !job.isSpared(index)) removeShading(rewrite, index, job);
    else if (ENDS.has(operator)) {
      if (!job.isSpared(index) && removeFigures(figures, operation, rewrite.objects.get(index), clips, job))
        rewrite.touched.add(index);
      [figures, clips] = [[], false];
    }
  });
}

function numbersOf({ operands }: ContentOperation): number[] {
  return operands.map(operand => (typeof operand === 'number' ? operand : 0));
}

function addSegment(figures: Figure[], operation: ContentOperation, toPage: Matrix): void {
  const { operator } = operation;
  if (operator === 'm' || operator === 're' || !figures.length) figures.push({ segments: [], points: [] });
  const points = pointsOf(operation, toPage);
  figures.at(-1)!.segments.push({ operation, points });
  figures.at(-1)!.points.push(...points);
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
  const going = painted ? paintedUnderMarks(drawn, painted, job) : [];
  const stopsPainting = going.length > 0 && (going.length === drawn.length || (clips && job.method === 'touched'));
  if (stopsPainting) replaceOperation(ending, clips ? 'n' : '');
  // A clip keeps what reaches beyond the marks: without it, other content would spread or vanish there.
  const taken = clips ? drawn.filter(figure => figure.points.length > FRAME_POINTS && isCovered(figure, 0, job)) : going;
  const stretches = job.straightens ? drawn.flatMap(figure => stretchesUnderMarks(figure, painted, job)) : [];
  stretches.forEach(straighten);
  for (const { segments } of taken) for (const { operation } of segments) replaceOperation(operation, '');
  if (clips && taken.length > 0 && taken.length === drawn.length)
    replaceOperation(taken[0]!.segments[0]!.operation, '0 0 0 0 re');
  return going.length + taken.length + stretches.length > 0;
}

/**
 * The runs of curves and lines that lie under one mark from end to end: a signature whose tail reaches beyond it.
 * A dashed line keeps them, since its dashes beside the mark would shift.
 */
function stretchesUnderMarks({ segments, points }: Figure, painted: ObjectDetail | undefined, job: LineArtJob): Segment[][] {
  if (points.length <= FRAME_POINTS || (isStroked(painted) && painted.before.dash.length > 0)) return [];
  const reach = painted ? reachOf(painted, job) : 0;
  const box = expand(bounds(points), 1);
  const near = job.patches.filter(patch => intersects(patch.box, box));
  const stretches: Segment[][] = [];
  let around: Patch[] = [];
  for (let at = 1; near.length > 0 && at < segments.length; at++) {
    const [start, segment] = [segments[at - 1]!.points.at(-1), segments[at]!];
    const isDrawnOn = start && DRAWS_ON.has(segment.operation.operator) && segment.points.length > 0;
    const covering = (patches: Patch[]) =>
      isDrawnOn ? patches.filter(patch => hides(patch, [start, ...segment.points], reach)) : [];
    around = covering(around);
    if (around.length > 0) stretches.at(-1)!.push(segment);
    else if ((around = covering(near)).length > 0) stretches.push([segment]);
  }
  return stretches.filter(stretch => stretch.length > 1 || stretch[0]!.operation.operator !== 'l');
}

function straighten(stretch: Segment[]): void {
  const last = stretch.at(-1)!.operation;
  for (const { operation } of stretch) replaceOperation(operation, '');
  replaceOperation(last, `${numbersOf(last).slice(-2).map(serializeNumber).join(' ')} l`);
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
