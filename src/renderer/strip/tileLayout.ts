// Where the strip's tiles lie. Their sizes follow from the pages', so a long list is laid out without being drawn.
import { firstIndexWhere } from '../../shared/firstIndexWhere';
import type { Size } from '../viewer/layout/rows';

const GAP = 6;
/** Around a tile's paper: at both sides together, and above and below with the caption. */
const BESIDE_PAPER = 18;
const AROUND_PAPER = 33;
const NARROWEST_PAPER = 60;
const TALLEST_PAPER = 1.45;

export interface TilePlace {
  top: number;
  height: number;
  paper: Size;
}

export const paperWidthFor = (listWidth: number) => Math.max(NARROWEST_PAPER, listWidth - BESIDE_PAPER);
export const bottomOf = (tile: TilePlace) => tile.top + tile.height;

export function layOutTiles(pages: Size[], paperWidth: number): TilePlace[] {
  let top = 0;
  return pages.map(({ width, height }) => {
    const scale = Math.min(paperWidth / width, (TALLEST_PAPER * paperWidth) / height);
    const paper = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
    const tile = { top, height: paper.height + AROUND_PAPER, paper };
    top = bottomOf(tile) + GAP;
    return tile;
  });
}

/** The indices of the tiles that reach in between two heights; `end` is the first that doesn't. */
export function tilesBetween(tiles: TilePlace[], top: number, bottom: number): { start: number; end: number } {
  return { start: firstIndexWhere(tiles, tile => bottomOf(tile) > top), end: firstIndexWhere(tiles, tile => tile.top >= bottom) };
}

/** The gap under a height, before the first tile whose middle lies below it, and the height of the line that shows it. */
export function dropLineAt(tiles: TilePlace[], y: number): { gap: number; y: number } {
  const gap = firstIndexWhere(tiles, tile => tile.top + tile.height / 2 > y);
  const above = tiles[gap - 1];
  // Above the first tile there is no room: the line lies on its edge.
  return { gap, y: above ? bottomOf(above) + GAP / 2 : GAP / 2 };
}

/** How many tiles PageUp and PageDown pass. */
export function screenful(viewHeight: number, tileHeight: number): number {
  return Math.max(1, Math.floor(viewHeight / (tileHeight + GAP)) - 1);
}
