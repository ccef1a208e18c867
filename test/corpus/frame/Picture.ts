// A page's pixels as another reader draws them, and where two such pictures differ.
import { clamp } from '../../../src/shared/clamp';
import type { Rect } from '../../../src/shared/pageSpaces';

export interface Picture {
  width: number;
  height: number;
  /** Pixels a point. */
  scale: number;
  /** Three bytes a pixel. */
  rgb: Uint8Array;
}

/** Boxes are in points of the page as shown. */
export interface Comparison {
  /** Leaves these out, with the pixels at their edges. */
  outside?: Rect<'shown'>[];
  /** Looks only here. */
  inside?: Rect<'shown'>;
  /** The largest difference of a colour's byte that still counts as the same. */
  tolerance?: number;
  /** An edge may lie a pixel beside where it was. */
  maySlip?: boolean;
}

/** Smoothed edges reach so many pixels beyond a shape. */
const EDGE_PIXELS = 2;
const ROUNDING = 8;
/** A mean difference such as an icon or a hairline makes, which readers draw in one size at every scale. */
const FAINT = 0.25;
/** In pixels. */
const SQUARE = 8;

export function pictureOfPpm(ppm: Buffer, longestSideInPoints: number): Picture {
  const header = /^P6\s(\d+) (\d+)\s255\s/.exec(ppm.toString('latin1', 0, 40));
  if (!header) throw new Error('poppler could not draw the page.');
  const [width, height] = [Number(header[1]), Number(header[2])];
  const rgb = ppm.subarray(header[0].length, header[0].length + 3 * width * height);
  return { width, height, scale: Math.max(width, height) / longestSideInPoints, rgb };
}

/** How many pixels differ, and the box around them in points. Pictures of two sizes differ everywhere. */
export function changedPixels(a: Picture, b: Picture, comparison: Comparison = {}): { count: number; box?: Rect<'shown'> } {
  const { outside = [], inside, tolerance = ROUNDING, maySlip } = comparison;
  const { width, height, scale } = a;
  if (width !== b.width || height !== b.height) return { count: width * height, box: [0, 0, width / scale, height / scale] };
  let count = 0;
  let box: Rect<'shown'> | undefined;
  for (let pixel = 0; pixel < width * height; pixel++) {
    if (largestDifference(a.rgb, b.rgb, 3 * pixel) <= tolerance) continue;
    const [x, y] = [((pixel % width) + 0.5) / scale, (Math.floor(pixel / width) + 0.5) / scale];
    if ((inside && !holds(inside, x, y, 0)) || outside.some(rect => holds(rect, x, y, EDGE_PIXELS / scale))) continue;
    if (maySlip && liesAtEdge(a, b, pixel, tolerance) && liesAtEdge(b, a, pixel, tolerance)) continue;
    count++;
    box = box ? [Math.min(box[0], x), box[1], Math.max(box[2], x), y] : [x, y, x, y];
  }
  return { count, box };
}

/** A copy that is white in the boxes. */
export function blanked(picture: Picture, boxes: Rect<'shown'>[]): Picture {
  const { width, height, scale } = picture;
  const rgb = Uint8Array.from(picture.rgb);
  for (const box of boxes) {
    const [left, top, right, bottom] = box.map((edge, at) =>
      clamp(Math.round(edge * scale), 0, at % 2 ? height : width),
    ) as Rect<'shown'>;
    for (let y = top; y < bottom; y++) rgb.fill(255, 3 * (y * width + left), 3 * (y * width + right));
  }
  return { ...picture, rgb };
}

/** Fails with `complaint` and the place when more than `allowed` pixels differ. */
export function assertSamePixels(a: Picture, b: Picture, complaint: string, comparison?: Comparison, allowed = 0): void {
  const { count, box } = changedPixels(a, b, comparison);
  if (count > allowed) throw new Error(`${complaint}: ${count} pixels in [${box!.map(Math.round).join(' ')}]`);
}

/** The mean difference of the colours' bytes, from 0 to 255: for pictures that may only look alike. */
export function meanDifference(a: Picture, b: Picture): number {
  if (a.rgb.length !== b.rgb.length) return 255;
  return a.rgb.reduce((sum, byte, at) => sum + Math.abs(byte - b.rgb[at]!), 0) / a.rgb.length;
}

/** `most` bounds the mean difference. That alone would pass a sparse page that has lost everything, so its ink counts too. */
export function looksAlike(page: Picture, other: Picture, most: number): boolean {
  const difference = meanDifference(page, other);
  const allowed = inkOf(page) / 2 + FAINT;
  return difference <= most && (difference <= allowed || coarseDifference(page, other) <= allowed);
}

/** The mean difference from white paper. */
function inkOf({ rgb }: Picture): number {
  return rgb.reduce((sum, byte) => sum + 255 - byte, 0) / rgb.length;
}

/** How much there is on white paper within the box, in points of the page as shown. */
export function inkIn(picture: Picture, inside: Rect<'shown'>): number {
  return changedPixels(picture, { ...picture, rgb: new Uint8Array(picture.rgb.length).fill(255) }, { inside, tolerance: 100 })
    .count;
}

/** By square, as if seen from afar: a line that has moved by a pixel makes no difference. The pictures have one size. */
function coarseDifference({ width, rgb }: Picture, other: Picture): number {
  const columns = Math.ceil(width / SQUARE);
  const sums = new Map<number, number>();
  for (let at = 0; at < rgb.length; at++) {
    const pixel = Math.floor(at / 3);
    const square = Math.floor(pixel / width / SQUARE) * columns + Math.floor((pixel % width) / SQUARE);
    const key = 3 * square + (at % 3);
    sums.set(key, (sums.get(key) ?? 0) + rgb[at]! - other.rgb[at]!);
  }
  return [...sums.values()].reduce((total, sum) => total + Math.abs(sum), 0) / rgb.length;
}

function largestDifference(a: Uint8Array, b: Uint8Array, at: number): number {
  return Math.max(Math.abs(a[at]! - b[at]!), Math.abs(a[at + 1]! - b[at + 1]!), Math.abs(a[at + 2]! - b[at + 2]!));
}

/** Whether the one picture's pixel lies at an edge in the other: none of its colours is beyond those around its place there. */
function liesAtEdge({ rgb, width }: Picture, other: Picture, pixel: number, tolerance: number): boolean {
  const around = [-width - 1, -width, -width + 1, -1, 0, 1, width - 1, width, width + 1].map(step => 3 * (pixel + step));
  return [0, 1, 2].every(colour => {
    const [value, values] = [rgb[3 * pixel + colour]!, around.map(at => other.rgb[at + colour] ?? 255)];
    return value >= Math.min(...values) - tolerance && value <= Math.max(...values) + tolerance;
  });
}

function holds([x0, y0, x1, y1]: Rect<'shown'>, x: number, y: number, margin: number): boolean {
  return x >= x0 - margin && x <= x1 + margin && y >= y0 - margin && y <= y1 + margin;
}
