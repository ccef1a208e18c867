// Finds a query among the characters of one page.
import type { Quad } from '../../shared/pageSpaces';
import { findText, type FindOptions, type Letter, type Match } from './findText';

/** The break after a line is a character too, one without a quad. */
export interface PageChar extends Letter {
  line: number;
  quad?: Quad<'shown'>;
  bidi?: number;
}

const UPRIGHT_WITHIN = 0.01;

/** Hits never overlap. */
export function findOnPage(chars: PageChar[], query: string, options?: FindOptions): Quad<'shown'>[][] {
  return quadsOfEach(findText(chars, query, options).map(match => charsOfMatch(chars, match)));
}

export const charsOfMatch = (chars: PageChar[], { first, last }: Match) => chars.slice(first, last + 1);

/** Each match has one quad for every line that it covers, or several where the line changes direction. */
export function quadsOfEach(matches: PageChar[][]): Quad<'shown'>[][] {
  return matches.map(quadsOfStretches).filter(quads => quads.length > 0);
}

function quadsOfStretches(chars: PageChar[]): Quad<'shown'>[] {
  const stretches: PageChar[][] = [];
  for (const char of chars) {
    const last = stretches.at(-1)?.[0];
    if (last?.line === char.line && last.bidi === char.bidi) stretches.at(-1)!.push(char);
    else stretches.push([char]);
  }
  const shown = stretches.filter(stretch => stretch.some(({ c }) => c.trim()));
  return shown.map(stretch => span(stretch.flatMap(({ quad }) => (quad ? [quad] : []))));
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
