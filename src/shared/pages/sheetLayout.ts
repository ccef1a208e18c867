// Where the pages lie on a sheet that holds several.
import type { NupOptions, PageSize } from '../operations/pages';

/** By pages a sheet: how many lie along its short side, and how many along its long one. */
const GRIDS: Record<number, [number, number]> = { 2: [1, 2], 4: [2, 2], 6: [2, 3], 9: [3, 3] };
const SMALLEST_CELL = 10;

export type SheetOptions = Omit<NupOptions, 'docId' | 'pageIds'>;

/** Measured from the sheet's lower left corner. */
export type Cell = [left: number, bottom: number, right: number, top: number];

export interface SheetLayout {
  size: PageSize;
  /** In the order in which they are filled. */
  cells: Cell[];
}

export function sheetLayout(firstPage: PageSize, options: SheetOptions): SheetLayout {
  const { perSheet, sheet = firstPage, orientation = 'auto', order } = options;
  const grid = GRIDS[perSheet];
  if (!grid) throw new Error('Choose 2, 4, 6 or 9 pages per sheet.');
  // Cells have the shape of the sheet in a square grid, and lie across it in the others.
  const suitsLandscape = firstPage[0] > firstPage[1] === (grid[0] === grid[1]);
  const isLandscape = orientation === 'auto' ? suitsLandscape : orientation === 'landscape';
  const oriented = ([short, long]: [number, number]): [number, number] => (isLandscape ? [long, short] : [short, long]);
  const [width, height] = oriented([Math.min(...sheet), Math.max(...sheet)]);
  const [columns, rows] = oriented(grid);

  const [margin, gap] = [Math.max(0, options.margin ?? 18), Math.max(0, options.gap ?? 12)];
  const cellWidth = (width - 2 * margin - (columns - 1) * gap) / columns;
  const cellHeight = (height - 2 * margin - (rows - 1) * gap) / rows;
  if (!(Math.min(cellWidth, cellHeight) >= SMALLEST_CELL)) throw new Error('Margins and gaps leave no room for pages.');

  const cells = Array.from({ length: perSheet }, (_, place): Cell => {
    const column = order === 'down' ? Math.floor(place / rows) : place % columns;
    const row = order === 'down' ? place % rows : Math.floor(place / columns);
    const left = margin + column * (cellWidth + gap);
    const top = height - margin - row * (cellHeight + gap);
    return [left, top - cellHeight, left + cellWidth, top];
  });
  return { size: [width, height], cells };
}
