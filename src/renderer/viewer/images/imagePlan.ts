// Which images a page is drawn from. A factor is a number of image pixels a point.
import type { QuarterTurn, Rect } from '../../../shared/pageSpaces';
import { inverse, transformRect, viewMatrix } from '../../geometry';
import { CSS_DPI, type Area, type Size } from '../layout/rows';

/** The engine draws no finer; beyond it the tiles are enlarged. */
export const FINEST_FACTOR = 64;
const QUICK_SCALE = 0.55;
const TILES_ABOVE_ZOOM = 2;
const MOST_PIXELS = 24_000_000;
const MOST_QUICK_PIXELS = 4_000_000;
/** Graphics cards take no longer side. */
const LONGEST_SIDE = 16_384;
const TILE_PIXELS = 512;

export interface ImagePlan {
  /** The factor of the coarse image that comes first, and that lies under the tiles. */
  quick: number;
  sharp: number;
  /** The sharp image comes in tiles. */
  tiled: boolean;
}

function largestFactor({ width, height }: Size, pixels: number): number {
  return Math.min(Math.sqrt(pixels / (width * height)), (LONGEST_SIDE - 1) / Math.max(width, height));
}

export function planImages(page: Size, zoom: number, pixelRatio: number): ImagePlan {
  const sharp = Math.min(zoom * CSS_DPI * pixelRatio, FINEST_FACTOR);
  return {
    quick: Math.min(sharp, QUICK_SCALE * pixelRatio, largestFactor(page, MOST_QUICK_PIXELS)),
    sharp,
    tiled: zoom > TILES_ABOVE_ZOOM || sharp > largestFactor(page, MOST_PIXELS),
  };
}

/** The part of the upright page, in points, that a viewport shows. The viewport counts pixels from the displayed page's corner. */
export function seenPart(page: Size, viewport: Area, scale: number, rotation: QuarterTurn): Rect<'shown'> {
  const { x, y, width, height } = viewport;
  const seen: Rect<'view'> = [x / scale, y / scale, (x + width) / scale, (y + height) / scale];
  return transformRect(inverse(viewMatrix<'shown', 'view'>(page.width, page.height, rotation)), seen);
}

/** The tiles over what is seen, then one more row and column, in whole pixels of the page's image at that factor. */
export function tilesOver(page: Size, [x0, y0, x1, y1]: Rect<'shown'>, factor: number): Area[] {
  const right = Math.ceil(page.width * factor);
  const bottom = Math.ceil(page.height * factor);
  const firstAt = (points: number) => Math.max(0, Math.floor((points * factor) / TILE_PIXELS)) * TILE_PIXELS;
  const seen: Area[] = [];
  const ahead: Area[] = [];
  for (let y = firstAt(y0); y < Math.min(bottom, y1 * factor + TILE_PIXELS); y += TILE_PIXELS) {
    for (let x = firstAt(x0); x < Math.min(right, x1 * factor + TILE_PIXELS); x += TILE_PIXELS) {
      const tile = { x, y, width: Math.min(TILE_PIXELS, right - x), height: Math.min(TILE_PIXELS, bottom - y) };
      (x < x1 * factor && y < y1 * factor ? seen : ahead).push(tile);
    }
  }
  return [...seen, ...ahead];
}

/** The engine rounds a tile's edges outwards, so each is named a quarter pixel inside: no rounding error adds a pixel. */
export function tileRect({ x, y, width, height }: Area, factor: number): Rect<'shown'> {
  return [(x + 0.25) / factor, (y + 0.25) / factor, (x + width - 0.25) / factor, (y + height - 0.25) / factor];
}
