// Finds rows of ink that run up, down or at an angle, as stamps, labels and watermarks do, and turns each until it runs level.
import type { InkPicture, InkPiece } from '../../mupdf/drawing/drawnInk';
import type { Point } from '../base/geometry';

/** Part of a picture, as it looks to who turns the head. */
export interface LevelStrip {
  picture: InkPicture;
  /** Where a place of the strip lies in the picture that it was taken from; all in pixels. */
  inWhole(x: number, y: number): Point;
}

/** In pixels. A slanted letter's box is up to half as high again as the letter. */
const [LEAST_SIZE, MOST_SIZE] = [5, 120];
const LONGEST_SIDE = 4;
/** Shares of the larger of two neighbours: how far apart their middles are, how much smaller one may be, and how far off their line. */
const [STEP, LEAST_OTHER, OFF_LINE] = [1.7, 0.4, 0.3];
/** Rows are followed from left to right. In one that runs up or down, some letters stick out. */
const LEAST_RIGHT = -0.35;
/** A photo or a map has more, and words in every direction. */
const MOST_PIECES = 4000;
const MOST_STRIPS = 4;
/** Of a letter in the strip, in pixels. */
const STRIP_LETTER = 32;
/** In letters: above and below the row, and before and behind it. */
const MARGIN = 1.5;

interface Spot {
  x: number;
  y: number;
  size: number;
}

interface StripRules {
  /** How much a row leans at least. */
  slope: number;
  letters: number;
  /** Of a letter, in pixels. */
  size: number;
}

/** The longest first. */
export function levelStrips(whole: InkPicture, pieces: InkPiece[], least: StripRules): LevelStrip[] {
  const spots = pieces.flatMap(({ x0, y0, x1, y1 }): Spot[] => {
    const [width, height] = [x1 - x0, y1 - y0];
    const size = Math.max(width, height);
    const isLetter =
      size >= Math.max(LEAST_SIZE, least.size) && size <= MOST_SIZE && size <= LONGEST_SIDE * Math.min(width, height);
    return isLetter ? [{ x: (x0 + x1) / 2, y: (y0 + y1) / 2, size }] : [];
  });
  if (spots.length < least.letters || spots.length > MOST_PIECES) return [];
  const strips: LevelStrip[] = [];
  const taken = new Set<Spot>();
  for (const row of rowsOf(spots, least.letters).sort((a, b) => b.length - a.length)) {
    if (strips.length === MOST_STRIPS) break;
    const [first, last] = [row[0]!, row.at(-1)!];
    if (Math.abs(last.y - first.y) < least.slope * Math.abs(last.x - first.x) || row.some(spot => taken.has(spot))) continue;
    for (const spot of row) taken.add(spot);
    strips.push(levelled(whole, row));
  }
  return strips;
}

function rowsOf(spots: Spot[], fewest: number): Spot[][] {
  const cells = new Map<string, Spot[]>();
  const cellOf = (at: number) => Math.floor(at / MOST_SIZE);
  for (const spot of spots) {
    const key = `${cellOf(spot.x)} ${cellOf(spot.y)}`;
    if (!cells.has(key)) cells.set(key, []);
    cells.get(key)!.push(spot);
  }
  /** The nearest first. */
  const neighbours = new Map<Spot, Spot[]>();
  function neighboursOf(spot: Spot): Spot[] {
    const known = neighbours.get(spot);
    if (known) return known;
    const near: Spot[] = [];
    const reach = STEP * (spot.size / LEAST_OTHER);
    for (let x = cellOf(spot.x - reach); x <= cellOf(spot.x + reach); x++)
      for (let y = cellOf(spot.y - reach); y <= cellOf(spot.y + reach); y++) near.push(...(cells.get(`${x} ${y}`) ?? []));
    const found = near
      .filter(other => {
        const [low, high] = [Math.min(spot.size, other.size), Math.max(spot.size, other.size)];
        return other !== spot && low >= LEAST_OTHER * high && gapOf(spot, other) <= STEP * high;
      })
      .sort((a, b) => gapOf(spot, a) - gapOf(spot, b));
    neighbours.set(spot, found);
    return found;
  }
  return spots.flatMap(first =>
    neighboursOf(first)
      .filter(second => second.x - first.x > LEAST_RIGHT * Math.abs(second.y - first.y))
      .map(second => goneOn(first, second, neighboursOf))
      .filter(row => row.length >= fewest),
  );
}

const gapOf = (a: Spot, b: Spot) => Math.hypot(b.x - a.x, b.y - a.y);

function goneOn(first: Spot, second: Spot, neighboursOf: (spot: Spot) => Spot[]): Spot[] {
  const row = [first, second];
  for (;;) {
    const last = row.at(-1)!;
    const length = gapOf(first, last);
    const [dx, dy] = [(last.x - first.x) / length, (last.y - first.y) / length];
    const next = neighboursOf(last).find(other => {
      const [x, y] = [other.x - last.x, other.y - last.y];
      return x * dx + y * dy > 0 && Math.abs(x * dy - y * dx) <= OFF_LINE * Math.max(last.size, other.size);
    });
    if (!next) return row;
    row.push(next);
  }
}

function levelled({ pixels, width, height, scale }: InkPicture, row: Spot[]): LevelStrip {
  const [first, last] = [row[0]!, row.at(-1)!];
  const length = gapOf(first, last);
  const [dx, dy] = [(last.x - first.x) / length, (last.y - first.y) / length];
  const size = row.map(spot => spot.size).sort((a, b) => a - b)[row.length >> 1]!;
  const step = Math.max(1, size / STRIP_LETTER);
  const margin = MARGIN * size;
  const [across, down] = [Math.ceil((length + 2 * margin) / step), Math.ceil((2 * margin) / step)];
  const inWhole = (x: number, y: number): Point => {
    const [along, beside] = [x * step - margin, y * step - margin];
    return [first.x + along * dx - beside * dy, first.y + along * dy + beside * dx];
  };
  const strip = new Uint8ClampedArray(across * down).fill(255);
  for (let y = 0; y < down; y++) {
    for (let x = 0; x < across; x++) {
      const [left, top] = inWhole(x, y);
      const [column, line] = [Math.floor(left), Math.floor(top)];
      if (column < 0 || line < 0 || column + 1 >= width || line + 1 >= height) continue;
      const [right, below, at] = [left - column, top - line, line * width + column];
      const upper = pixels[at]! * (1 - right) + pixels[at + 1]! * right;
      const lower = pixels[at + width]! * (1 - right) + pixels[at + width + 1]! * right;
      strip[y * across + x] = upper * (1 - below) + lower * below;
    }
  }
  return { picture: { pixels: strip, width: across, height: down, scale: scale / step, origin: [0, 0] }, inWhole };
}
