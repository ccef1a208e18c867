// The path under construction, in user space: its segments, and the box around it.
import { bounds, type Point, type Rect } from '../base/geometry';
import { serializeNumber } from './syntax/operands';

/** How many points each operator takes. */
const POINTS = { m: 1, l: 1, c: 3, v: 2, y: 2, h: 0 } as const;
type Operator = keyof typeof POINTS;
const OPERATORS = Object.keys(POINTS) as Operator[];

/** A move, four lines and a close. */
const MOST_OF_BOX = 6;
const SAME = 0.5;

/** For all paths without any. */
const NO_RECTS: number[] = [];

export interface Segment {
  operator: Operator;
  points: Point[];
}

export class PathBuilder {
  /** The index of the operation that began it, and how many have built it since. */
  firstOperation = -1;
  operationCount = 0;
  /** Which of its segments begin a rectangle. */
  rects = NO_RECTS;
  /** The operator that asked for it to become a clip. */
  pendingClip?: 'W' | 'W*';

  private readonly start: number;
  private end: number;
  private segmentCount = 0;
  private drawn?: Rect;
  private lastMove?: Point;

  /**
   * `steps` is the list of all paths of one content, since a drawing has some hundred thousand, and nobody asks for most: each
   * operator's place among them, then its points.
   */
  constructor(private readonly steps: number[]) {
    this.start = this.end = steps.length;
  }

  /** What it takes in memory, about. */
  get size(): number {
    return 8 * (this.end - this.start);
  }

  moveTo(target: Point): void {
    this.add('m', [target]);
    this.lastMove = target;
  }

  /** A line or a curve. Without a point to start from, it draws nothing. */
  drawTo(operator: 'l' | 'c' | 'v' | 'y', points: Point[]): void {
    this.add(operator, points);
    if (!this.lastMove) return;
    const box = (this.drawn ??= [...this.lastMove, ...this.lastMove]);
    reachTo(box, this.lastMove);
    for (const end of points) reachTo(box, end);
  }

  close(): void {
    this.add('h', []);
  }

  rectangle([first, ...others]: Point[]): void {
    if (this.rects === NO_RECTS) this.rects = [];
    this.rects.push(this.segmentCount);
    this.moveTo(first!);
    for (const corner of others) this.drawTo('l', [corner]);
    this.close();
  }

  /** As the PDF library measures: with control points, without moves that lead nowhere. Nothing for a path without a point. */
  bounds(): Rect | undefined {
    return this.drawn ?? (this.lastMove && bounds([this.lastMove]));
  }

  get hasCurves(): boolean {
    return this.segments().some(({ points }) => points.length > 1);
  }

  /** Whether it is a rectangle along the axes. */
  get isLevelBox(): boolean {
    if (this.segmentCount > MOST_OF_BOX) return false;
    const [x0, y0, x1, y1] = this.bounds() ?? [0, 0, 0, 0];
    const isSame = (one: number, other: number) => Math.abs(one - other) < SAME;
    const corners = this.segments().flatMap(({ points }) => points);
    return corners.every(([x, y], index) => {
      const [lastX, lastY] = corners.at(index - 1)!;
      const isCorner = (isSame(x, x0) || isSame(x, x1)) && (isSame(y, y0) || isSame(y, y1));
      return isCorner && (isSame(x, lastX) || isSame(y, lastY));
    });
  }

  segments(): Segment[] {
    const { steps, start, end } = this;
    const segments: Segment[] = [];
    for (let at = start; at < end;) {
      const operator = OPERATORS[steps[at++]!]!;
      const points = Array.from({ length: POINTS[operator] }, (): Point => [steps[at++]!, steps[at++]!]);
      segments.push({ operator, points });
    }
    return segments;
  }

  /** Content that builds it again, one segment a line. */
  get commands(): string {
    const written = ({ operator, points }: Segment) => [...points.flat().map(serializeNumber), `${operator}\n`].join(' ');
    return this.segments().map(written).join('');
  }

  private add(operator: Operator, points: Point[]): void {
    const { steps } = this;
    steps.push(OPERATORS.indexOf(operator));
    for (const at of points) steps.push(at[0], at[1]);
    this.end = steps.length;
    this.segmentCount++;
  }
}

function reachTo(box: Rect, [x, y]: Point): void {
  if (x < box[0]) box[0] = x;
  if (y < box[1]) box[1] = y;
  if (x > box[2]) box[2] = x;
  if (y > box[3]) box[3] = y;
}
