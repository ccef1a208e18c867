// Operators that build, paint and clip with paths.
import { expand, intersect, point, transformRect, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { GraphicsState } from '../graphicsState';
import { PathBuilder } from '../PathBuilder';
import type { OperatorHandlers, Step, Walker } from '../Walker';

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
function segment(pointsOf: (step: Step) => Point[], add: (path: PathBuilder, points: Point[]) => void): Handler {
  return ({ path, state, page }, step) => {
    const points = pointsOf(step).map(given => point(given, state.ctm));
    const lengthBefore = path.commands.length;
    path.operations.push(step.index);
    add(path, points);
    page.budget.spend('bytes', path.commands.length - lengthBefore);
  };
}

function pairs(count: number): (step: Step) => Point[] {
  const places = [0, 2, 4].slice(0, count);
  return step => places.map(place => [step.number(place), step.number(place + 1)]);
}

function corners(step: Step): Point[] {
  const [x0, y0] = [step.number(0), step.number(1)];
  const [x1, y1] = [x0 + step.number(2), y0 + step.number(3)];
  return [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
}

function painting({ fill = false, stroke = false, evenOdd = false, close = false }): Handler {
  return (walker, step) => {
    const { path, state } = walker;
    walker.path = new PathBuilder();
    if (close) path.close();
    const box = path.bounds() ?? transformRect([0, 0, 0, 0], state.ctm);
    if ((fill || stroke) && path.operations.length > 0) {
      walker.record(
        step,
        stroke ? expand(box, strokeReach(state)) : box,
        {
          kind: 'path',
          paint: { fill, stroke, evenOdd },
          fill: [...state.fill],
          stroke: [...state.stroke],
          lineWidth: state.lineWidth,
          segments: path.operations.length,
        },
        { pathOps: path.operations, hasClip: path.pendingClip !== undefined, pathCommands: path.commands, pathRects: path.rects },
      );
    }
    if (path.pendingClip) {
      addClip(walker, box, `${path.commands}${path.pendingClip} n\n`);
      walker.newScope();
    }
  };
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
