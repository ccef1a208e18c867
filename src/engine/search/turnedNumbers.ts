// Numbers in groups on a page of Hebrew or Arabic. Their places don't tell from which side the groups are read: those of a
// telephone or card number mostly from the left, but typed without a mark of direction they stand from the right. A search
// tries both.
import { RIGHT_TO_LEFT } from '../../mupdf/text/order/readFromSight';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { insideRect, quadBounds, quadCorners } from '../base/quads';

const NUMBERS = /(?<![\p{L}\p{N}])[+(]?\p{N}[\p{N}\s()+.,:/\u2010-\u2015-]*\p{N}[)+]?(?![\p{L}\p{N}])/gu;
const GROUP = /\+?\p{N}+(?:[.,:/\u2010-\u2015-]\p{N}+)*|./gsu;
const TURNED: Record<string, string> = { '(': ')', ')': '(' };

/**
 * What a search finds besides, with the groups of numbers the other way round. Where one runs over a line's end, the groups of one line
 * may have to be turned, and those of the next not.
 */
export function foundTurned<Hit>(
  lines: TextLine[],
  found: Hit[],
  search: (lines: TextLine[]) => Hit[],
  quadsOf: (hit: Hit) => Quad<'shown'>[],
): Hit[] {
  if (!lines.some(({ text }) => RIGHT_TO_LEFT.test(text))) return [];
  const turned = lines.map(withNumbersTurned);
  if (turned.every((line, at) => line === lines[at])) return [];
  const all = [...found];
  for (const isMeant of [() => true, isEven, (at: number) => !isEven(at)]) {
    const hits = search(lines.map((line, at) => (isMeant(at) ? turned[at]! : line)));
    const places = all.map(quadsOf);
    all.push(...hits.filter(hit => !liesWithin(quadsOf(hit), places)));
  }
  return all.slice(found.length);
}

const isEven = (at: number) => at % 2 === 0;

function withNumbersTurned(line: TextLine): TextLine {
  let chars = line.chars;
  for (const { index: start, 0: numbers } of line.text.matchAll(NUMBERS)) {
    const groups = [...numbers.matchAll(GROUP)].map(({ index, 0: group }) => charsOf(line, start + index, group.length));
    // Those around a single group stay around it.
    if (groups.filter(([first]) => !TURNED[first!.c]).length < 2) continue;
    const turned = groups
      .reverse()
      .flat()
      .map(char => ({ ...char, c: TURNED[char.c] ?? char.c }));
    const first = line.chars.indexOf(charsOf(line, start, 1)[0]!);
    chars = chars.toSpliced(first, turned.length, ...turned);
  }
  return chars === line.chars ? line : { ...line, text: chars.map(({ c }) => c).join(''), chars };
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
function liesWithin(quads: Quad<'shown'>[], found: Quad<'shown'>[][]): boolean {
  const boxes = found.flat().map(quadBounds);
  return quads.every(quad => boxes.some(box => quadCorners(quad).every(corner => insideRect(corner, box))));
}
