// Takes line art out from under marks, figure by figure: one path may hold all the outlined letters of a line.
import { bounds, concat, expand, IDENTITY, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { ObjectDetail } from '../../content/pageDetails';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { covers, holds, intersects, mappedCorners, type Patch } from '../areas';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';

/** A subpath, with its points on the page as shown. */
interface Figure {
  operations: ContentOperation[];
  points: Point[];
}

export interface LineArtJob {
  patches: Patch[];
  method: 'covered' | 'touched';
  userToPage: Matrix;
}

const BUILDS = new Set(['m', 'l', 'c', 'v', 'y', 'h', 're']);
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
    else if (operator === 'sh') removeShading(rewrite, index, job);
    else if (ENDS.has(operator)) {
      if (removeFigures(figures, operation, rewrite.objects.get(index), clips, job)) rewrite.touched.add(index);
      [figures, clips] = [[], false];
    }
  });
}

function numbersOf({ operands }: ContentOperation): number[] {
  return operands.map(operand => (typeof operand === 'number' ? operand : 0));
}

function addSegment(figures: Figure[], operation: ContentOperation, toPage: Matrix): void {
  const { operator } = operation;
  if (operator === 'm' || operator === 're' || !figures.length) figures.push({ operations: [], points: [] });
  const { operations, points } = figures.at(-1)!;
  const values = numbersOf(operation);
  const [x = 0, y = 0, width = 0, height = 0] = values;
  operations.push(operation);
  if (operator === 're') points.push(...mappedCorners([x, y, x + width, y + height], toPage));
  else for (let at = 0; at + 1 < values.length; at += 2) points.push(point([values[at]!, values[at + 1]!], toPage));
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
  for (const { operations } of taken) for (const operation of operations) replaceOperation(operation, '');
  if (clips && taken.length > 0 && taken.length === drawn.length) replaceOperation(taken[0]!.operations[0]!, '0 0 0 0 re');
  return going.length + taken.length > 0;
}

function paintedUnderMarks(figures: Figure[], { object }: ObjectDetail, job: LineArtJob): Figure[] {
  const near = job.patches.filter(patch => intersects(patch.box, object.pageBBox));
  if (object.kind !== 'path' || !near.length) return [];
  if (object.clipBBox && isBoxCovered(object.clipBBox, job)) return figures;
  const [a, b, c, d] = concat(object.ctm, job.userToPage);
  const reach = object.paint.stroke ? (object.lineWidth * Math.sqrt(Math.abs(a * d - b * c))) / 2 : 0;
  if (job.method === 'covered') return figures.filter(figure => isCovered(figure, reach, { ...job, patches: near }));

  const boxOf = (figure: Figure) => expand(bounds(figure.points), reach);
  const touched = figures.filter(figure => near.some(patch => intersects(patch.box, boxOf(figure))));
  // The holes of a filled figure go with it, or they would be filled in its place.
  const outlines = object.paint.fill ? touched.map(figure => boxPatch(boxOf(figure))) : [];
  return figures.filter(figure => touched.includes(figure) || outlines.some(outline => covers(outline, figure.points)));
}

function boxPatch(box: Rect): Patch {
  return { box, corners: mappedCorners(box, IDENTITY), isFromText: false };
}

function isCovered({ points }: Figure, reach: number, { patches }: LineArtJob): boolean {
  return patches.some(
    patch => holds(patch, points[0]!) && covers(patch, points) && covers(boxPatch(expand(patch.box, -reach)), points),
  );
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
