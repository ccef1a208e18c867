// Programs that recognise scans, or draw their letters as lines, lay unseen text over the ink, often beside its words. What people
// select and mark by sight goes by the ink.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { drawInk, findInk, type InkKind, type InkPicture } from '../../mupdf/drawing/drawnInk';
import { extentOf } from '../../mupdf/text/places/linePlaces';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import {
  bounds,
  concat,
  intersect,
  invert,
  point,
  transformRect,
  union,
  type Matrix,
  type Point,
  type Rect,
} from '../base/geometry';
import { Grid } from '../base/Grid';
import { quadCorners } from '../base/quads';
import type { Reading } from '../document/readings';
import { CONTENT_TEXT } from './shownText';
import { wordsOnInk } from './wordsOnInk';

export interface TextOnInk {
  /** Those of the content, letter for letter. */
  lines: TextLine[];
  /** The lines whose ink is in doubt. */
  unsure: ReadonlySet<TextLine>;
}

export const TEXT_ON_INK: Reading<TextOnInk> = {
  name: 'text on its ink',
  of: 'content',
  kept: 'text',
  sizeOf: ({ lines }) => lines.reduce((sum, line) => sum + (isUnseen(line) ? BYTES_OF_CHAR * line.chars.length : 0), 0),
  make({ pdf, index, read }) {
    const { lines } = read(CONTENT_TEXT);
    const unsure = new Set<TextLine>();
    const unseen = lines.filter(isUnseen);
    if (!unseen.length) return { lines, unsure };
    // A picture that can't be drawn costs nobody the text.
    const inkAround = attempt(() => findInkOf(pdf, index, unseen));
    if (!inkAround) return { lines, unsure: new Set(unseen) };
    const onTheirInk = lines.map(line => {
      if (!isUnseen(line)) return line;
      const { placed, isSure } = onInk(line, inkAround);
      if (!isSure) unsure.add(placed);
      return placed;
    });
    return { lines: onTheirInk, unsure };
  },
};

const BYTES_OF_CHAR = 200;
/** In which a usual line's height is drawn, in pixels: fewer run the letters together. */
const LINE_PIXELS = 24;
const MOST_PIXELS = 16e6;
/** Of 255: letters fill less than half of their line. */
const DARK_GROUND = 128;
const LOOK = { reach: 16, contrast: 24, longest: 100 };
/** In points. */
const CELL = 32;
/** The cosine of how far a line may lean. */
const UPRIGHT = 0.99;

const WORD = /[\p{L}\p{N}]/u;
const isBlank = ({ c }: TextChar) => !c.trim();
/** A bullet may be drawn before it. */
const isUnseen = ({ chars }: TextLine) =>
  chars.some(char => char.isInvisible && !isBlank(char)) && chars.every(({ c, isInvisible }) => isInvisible || !WORD.test(c));

/** Turns the page so that a line runs along x. */
const alongLine = ({ direction: [dx, dy] }: TextLine): Matrix => [dx, -dy, dy, dx, 0, 0];

function heightOf(line: TextLine): number {
  const [, top, , bottom] = transformRect(line.bbox, alongLine(line));
  return bottom - top;
}

/** What leaves its ink in the `box` like the words of `line`: light on a dark ground, else dark. */
type InkAround = (box: Rect, line: Rect) => Rect[];

function findInkOf(pdf: PDFDocument, index: number, lines: TextLine[]): InkAround {
  const heights = lines.map(heightOf).sort((a, b) => a - b);
  const scale = LINE_PIXELS / Math.max(1, heights[heights.length >> 1]!);
  const options = { scale, mostPixels: MOST_PIXELS, withText: true };
  const picture = destroyAfter(pdf.loadPage(index), page => drawInk(page, options));
  const toPage: Matrix = [1 / picture.scale, 0, 0, 1 / picture.scale, ...(picture.origin.map(at => at / picture.scale) as Point)];
  const piecesOf = findInk(picture, LOOK);
  const found = new Map<InkKind, Grid<Rect>>();
  function inkOf(kind: InkKind): Grid<Rect> {
    const known = found.get(kind);
    if (known) return known;
    const ink = new Grid<Rect>(CELL);
    for (const { x0, y0, x1, y1 } of piecesOf(kind)) {
      const box = transformRect([x0, y0, x1, y1], toPage);
      ink.add(box, box);
    }
    found.set(kind, ink);
    return ink;
  }
  return (box, line) => {
    const isDark = brightnessIn(picture, transformRect(line, invert(toPage))) < DARK_GROUND;
    return [...new Set(inkOf(isDark ? 'light' : 'dark').near(box))];
  };
}

/** The mean of the pixels in a box of the picture, up to 255. */
function brightnessIn({ pixels, width, height }: InkPicture, box: Rect): number {
  const [left, top, right, bottom] = intersect(box, [0, 0, width, height]).map(Math.round) as Rect;
  let sum = 0;
  for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) sum += pixels[y * width + x]!;
  return right > left && bottom > top ? sum / ((right - left) * (bottom - top)) : 255;
}

function onInk(line: TextLine, inkAround: InkAround): { placed: TextLine; isSure: boolean } {
  if (Math.max(...line.direction.map(Math.abs)) < UPRIGHT) return { placed: line, isSure: false };
  const turn = alongLine(line);
  const back = invert(turn);
  const words = wordsOf(line.chars);
  const stated = words.map(word => bounds(word.flatMap(({ quad }) => quadCorners(quad).map(corner => point(corner, turn)))));
  const [left, top, right, bottom] = stated.reduce(union);
  const [height, reach] = [bottom - top, 5 * (bottom - top) + (right - left) / 2];
  const around: Rect = [left - reach, top - height, right + reach, bottom + height];
  const ink = inkAround(transformRect(around, back), line.bbox).map(piece => transformRect(piece, turn));
  const { boxes, isSure } = wordsOnInk(stated, ink);
  const moves = boxes.map((box, at) => concat(concat(turn, fromTo(stated[at]!, box)), back));
  let next = 0;
  const chars = line.chars.map(char => {
    if (char === words[next]?.[0]) next++;
    return moved(char, moves[Math.max(0, next - 1)]!);
  });
  return { placed: { ...line, chars, bbox: extentOf(chars.filter(char => !isBlank(char))) }, isSure };
}

/** Their letters, parted at blanks. */
function wordsOf(chars: TextChar[]): TextChar[][] {
  const words: TextChar[][] = [];
  chars.forEach((char, at) => {
    if (isBlank(char)) return;
    if (at === 0 || isBlank(chars[at - 1]!)) words.push([]);
    words.at(-1)!.push(char);
  });
  return words;
}

function fromTo([x0, y0, x1, y1]: Rect, to: Rect): Matrix {
  const [across, down] = [(to[2] - to[0]) / (x1 - x0) || 1, (to[3] - to[1]) / (y1 - y0) || 1];
  return [across, 0, 0, down, to[0] - across * x0, to[1] - down * y0];
}

function moved(char: TextChar, by: Matrix): TextChar {
  const corners = [0, 2, 4, 6].flatMap(at => point([char.quad[at]!, char.quad[at + 1]!], by));
  return { ...char, quad: corners as Quad<'shown'>, origin: point(char.origin, by) };
}
