// Compares what two pages show in one place: a logo may be missing on some pages, and a footer may sit higher, with other words where
// it usually stands.
import type { DisplayList, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { recordPage } from '../../../mupdf/drawing/draw';
import { drawInk } from '../../../mupdf/drawing/drawnInk';
import { readText } from '../../../mupdf/text/readText';
import { contains, expand, type Rect } from '../../base/geometry';
import { insideRect, quadCenter } from '../../base/quads';
import { intersects } from '../areas';
import { isBlank } from '../textLines';
import { imagePlacements } from './planPage';

/** What a page shows in a box, its comments included. */
export interface Sight {
  lines: { words: string[]; baseline: number }[];
  /** All but the text, of which nothing is left on a scan. */
  ink: Ink;
  /** One picture holds the whole box. */
  isScan: boolean;
}

interface Ink {
  /** Where it stands out from its ground. */
  pixels: number[];
  /** For each pixel of the box, whether there is ink in it or beside it. */
  isNear: Uint8Array;
  width: number;
  /** The commonest grey. */
  ground: number;
}

/** In points: so much higher or lower, a line is another. */
const SAME_BASELINE = 2;
/** Of a line's letters: a header may end in the name of its chapter. */
const SAME_LETTERS = 0.5;
/** Pixels for each point: in fewer, any line of text is like any other. */
const SCALE = 2;
/** Of 255. */
const CONTRAST = 48;
/** Of the ink of both. On scans, a letterhead has 0.9 and more, and other lines of text have 0.7 at most. */
const SAME_INK = 0.8;
/** In points: scans of one letterhead lie so far beside each other. */
const SHIFT = 8;
/** So many pixels tell how much of the ink is shared. */
const SAMPLES = 2000;

export function sightOf(page: PDFPage, box: Rect): Sight {
  return destroyAfter(recordPage(page, { forms: false }), list => ({
    lines: linesIn(list, box),
    ink: inkIn(list, box),
    isScan: imagePlacements(page).some(bounds => contains(expand(bounds, 1), box)),
  }));
}

function linesIn(list: DisplayList, box: Rect): Sight['lines'] {
  return readText(list, undefined, bbox => intersects(expand(bbox, 1), box)).flatMap(({ chars }) => {
    const inside = chars.filter(({ quad, isInvisible }) => !isInvisible && insideRect(quadCenter(quad), box));
    const text = inside.map(({ c }) => c).join('');
    return isBlank(text) ? [] : { words: wordsOf(text), baseline: inside[0]!.origin[1] };
  });
}

/** Also a Roman one, as on the first pages of a book. */
const NUMBER = /\p{N}+|(?<!\p{L})[ivxl]+(?!\p{L})/gu;

/** Pages are numbered and dated, so any number is like any other. */
function wordsOf(text: string): string[] {
  return (
    text
      .toLowerCase()
      .replace(NUMBER, '0')
      .match(/[\p{L}\p{M}\p{N}]+|[^\p{L}\p{M}\p{N}\s]+/gu) ?? []
  );
}

function inkIn(list: DisplayList, bounds: Rect): Ink {
  const { pixels: greys, width, height } = drawInk(list, { scale: SCALE, bounds });
  const counts = new Uint32Array(256);
  for (const grey of greys) counts[grey]!++;
  const ground = counts.indexOf(Math.max(...counts));
  const pixels: number[] = [];
  const isNear = new Uint8Array(greys.length);
  greys.forEach((grey, at) => {
    if (Math.abs(grey - ground) <= CONTRAST) return;
    pixels.push(at);
    const [x, y] = [at % width, Math.floor(at / width)];
    for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++)
      isNear.fill(1, row * width + Math.max(0, x - 1), row * width + Math.min(width, x + 2));
  });
  return { pixels, isNear, width, ground };
}

/** Whether there is something in the place, and nothing that `wanted` doesn't show there too. */
export function showsSame(wanted: Sight, other: Sight): boolean {
  const hasInk = other.ink.pixels.length > 0;
  return (
    (hasInk || other.lines.length > 0 || wanted.ink.pixels.length + wanted.lines.length === 0) &&
    Math.abs(other.ink.ground - wanted.ink.ground) <= CONTRAST &&
    other.lines.every(line => wanted.lines.some(own => isSameLine(own, line))) &&
    (!hasInk || isSameInk(wanted.ink, other.ink, wanted.isScan && other.isScan ? SHIFT : 0))
  );
}

function isSameLine(own: Sight['lines'][0], { words, baseline }: Sight['lines'][0]): boolean {
  const lengthOf = (counted: string[]) => counted.join('').length;
  const same = words.filter(word => own.words.includes(word));
  return Math.abs(own.baseline - baseline) <= SAME_BASELINE && lengthOf(same) >= SAME_LETTERS * lengthOf(words);
}

function isSameInk(one: Ink, other: Ink, reach: number): boolean {
  if (sharedInk(one, other, 0, 0) >= SAME_INK) return true;
  for (let dx = -reach; dx <= reach; dx++)
    for (let dy = -reach; dy <= reach; dy++) if (sharedInk(one, other, SCALE * dx, SCALE * dy) >= SAME_INK) return true;
  return false;
}

function sharedInk(one: Ink, other: Ink, dx: number, dy: number): number {
  const own = one.pixels.length;
  const all = own + other.pixels.length;
  return (own * shareOn(one, other, dx, dy) + (all - own) * shareOn(other, one, -dx, -dy)) / all;
}

/** Of the ink of one, the share that lies on the other's once it is moved. */
function shareOn({ pixels, width }: Ink, { isNear }: Ink, dx: number, dy: number): number {
  const step = Math.ceil(pixels.length / SAMPLES);
  let [seen, shared] = [0, 0];
  for (let sample = 0; sample < pixels.length; sample += step) {
    const column = (pixels[sample]! % width) + dx;
    seen++;
    if (column >= 0 && column < width) shared += isNear[pixels[sample]! + dx + dy * width] ?? 0;
  }
  return seen && shared / seen;
}
