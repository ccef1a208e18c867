// Lines as they are copied. The cells of a table's row are lines of their own on the page, and one line in a table elsewhere.
import type { TextLine } from '../../../shared/operations/core';

/** Where a line stands across its direction, and from where to where along it. */
export interface RowPlace {
  direction: TextLine['direction'];
  baseline: number;
  start: number;
  end: number;
  size: number;
}

export interface CopiedLine {
  text: string;
  place?: RowPlace;
}

/** A share of the letters' size. */
const SAME_ROW = 0.2;

export function rowPlace({ chars, direction }: TextLine): RowPlace | undefined {
  const first = chars[0];
  if (!first) return undefined;
  const [dx, dy] = direction;
  const alongs = [first, chars.at(-1)!].flatMap(({ quad }) => [quad[4] * dx + quad[5] * dy, quad[6] * dx + quad[7] * dy]);
  const baseline = first.origin[1] * dx - first.origin[0] * dy;
  return { direction, baseline, start: Math.min(...alongs), end: Math.max(...alongs), size: first.size };
}

/** With a tab between pieces that follow each other on one row. */
export function copiedText(lines: CopiedLine[]): string {
  return lines.map(({ text, place }, at) => (at ? (areOneRow(lines[at - 1]!.place, place) ? '\t' : '\n') : '') + text).join('');
}

function areOneRow(a: RowPlace | undefined, b: RowPlace | undefined): boolean {
  if (!a || !b || a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1] < 0.999) return false;
  const near = SAME_ROW * Math.max(a.size, b.size);
  return Math.abs(a.baseline - b.baseline) < near && (b.start > a.end - near || b.end < a.start + near);
}
