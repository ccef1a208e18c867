// Operators that build, paint and clip with paths.
import { expand, intersect, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { GraphicsState } from '../graphicsState';
import type { PathBuilder } from '../PathBuilder';
import type { OperatorHandlers, Step, Walker } from '../Walker';

/** Or a colour of another space. */
const SETS_PATTERN = /scn$/i;

type Handler = OperatorHandlers[string];

export const pathOperators: OperatorHandlers = {
  m: segment(pairs(1), (path, [target]) => path.moveTo(target!)),
  l: segment(pairs(1), (path, points) => path.drawTo('l', points)),
  c: segment(pairs(3), (path, points) => path.drawTo('c', points)),
  v: segment(pairs(2), (path, points) => path.drawTo('v', points)),
  y: segment(pairs(2), (path, points) => path.drawTo('y', points)),
  h: segment(pairs(0), path => path.close()),
  re: segment(corners, (path, points) => path.rectangle(points)),
  W: ({ path }) => (path.pendingClip = 'W'),
  'W*': ({ path }) => (path.pendingClip = 'W*'),

  S: painting({ stroke: true }),
  s: painting({ stroke: true, close: true }),
  f: painting({ fill: true }),
  F: painting({ fill: true }),
  'f*': painting({ fill: true, evenOdd: true }),
  B: painting({ fill: true, stroke: true }),
  'B*': painting({ fill: true, stroke: true, evenOdd: true }),
  b: painting({ fill: true, stroke: true, close: true }),
  'b*': painting({ fill: true, stroke: true, evenOdd: true, close: true }),
  n: painting({}),
};

/** `add` gets the operation's points in user space. */
function segment(pointsOf: (step: Step, ctm: Matrix) => Point[], add: (path: PathBuilder, points: Point[]) => void): Handler {
  return ({ path, state, page }, step) => {
    const points = pointsOf(step, state.ctm);
    const sizeBefore = path.size;
    if (path.operationCount++ === 0) path.firstOperation = step.index;
    add(path, points);
    page.budget.spend('bytes', path.size - sizeBefore);
  };
}

function pairs(count: number): (step: Step, ctm: Matrix) => Point[] {
  const places = [0, 2, 4].slice(0, count);
  return (step, ctm) => places.map(place => point([step.number(place), step.number(place + 1)], ctm));
}

function corners(step: Step, ctm: Matrix): Point[] {
  const [x0, y0] = [step.number(0), step.number(1)];
  const [x1, y1] = [x0 + step.number(2), y0 + step.number(3)];
  const around: Point[] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  return around.map(corner => point(corner, ctm));
}

function painting({ fill = false, stroke = false, evenOdd = false, close = false }): Handler {
  const paint = { fill, stroke, evenOdd };
  return (walker, step) => {
    const { state } = walker;
    if (close) walker.path.close();
    const path = walker.takePath();
    const box = path.bounds() ?? transformRect([0, 0, 0, 0], state.ctm);
    const reach = stroke ? expand(box, strokeReach(state)) : box;
    if ((fill || stroke) && path.operationCount > 0 && !passesOver(walker, reach)) {
      walker.record(
        step,
        reach,
        {
          kind: 'path',
          paint,
          fill: state.fill,
          stroke: state.stroke,
          lineWidth: state.lineWidth,
          segments: path.operationCount,
        },
        { path, hasClip: path.pendingClip !== undefined },
      );
    }
    if (path.pendingClip) {
      addClip(walker, box, walker.page.options.withoutClips ? '' : `${path.commands}${path.pendingClip} n\n`);
      walker.newScope();
    }
  };
}

function passesOver({ state, page }: Walker, box: Rect): boolean {
  const { needsPath } = page.options;
  if (!needsPath || [state.fillCommand, state.strokeCommand].some(command => SETS_PATTERN.test(command))) return false;
  if (needsPath(transformRect(box, page.model.userToPage))) return false;
  page.budget.spend('objects');
  return true;
}

/** `commands` is content that sets the clip in user space. */
export function addClip(walker: Walker, box: Rect, commands: string): void {
  const { state } = walker;
  state.clip = intersect(box, state.clip ?? box);
  state.clips = walker.appended(state.clips, commands);
}

/** How far a stroke may reach beyond its path, in user space. */
export function strokeReach({ ctm, lineWidth, lineJoin, miter }: GraphicsState): number {
  const isMitred = lineJoin === 0;
  return Math.max(0.5, lineWidth * largestStretch(ctm)) * (isMitred ? Math.max(1, miter) : 1);
}

/** The most that the matrix lengthens a line of any direction: its largest singular value. */
export function largestStretch([a, b, c, d]: Matrix): number {
  const squares = a * a + b * b + c * c + d * d;
  const determinant = a * d - b * c;
  return Math.sqrt((squares + Math.sqrt(Math.max(0, squares * squares - 4 * determinant * determinant))) / 2);
}
