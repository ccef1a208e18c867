// What one sees of a laid-out Word file from afar: blank pages, and grounds in other colours than the source's.
import type { Picture } from '../frame/Picture';

/** So many pixels suffice to tell the colour of a ground. */
export const COARSE_SIDE = 200;
const WHITE = 0xfff;
/** The share of a page's pixels. */
const MOST_INK_OF_BLANK = 0.015;
/** Of a page: a smaller area is no ground. */
const LEAST_GROUND = 0.005;

/** Whether the page shows no more than a header and a footer. */
export function isBlank({ rgb }: Picture): boolean {
  const inked = rgb.reduce((count, byte) => count + Number(byte < 250), 0);
  return inked < MOST_INK_OF_BLANK * rgb.length;
}

/** Grounds in colours that the source doesn't have, or not on so much of its pages, as shares of a page. */
export function wrongGrounds(source: Picture[], result: Picture[]): number {
  const [before, after] = [groundsOf(source), groundsOf(result)];
  let wrong = 0;
  for (const [colour, area] of after) {
    const own = [...before].filter(([other]) => isAlike(colour, other)).reduce((sum, [, share]) => sum + share, 0);
    const used = [...after].filter(([other]) => isAlike(colour, other)).reduce((sum, [, share]) => sum + share, 0);
    if (used - own > LEAST_GROUND) wrong += (area * (used - own)) / used;
  }
  return wrong;
}

/** The area of each colour, in pages, where it lies even. Smoothed letters and photos don't. */
function groundsOf(pictures: Picture[]): Map<number, number> {
  const areas = new Map<number, number>();
  for (const { width, height, rgb } of pictures) {
    const colourAt = (pixel: number) =>
      ((rgb[3 * pixel]! >> 4) << 8) | ((rgb[3 * pixel + 1]! >> 4) << 4) | (rgb[3 * pixel + 2]! >> 4);
    for (let pixel = width; pixel < width * height - width; pixel++) {
      const colour = colourAt(pixel);
      const isEven = [pixel - 1, pixel + 1, pixel - width, pixel + width].every(next => colourAt(next) === colour);
      if (isEven && colour !== WHITE) areas.set(colour, (areas.get(colour) ?? 0) + 1 / (width * height));
    }
  }
  return areas;
}

/** Each channel has sixteen steps. */
function isAlike(a: number, b: number): boolean {
  return [8, 4, 0].every(shift => Math.abs(((a >> shift) & 15) - ((b >> shift) & 15)) <= 1);
}
