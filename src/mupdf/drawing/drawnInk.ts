// Draws a page without its text, and finds the pieces of ink that are left: words that are drawn as lines, shapes or pictures, and
// what lies over or under the text.
import type { DisplayList, Page } from 'mupdf';
import { runAndClose } from './draw';
import { destroyAfter } from '../destroyAfter';
import { lib, mupdf } from '../library';
import type { Rect } from '../../shared/pageSpaces';

/** A part of a page. What is given in pixels counts them from its upper left corner. */
export interface InkPicture {
  /** Row by row, one value for each pixel in grey, three in colour. */
  pixels: Uint8ClampedArray;
  width: number;
  height: number;
  /** Pixels for each point. */
  scale: number;
  /** Where its corner lies on the page as shown, in pixels. */
  origin: readonly [left: number, top: number];
}

interface InkOptions {
  /** Pixels for each point, as far as `mostPixels` allow. */
  scale: number;
  mostPixels?: number;
  /** On the page as shown; all of it unless given. */
  bounds?: Rect<'shown'>;
  withText?: boolean;
  inColour?: boolean;
}

/** Ink that hangs together, in pixels. */
export interface InkPiece {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  /** How many pixels it has. */
  ink: number;
}

export type InkKind = 'dark' | 'light';

/**
 * Where a device of the library keeps its functions for text, in words. Those of this build, which `repair.ts` makes sure of. A device
 * without them draws all else.
 */
const FILL_TEXT = 9;
const STROKE_TEXT = 10;

const MOST_PIXELS = 40e6;
const VALUES: Record<InkKind, number> = { dark: 1, light: 2 };

/** A page is drawn without its comments and fields, a list with all that it holds. Letters that draw themselves stay. */
export function drawInk(source: Page | DisplayList, options: InkOptions): InkPicture {
  const { scale: wanted, mostPixels = MOST_PIXELS, bounds = source.getBounds(), withText = false, inColour = false } = options;
  const scale = Math.min(wanted, Math.sqrt(mostPixels / ((bounds[2] - bounds[0]) * (bounds[3] - bounds[1]))));
  const matrix = mupdf.Matrix.scale(scale, scale);
  const [left, top, right, bottom] = bounds.map(edge => edge * scale) as Rect<'shown'>;
  const origin = [Math.floor(left), Math.floor(top)] as const;
  const area: Rect<'shown'> = [...origin, Math.max(Math.ceil(right), origin[0] + 1), Math.max(Math.ceil(bottom), origin[1] + 1)];
  const colours = inColour ? mupdf.ColorSpace.DeviceRGB : mupdf.ColorSpace.DeviceGray;
  return destroyAfter(new mupdf.Pixmap(colours, area, false), pixmap => {
    pixmap.clear(255);
    runAndClose(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      if (!withText) for (const place of [FILL_TEXT, STROKE_TEXT]) lib.HEAPU32[(device.pointer >>> 2) + place] = 0;
      if ('runPageContents' in source) source.runPageContents(device, matrix);
      else source.run(device, matrix);
    });
    return { pixels: pixmap.getPixels().slice(), width: pixmap.getWidth(), height: pixmap.getHeight(), scale, origin };
  });
}

/**
 * The pieces of all ink that is clearly darker, or clearly lighter, than what lies around it: by `contrast` of 255 against the mean of
 * the pixels up to `reach` away. For a picture in grey. Rules are left out that run straight on for more than `longest` pixels: they
 * hang together with the letters that they touch.
 */
export function findInk(
  picture: InkPicture,
  { reach, contrast, longest = Infinity }: { reach: number; contrast: number; longest?: number },
) {
  const ink = inkOf(picture, reach, contrast);
  if (longest < Infinity) removeRules(ink, picture.width, longest);
  return (kind: InkKind): InkPiece[] => piecesOf(ink, picture.width, VALUES[kind]);
}

