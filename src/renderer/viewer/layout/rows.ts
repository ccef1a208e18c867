// Where the pages lie in the viewer's content. Lengths are CSS pixels.
import { firstIndexWhere } from '../../../shared/firstIndexWhere';
import type { ViewState } from '../../../shared/files';
import type { QuarterTurn } from '../../../shared/pageSpaces';

/** Pixels a point at zoom 1. */
export const CSS_DPI = 96 / 72;
/** Around the content, and between its rows. */
export const MARGIN = 24;
/** Between the two pages of a row. */
export const PAGE_GAP = 20;

export interface Size {
  width: number;
  height: number;
}
export interface Position {
  x: number;
  y: number;
}
export interface Area extends Position, Size {}

/** `left` counts from the row's left edge. */
export interface PageItem extends Size {
  index: number;
  left: number;
}
export interface Row extends Size {
  top: number;
  pages: PageItem[];
}
/** A point of the content, told by its page and by fractions of that page's size. */
export interface Spot extends Size {
  index: number;
  fx: number;
  fy: number;
}

export function displayedSize({ width, height }: Size, rotation: QuarterTurn, scale: number): Size {
  return rotation % 180 ? { width: height * scale, height: width * scale } : { width: width * scale, height: height * scale };
}

/** The page indices of each row. */
function groupPages(count: number, layout: ViewState['layout'], current: number): number[][] {
  if (layout === 'single') return current < count ? [[current]] : [];
  const groups: number[][] = [];
  for (let index = 0; index < count; index++) {
    const isRightHand = layout !== 'continuous' && index % 2 === (layout === 'cover' ? 0 : 1);
    if (isRightHand && index > 0) groups.at(-1)!.push(index);
    else groups.push([index]);
  }
  return groups;
}

export function layOutRows(pages: Size[], { layout, page, rotation, zoom }: ViewState): Row[] {
  let top = MARGIN;
  return groupPages(pages.length, layout, page).map(indices => {
    const row: Row = { top, width: -PAGE_GAP, height: 0, pages: [] };
    for (const index of indices) {
      const item = { index, left: row.width + PAGE_GAP, ...displayedSize(pages[index]!, rotation, zoom * CSS_DPI) };
      row.pages.push(item);
      row.width = item.left + item.width;
      row.height = Math.max(row.height, item.height);
    }
    top += row.height + MARGIN;
    return row;
  });
}

export const bottomOf = (row: Row) => row.top + row.height;
export const leftOf = (row: Row, contentWidth: number) => (contentWidth - row.width) / 2;

export function contentSize(rows: Row[], viewWidth: number): Size {
  const widest = rows.reduce((width, row) => Math.max(width, row.width), 0);
  const last = rows.at(-1);
  // Rounded down, so that a fitted page never brings a scroll bar for a fraction of a pixel.
  return { width: Math.max(viewWidth, Math.floor(widest + 2 * MARGIN)), height: last ? bottomOf(last) + MARGIN : 0 };
}

/** The first row whose bottom lies below `y`, else the last one. */
export function rowAt(rows: Row[], y: number): Row | undefined {
  return rows[firstIndexWhere(rows, row => bottomOf(row) > y)] ?? rows.at(-1);
}

export function rowsBetween(rows: Row[], top: number, bottom: number): Row[] {
  return rows.slice(
    firstIndexWhere(rows, row => bottomOf(row) > top),
    firstIndexWhere(rows, row => row.top >= bottom),
  );
}

export function rowOfPage(rows: Row[], index: number): Row | undefined {
  const row = rows[firstIndexWhere(rows, ({ pages }) => pages.at(-1)!.index >= index)];
  return row?.pages.some(item => item.index === index) ? row : undefined;
}

export function areaOfPage(rows: Row[], contentWidth: number, index: number): Area | undefined {
  const row = rowOfPage(rows, index);
  const item = row?.pages.find(page => page.index === index);
  return row && item && { x: leftOf(row, contentWidth) + item.left, y: row.top, width: item.width, height: item.height };
}

/** A point in a gap belongs to the nearer page. */
export function locate(rows: Row[], contentWidth: number, x: number, y: number): Spot | undefined {
  const row = rowAt(rows, y - MARGIN / 2);
  if (!row) return undefined;
  const inRow = x - leftOf(row, contentWidth);
  const { index, left, width, height } =
    row.pages.find(item => item.left + item.width + PAGE_GAP / 2 > inRow) ?? row.pages.at(-1)!;
  return { index, fx: (inRow - left) / width, fy: (y - row.top) / height, width, height };
}

/** Where a spot lies in other rows: at the same fractions of its page, or at the same distance from the page's corner. */
export function place(rows: Row[], contentWidth: number, spot: Spot, keep: 'fractions' | 'distance'): Position | undefined {
  const area = areaOfPage(rows, contentWidth, spot.index);
  if (!area) return undefined;
  const { width, height } = keep === 'distance' ? spot : area;
  return { x: area.x + spot.fx * width, y: area.y + spot.fy * height };
}
