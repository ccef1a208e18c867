// Programs that recognise scans, or draw their letters as lines, lay unseen text over the ink, often beside its words. What people
// select and mark by sight goes by the ink.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { drawInk, findInk } from '../../mupdf/drawing/drawnInk';
import { extentOf } from '../../mupdf/text/places/linePlaces';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { bounds, concat, invert, point, transformRect, union, type Matrix, type Point, type Rect } from '../base/geometry';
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
const LOOK = { reach: 16, contrast: 24, longest: 100 };
/** In points. */
const CELL = 32;
/** The cosine of how far a line may lean. */
const UPRIGHT = 0.99;

const isBlank = ({ c }: TextChar) => !c.trim();
const isUnseen = ({ chars }: TextLine) =>
  chars.some(char => char.isInvisible && !isBlank(char)) && chars.every(char => char.isInvisible || isBlank(char));

/** Turns the page so that a line runs along x. */
const alongLine = ({ direction: [dx, dy] }: TextLine): Matrix => [dx, -dy, dy, dx, 0, 0];

function heightOf(line: TextLine): number {
  const [, top, , bottom] = transformRect(line.bbox, alongLine(line));
  return bottom - top;
}

type InkAround = (box: Rect) => Rect[];

function findInkOf(pdf: PDFDocument, index: number, lines: TextLine[]): InkAround {
  const heights = lines.map(heightOf).sort((a, b) => a - b);
  const scale = LINE_PIXELS / Math.max(1, heights[heights.length >> 1]!);
  const options = { scale, mostPixels: MOST_PIXELS, withText: true };
  const picture = destroyAfter(pdf.loadPage(index), page => drawInk(page, options));
  const toPage: Matrix = [1 / picture.scale, 0, 0, 1 / picture.scale, ...(picture.origin.map(at => at / picture.scale) as Point)];
  const ink = new Grid<Rect>(CELL);
  for (const { x0, y0, x1, y1 } of findInk(picture, LOOK)('dark')) {
    const box = transformRect([x0, y0, x1, y1], toPage);
    ink.add(box, box);
  }
  return box => [...new Set(ink.near(box))];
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
  const ink = inkAround(transformRect(around, back)).map(piece => transformRect(piece, turn));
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
