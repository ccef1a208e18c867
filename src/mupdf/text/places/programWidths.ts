// Photoshop states no widths for its fonts, and readers then take each letter for as wide as it is high. Who marks a word would mark
// the next letters, too. Where letters lie on each other like that, they are as wide as their font's program has them.
import type { DisplayList, Page } from 'mupdf';
import type { TextLine } from '../../../shared/operations/core';
import type { Point } from '../../../shared/pageSpaces';
import { drawnAdvances } from '../../drawing/glyphInk';
import { extentOf, placeOf, spanOf } from './linePlaces';

/** Of a letter's width: the next one begins before that. */
const [CLOSEST, FARTHEST] = [0.1, 0.75];
/** Letters of these scripts are hardly as wide as high. */
const NARROW = /[\d\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u;
const WIDEST = 0.95;

export function withProgramWidths(source: Page | DisplayList, blocks: TextLine[][]): TextLine[][] {
  if (!('runPageContents' in source) || !blocks.some(lines => lines.some(liesOnItself))) return blocks;
  const advances = new Map<number, Point<'shown'>>();
  drawnAdvances(source, (origin, advance) => advances.set(placeOf(origin), advance));
  return blocks.map(lines => lines.map(line => (liesOnItself(line) ? withAdvances(line, advances) : line)));
}

/** Most of its letters reach over the next one. Of a letter that stands alone, its width has to tell. Recognised text often does so. */
function liesOnItself({ chars, direction }: TextLine): boolean {
  if (chars.some(({ isInvisible }) => isInvisible)) return false;
  let [steps, onNext] = [0, 0];
  let last = { from: NaN, to: NaN };
  for (const { quad } of chars) {
    const span = spanOf(quad, direction);
    const share = (span.from - last.from) / (last.to - last.from);
    if (Math.abs(share) > CLOSEST) steps++;
    if (share > CLOSEST && share < FARTHEST) onNext++;
    last = span;
  }
  if (steps) return 2 * onNext > steps;
  return chars.some(({ c, quad, size }) => {
    const { from, to } = spanOf(quad, direction);
    return NARROW.test(c) && to - from > WIDEST * size;
  });
}

function withAdvances(line: TextLine, advances: ReadonlyMap<number, Point<'shown'>>): TextLine {
  const chars = line.chars.map(char => {
    const { quad, origin } = char;
    const [x, y] = advances.get(placeOf(origin)) ?? [Infinity, Infinity];
    if (Math.hypot(x, y) >= Math.hypot(quad[6] - quad[4], quad[7] - quad[5])) return char;
    const [left, top, , , start, foot] = quad;
    return { ...char, quad: [left, top, left + x, top + y, start, foot, start + x, foot + y] satisfies typeof quad };
  });
  return { ...line, chars, bbox: extentOf(chars) };
}
