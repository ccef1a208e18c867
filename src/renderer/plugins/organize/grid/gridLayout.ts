// Where the grid's tiles lie. All have one size, so a long document is laid out without being drawn.
import { clamp } from '../../../../shared/clamp';
import { thumbBox } from '../../../services/pages/thumbnails/thumbnails';
import type { Size } from '../../../viewer/layout/rows';

const GAP = 18;
const TILE_PAD = 8;
const CAPTION = 22;
/** Free at both sides of the grid, and above it. */
export const INSET = { side: 16, top: 4 };

export interface GridLayout {
  columns: number;
  tile: Size;
}
/** The bar that shows where a drop would land: `x` is its middle. */
export interface DropMark {
  gap: number;
  x: number;
  y: number;
  height: number;
}

const rowPitch = ({ tile }: GridLayout) => tile.height + GAP;
const columnPitch = ({ tile }: GridLayout) => tile.width + GAP;

export function gridLayout(viewWidth: number, thumbWidth: number): GridLayout {
  const box = thumbBox(thumbWidth);
  const tile = { width: box.width + 2 * TILE_PAD, height: box.height + 2 * TILE_PAD + CAPTION };
  return { tile, columns: Math.max(1, Math.floor((viewWidth - 2 * INSET.side + GAP) / (tile.width + GAP))) };
}

export function placeOf(layout: GridLayout, index: number): { left: number; top: number } {
  const { columns } = layout;
  return {
    left: INSET.side + (index % columns) * columnPitch(layout),
    top: INSET.top + Math.floor(index / columns) * rowPitch(layout),
  };
}

export function gridHeight(layout: GridLayout, count: number): number {
  return INSET.top + Math.ceil(count / layout.columns) * rowPitch(layout);
}

/** The indices of the tiles whose rows reach in between two heights; `end` is the first that doesn't. */
export function tilesBetween(layout: GridLayout, count: number, top: number, bottom: number): { start: number; end: number } {
  const firstOf = (row: number) => clamp(row * layout.columns, 0, count);
  const rowAt = (y: number) => Math.floor((y - INSET.top) / rowPitch(layout));
  return { start: firstOf(rowAt(top)), end: firstOf(rowAt(bottom) + 1) };
}

/** Beside the nearest tile of the nearest row, on the pointer's side of it. */
export function dropMarkAt(layout: GridLayout, count: number, x: number, y: number): DropMark {
  const { columns, tile } = layout;
  const row = clamp(Math.ceil((y - INSET.top + GAP / 2) / rowPitch(layout)) - 1, 0, Math.ceil(count / columns) - 1);
  const first = row * columns;
  const tilesBefore = clamp(
    Math.ceil((x - INSET.side - tile.width / 2) / columnPitch(layout)),
    0,
    Math.min(columns, count - first),
  );
  const { left, top } = placeOf(layout, first);
  return { gap: first + tilesBefore, x: left + tilesBefore * columnPitch(layout) - GAP / 2, y: top, height: tile.height };
}

/** The size of a page in its thumbnail's box. */
export function paperSize({ width, height }: Size, thumbWidth: number): Size {
  const box = thumbBox(thumbWidth);
  const fit = Math.min(box.width / width, box.height / height);
  return { width: Math.max(1, Math.round(width * fit)), height: Math.max(1, Math.round(height * fit)) };
}

/** How many rows PageUp and PageDown pass. */
export function rowsInView(viewHeight: number, thumbWidth: number): number {
  return Math.max(1, Math.floor(viewHeight / (thumbBox(thumbWidth).height + 40)));
}
