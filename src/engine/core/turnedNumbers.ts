// Numbers in groups on a page of Hebrew or Arabic. Their places don't tell from which side the groups are read: those of a
// telephone or card number mostly from the left, but typed without a mark of direction they stand from the right. A search
// tries both.
import { RIGHT_TO_LEFT } from '../../mupdf/readFromSight';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { insideRect, quadBounds, quadCorners } from '../base/quads';

const NUMBERS = /(?<![\p{L}\p{N}])[+(]?\p{N}[\p{N}\s()+.,:/\u2010-\u2015-]*\p{N}\)?(?![\p{L}\p{N}])/gu;
const GROUP = /\+?\p{N}+(?:[.,:/\u2010-\u2015-]\p{N}+)*|./gsu;
const TURNED: Record<string, string> = { '(': ')', ')': '(' };

/** A line for each run of such numbers, its groups the other way round. */
export function turnedNumbers(lines: TextLine[]): TextLine[] {
  if (!lines.some(({ text }) => RIGHT_TO_LEFT.test(text))) return [];
  return lines.flatMap(line =>
    [...line.text.matchAll(NUMBERS)].flatMap(({ index: start, 0: numbers }) => {
      const groups = [...numbers.matchAll(GROUP)].map(({ index, 0: group }) => charsOf(line, start + index, group.length));
      const chars = groups
        .reverse()
        .flat()
        .map(char => ({ ...char, c: TURNED[char.c] ?? char.c }));
      return groups.length > 1 ? { ...line, text: chars.map(({ c }) => c).join(''), chars } : [];
    }),
  );
}

function charsOf({ chars }: TextLine, start: number, length: number): TextChar[] {
  let offset = 0;
  return chars.filter(({ c }) => {
    const at = offset;
    offset += c.length;
    return at >= start && at < start + length;
  });
}

/** True for a match that was found the usual way too. */
export function liesWithin(quads: Quad<'shown'>[], found: Quad<'shown'>[][]): boolean {
  const boxes = found.flat().map(quadBounds);
  return quads.every(quad => boxes.some(box => quadCorners(quad).every(corner => insideRect(corner, box))));
}
