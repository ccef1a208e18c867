// A page's lines as the text layer has them, and the quads of stretches of them.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readText, TEXT_OPTIONS } from '../../mupdf/text/readText';
import { clamp } from '../../shared/clamp';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { distance, expand, type Rect } from '../base/geometry';
import { quadBounds, quadCenter } from '../base/quads';
import { WRAPS_ANYWHERE } from '../search/findText';
import { linesSeenOn } from '../paragraphs/seenLines';
import { holds, intersects, patchesOf, type Patch } from './areas';

const ENDS_WORD = new RegExp(`\\s|${WRAPS_ANYWHERE.source}`, 'u');
/** Below the baseline, of the height of the letter's box, or else of its size. */
const TAIL = 0.25;
/** In text sizes. Some fonts state heights that reach into the next lines. */
const TALL = 2;
/** The same, above the baseline: with the accents of capitals. */
const ASCENT = 1;

export const isBlank = (text: string) => text.trim() === '';

/** Within a point of a patch. */
export function isNearTo(patches: Patch[]): (bbox: Rect) => boolean {
  return bbox => patches.some(patch => intersects(expand(bbox, 1), patch.box));
}

/** Quicker than the whole text, but without the letters that only their shape tells. */
export function linesAround(pdf: PDFDocument, index: number, patches: Patch[]): TextLine[] {
  return destroyAfter(pdf.loadPage(index), page =>
    readText(page, TEXT_OPTIONS, isNearTo(patches), { lines: linesSeenOn(pdf, index) }),
  );
}

/** In UTF-16 units. */
export function charsWithin({ chars }: Pick<TextLine, 'chars'>, start: number, end: number): TextChar[] {
  let next = 0;
  return chars.filter(({ c }) => {
    const at = next;
    next += c.length;
    return at >= start && at < end;
  });
}

/**
 * Around the characters from `start` to `end`, in UTF-16 units, without white space. One for each stretch of one direction:
 * where a line changes it, other words may lie between them. A ligature that the range begins within is taken whole.
 */
export function quadsOfRange({ chars, direction }: TextLine, start: number, end: number): Quad<'shown'>[] {
  const stretches: { bidi: number; letters: TextChar[] }[] = [];
  let offset = 0;
  const ends = chars.map(({ c }) => (offset += c.length));
  const last = ends.findIndex(at => at >= end);
  let first = ends.findIndex(at => at > start);
  if (first < 0) return [];
  while (first > 0 && isOfLigature(chars[first]!, chars[first - 1]!)) first--;
  for (const char of inWholeWords(chars, first, last < 0 ? chars.length - 1 : last)) {
    if (stretches.at(-1)?.bidi !== char.bidi) stretches.push({ bidi: char.bidi, letters: [] });
    if (!isBlank(char.c)) stretches.at(-1)!.letters.push(char);
  }
  return stretches.filter(({ letters }) => letters.length).map(({ letters }) => quadAround(letters, direction));
}

/** No higher than the line, as long as that holds the middle of every letter: by this they are taken. */
function quadAround(letters: TextChar[], direction: TextLine['direction']): Quad<'shown'> {
  const quads = letters.map(({ quad }) => quad);
  const low = mergeLineQuads(letters.map(withinLine), direction);
  const [patch] = patchesOf([{ rect: quadBounds(low), quads: [low] }]);
  return quads.every(quad => holds(patch!, quadCenter(quad))) ? low : mergeLineQuads(quads, direction);
}

/** Nastaliq does reach so far, and so may the ink that unseen letters tell of. */
function withinLine(char: TextChar): Quad<'shown'> {
  const { quad, size, bidi, isInvisible } = char;
  const height = distance([quad[0], quad[1]], [quad[4], quad[5]]);
  if (isInvisible || bidi % 2 || height <= TALL * size) return quad;
  const baseline = baselineIn(char);
  const top = clamp(baseline - (ASCENT * size) / height, 0, 0.5);
  const bottom = clamp(baseline + (TAIL * size) / height, 0.5, 1);
  const [left, right] = [0, 2].map(at => {
    const [x, y, downX, downY] = [quad[at]!, quad[at + 1]!, quad[at + 4]! - quad[at]!, quad[at + 5]! - quad[at + 1]!];
    return [top, bottom].map(share => [x + share * downX, y + share * downY]);
  });
  return [left![0]!, right![0]!, left![1]!, right![1]!].flat() as Quad<'shown'>;
}

/**
 * Programs that recognise scans spread a word's letters evenly over it, and end their boxes at the baseline. There words are taken
 * whole, and with room for the tails of their letters.
 */
function inWholeWords(chars: TextChar[], first: number, last: number): TextChar[] {
  const goesOn = (at: number) => [chars[at], chars[at + 1]].every(char => char?.isInvisible && !ENDS_WORD.test(char.c));
  while (goesOn(first - 1)) first--;
  while (goesOn(last)) last++;
  return chars.slice(first, last + 1).map(char => (char.isInvisible ? { ...char, quad: withTails(char) } : char));
}

function withTails(char: TextChar): Quad<'shown'> {
  const { quad } = char;
  const [downX, downY] = [quad[4] - quad[0], quad[5] - quad[1]];
  if (!downX && !downY) return quad;
  const further = Math.max(0, baselineIn(char) + TAIL - 1);
  const [x, y] = [further * downX, further * downY];
  return [quad[0], quad[1], quad[2], quad[3], quad[4] + x, quad[5] + y, quad[6] + x, quad[7] + y];
}

/** From the top of the letter's box, as a share of its height. */
function baselineIn({ quad, origin }: TextChar): number {
  const [downX, downY] = [quad[4] - quad[0], quad[5] - quad[1]];
  return ((origin[0] - quad[0]) * downX + (origin[1] - quad[1]) * downY) / (downX ** 2 + downY ** 2);
}

/** The first letter has the glyph's width, and the others none, at its end. */
function isOfLigature({ quad: [left, top, right, rightTop] }: TextChar, { quad: [, , end, endTop] }: TextChar): boolean {
  return [right - left, rightTop - top, end - left, endTop - top].every(distance => Math.abs(distance) < 0.01);
}

/** From the left edge of the first along the line to the right edge of the one that reaches furthest. */
function mergeLineQuads(quads: Quad<'shown'>[], direction: TextLine['direction']): Quad<'shown'> {
  const [dx, dy] = direction[0] || direction[1] ? direction : [1, 0];
  const along = (quad: Quad<'shown'>, edge: 0 | 2) =>
    (quad[edge] + quad[edge + 4]!) * dx + (quad[edge + 1]! + quad[edge + 5]!) * dy;
  const first = quads.reduce((best, quad) => (along(quad, 0) < along(best, 0) ? quad : best));
  const last = quads.reduce((best, quad) => (along(quad, 2) >= along(best, 2) ? quad : best));
  // In vertical writing the characters stay upright, so it is their upper and lower edges that lie across the line.
  const [downX, downY] = [first[4] - first[0], first[5] - first[1]];
  const runsDown = downX * dx + downY * dy > Math.abs(downX * dy - downY * dx);
  if (runsDown) return [first[0], first[1], first[2], first[3], last[4], last[5], last[6], last[7]];
  return [first[0], first[1], last[2], last[3], first[4], first[5], last[6], last[7]];
}
