// The path under construction, in user space: as content that builds it again, and as the box around it.
import { bounds, type Point, type Rect } from '../base/geometry';
import { serializeNumber } from './syntax/operands';

export class PathBuilder {
  /** The indexes of the operations that built it. */
  readonly operations: number[] = [];
  commands = '';
  /** Where in `commands` each rectangle begins. */
  readonly rects: number[] = [];
  /** The operator that asked for it to become a clip. */
  pendingClip?: 'W' | 'W*';

  private readonly drawnPoints: Point[] = [];
  private lastMove?: Point;

  moveTo(target: Point): void {
    this.write('m', [target]);
    this.lastMove = target;
  }

  /** A line or a curve. Without a point to start from, it draws nothing. */
  drawTo(operator: 'l' | 'c' | 'v' | 'y', points: Point[]): void {
    this.write(operator, points);
    if (this.lastMove) this.drawnPoints.push(this.lastMove, ...points);
  }

  close(): void {
    this.commands += 'h\n';
  }

  rectangle([first, ...others]: Point[]): void {
    this.rects.push(this.commands.length);
    this.moveTo(first!);
    for (const corner of others) this.drawTo('l', [corner]);
    this.close();
  }

  /** As the PDF library measures: with control points, without moves that lead nowhere. Nothing for a path without a point. */
  bounds(): Rect | undefined {
    return this.lastMove && bounds(this.drawnPoints.length > 0 ? this.drawnPoints : [this.lastMove]);
  }

  private write(operator: string, points: Point[]): void {
    this.commands += [...points.map(([x, y]) => `${serializeNumber(x)} ${serializeNumber(y)}`), `${operator}\n`].join(' ');
  }
}