/** One of `VALUES` for each pixel of ink. Most of a page is white, so white rows and margins are passed over. */
function inkOf({ pixels, width, height }: InkPicture, reach: number, contrast: number): Uint8Array {
  const ink = new Uint8Array(width * height);
  const { isWhite, left, right } = whiteParts(pixels, width, height);
  /** Of each column, how dark its pixels near the current row are in all. */
  const columns = new Int32Array(width);
  function add(y: number, sign: 1 | -1): void {
    if (y < 0 || y >= height || isWhite[y]) return;
    for (let x = left, at = y * width + left; x < right; x++, at++) columns[x]! += sign * (255 - pixels[at]!);
  }
  for (let y = 0; y < reach; y++) add(y, 1);
  for (let y = 0; y < height; y++) {
    add(y + reach, 1);
    add(y - reach - 1, -1);
    if (isWhite[y]) continue;
    const rows = Math.min(height, y + reach + 1) - Math.max(0, y - reach);
    let sum = 0;
    for (let x = Math.max(0, left - reach); x < Math.min(width, left + reach); x++) sum += columns[x]!;
    for (let x = left; x < right; x++) {
      if (x + reach < width) sum += columns[x + reach]!;
      if (x - reach - 1 >= 0) sum -= columns[x - reach - 1]!;
      const count = rows * (Math.min(width, x + reach + 1) - Math.max(0, x - reach));
      const darker = 255 - pixels[y * width + x]! - sum / count;
      if (Math.abs(darker) > contrast) ink[y * width + x] = VALUES[darker > 0 ? 'dark' : 'light'];
    }
  }
  return ink;
}

function removeRules(ink: Uint8Array, width: number, longest: number): void {
  /** Of each column, how many pixels of ink end in the row above. */
  const down = new Uint32Array(width);
  const rules: [first: number, end: number, step: number][] = [];
  const note = (end: number, length: number, step: number) => {
    if (length > longest) rules.push([end - length * step, end, step]);
  };
  for (let at = 0, along = 0; at < ink.length + width; at++) {
    const [x, value] = [at % width, ink[at]];
    if (x === 0 || value !== ink[at - 1]) {
      note(at, along, 1);
      along = 0;
    }
    if (value !== ink[at - width]) {
      note(at, down[x]!, width);
      down[x] = 0;
    }
    if (!value) continue;
    along++;
    down[x]!++;
  }
  for (const [first, end, step] of rules) for (let at = first; at < end; at += step) ink[at] = 0;
}

/** Which rows are white, and between which columns the others are not. */
function whiteParts(pixels: Uint8ClampedArray, width: number, height: number) {
  const isWhite = new Uint8Array(height);
  let [left, right] = [width, 0];
  for (let y = 0; y < height; y++) {
    const at = y * width;
    let [from, to] = [0, width];
    while (from < width && pixels[at + from] === 255) from++;
    while (to > from && pixels[at + to - 1] === 255) to--;
    if (from === width) isWhite[y] = 1;
    else [left, right] = [Math.min(left, from), Math.max(right, to)];
  }
  return { isWhite, left, right };
}

interface GrowingPiece extends InkPiece {
  /** The piece of which it has become a part. */
  whole?: GrowingPiece;
}

/** Row by row, joins what touches, also at its corners. */
function piecesOf(ink: Uint8Array, width: number, value: number): InkPiece[] {
  const pieces: GrowingPiece[] = [];
  let [above, row]: [GrowingRun[], GrowingRun[]] = [[], []];
  let [y, next] = [-1, 0];
  for (let from = ink.indexOf(value), to; from >= 0; from = ink.indexOf(value, to)) {
    const start = from - (from % width);
    for (to = from + 1; to < start + width && ink[to] === value; to++);
    if (start / width !== y) {
      above = start / width === y + 1 ? row : [];
      [y, row, next] = [start / width, [], 0];
    }
    const [x0, x1] = [from - start, to - start];
    while (next < above.length && above[next]!.x1 < x0) next++;
    let piece: GrowingPiece | undefined;
    for (let at = next; at < above.length && above[at]!.x0 <= x1; at++) piece = joined(wholeOf(above[at]!.piece), piece);
    if (!piece) pieces.push((piece = { x0, y0: y, x1, y1: y + 1, ink: 0 }));
    grow(piece, { x0, y0: y, x1, y1: y + 1, ink: x1 - x0 });
    row.push({ x0, x1, piece });
  }
  return pieces.filter(({ whole }) => !whole);
}

interface GrowingRun {
  x0: number;
  x1: number;
  piece: GrowingPiece;
}

function wholeOf(piece: GrowingPiece): GrowingPiece {
  while (piece.whole) {
    // Shortens the way for the next one who asks.
    piece.whole = piece.whole.whole ?? piece.whole;
    piece = piece.whole;
  }
  return piece;
}

function joined(piece: GrowingPiece, other: GrowingPiece | undefined): GrowingPiece {
  if (!other || other === piece) return piece;
  grow(piece, other);
  return (other.whole = piece);
}

function grow(piece: GrowingPiece, { x0, y0, x1, y1, ink }: InkPiece): void {
  piece.x0 = Math.min(piece.x0, x0);
  piece.y0 = Math.min(piece.y0, y0);
  piece.x1 = Math.max(piece.x1, x1);
  piece.y1 = Math.max(piece.y1, y1);
  piece.ink += ink;
}
