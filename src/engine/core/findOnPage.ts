// Finds a query among the characters of one page.
import type { Quad } from '../../shared/pageSpaces';
import { findText, type FindOptions } from './findText';

/** The break after a line is a character too, one without a quad. */
export interface PageChar {
  c: string;
  line: number;
  quad?: Quad<'shown'>;
}

const UPRIGHT_WITHIN = 0.01;

/** Hits never overlap. Each has one quad for every line that it covers. */
export function findOnPage(chars: PageChar[], query: string, options?: FindOptions): Quad<'shown'>[][] {
  const letters = chars.map(char => char.c);
  return findText(letters, query, options)
    .map(({ first, last }) => quadsByLine(chars.slice(first, last + 1)))
    .filter(quads => quads.length > 0);
}

function quadsByLine(chars: PageChar[]): Quad<'shown'>[] {
  const lines = new Map<number, Quad<'shown'>[]>();
  for (const { line, quad } of chars) {
    if (quad) lines.set(line, [...(lines.get(line) ?? []), quad]);
  }
  return [...lines.values()].map(span);
}

/** One quad around those of a run of characters. */
function span(quads: Quad<'shown'>[]): Quad<'shown'> {
  if (!quads.every(isUpright)) {
    const first = quads[0]!;
    const last = quads.at(-1)!;
    return [first[0], first[1], last[2], last[3], first[4], first[5], last[6], last[7]];
  }
  const xs = quads.flatMap(quad => [quad[0], quad[2]]);
  const ys = quads.flatMap(quad => [quad[1], quad[5]]);
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  return [left, top, right, top, left, bottom, right, bottom];
}

function isUpright([upperLeftX, upperLeftY, , upperRightY, lowerLeftX, lowerLeftY, , lowerRightY]: Quad<'shown'>): boolean {
  const slants = [upperLeftY - upperRightY, lowerLeftY - lowerRightY, upperLeftX - lowerLeftX];
  return slants.every(slant => Math.abs(slant) < UPRIGHT_WITHIN);
}
