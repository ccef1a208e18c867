// Finds a query among the characters of one page.
import type { SearchArgs } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { fold, foldQuery, type FoldedText } from './foldText';

/** The break after a line is a character too, one without a quad. */
export interface PageChar {
  c: string;
  line: number;
  quad?: Quad<'shown'>;
}

const WORD = /[\p{L}\p{N}_]/u;
const MARK = /^\p{M}/u;
const UPRIGHT_WITHIN = 0.01;

/** Hits never overlap. Each has one quad for every line that it covers. */
export function findOnPage(
  chars: PageChar[],
  query: string,
  { caseSensitive = false, wholeWord = false }: Pick<SearchArgs, 'caseSensitive' | 'wholeWord'> = {},
): Quad<'shown'>[][] {
  const wanted = foldQuery(query, caseSensitive);
  if (!wanted) return [];
  const letters = chars.map(char => char.c);
  const page = fold(letters, caseSensitive);
  const hits: Quad<'shown'>[][] = [];

  for (let start = page.text.indexOf(wanted); start >= 0;) {
    const end = start + wanted.length;
    const first = page.from[start]!;
    const last = page.from[end - 1]!;
    const touchesWord = WORD.test(letters[first - 1] ?? '') || WORD.test(letters[last + 1] ?? '');
    const counts = coversWholeLetters(page, start, end) && !(wholeWord && touchesWord);
    const quads = counts ? quadsByLine(chars.slice(first, last + 1)) : [];
    if (quads.length) hits.push(quads);
    start = page.text.indexOf(wanted, counts ? end : start + 1);
  }
  return hits;
}

/** So that "e" finds no "é", and "f" no half of a ligature. */
function coversWholeLetters({ text, from }: FoldedText, start: number, end: number): boolean {
  return from[start - 1] !== from[start] && from[end] !== from[end - 1] && !MARK.test(text.slice(end, end + 2));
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
