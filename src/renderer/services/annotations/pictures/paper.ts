// How bright the paper of a photographed picture is from place to place: a phone takes it grey, and darker towards one side.

export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

/** Along the longer side. */
const CELLS = 32;
/** Of a cell's pixels, so many are brighter than what counts as its paper: ink and noise are left out. */
const BRIGHTER_SHARE = 0.1;
/** What is darker is no paper, or filled stamps would go with it. The second is a share of the brightest paper. */
const DARKEST_PAPER = 100;
const DARKEST_SHARE = 0.6;

export function luminanceAt(data: ArrayLike<number>, at: number): number {
  return 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!;
}

/** Answers the paper's luminance around each pixel. */
export function paperOf(picture: Pixels): (x: number, y: number) => number {
  const side = Math.max(picture.width, picture.height) / CELLS;
  const [columns, rows] = [Math.ceil(picture.width / side), Math.ceil(picture.height / side)];
  const ownPaper = papersOfCells(picture, side, columns, rows);
  const around = (cells: number[], column: number, row: number) =>
    [-1, 0, 1].flatMap(down => (row + down < 0 ? [] : [-1, 0, 1].flatMap(right => valueAt(cells, column + right, row + down))));
  function valueAt(cells: number[], column: number, row: number): number[] {
    return column < 0 || column >= columns || row >= rows ? [] : [cells[row * columns + column]!];
  }
  const each = (work: (column: number, row: number) => number) =>
    Array.from({ length: columns * rows }, (_, cell) => work(cell % columns, Math.floor(cell / columns)));

  const darkest = Math.max(DARKEST_PAPER, DARKEST_SHARE * Math.max(...ownPaper));
  const brightest = each((column, row) => Math.max(darkest, ...around(ownPaper, column, row)));
  const even = each((column, row) => {
    const near = around(brightest, column, row);
    return near.reduce((sum, paper) => sum + paper, 0) / near.length;
  });

  /** Between the middles of the cells it changes evenly. */
  return (x, y) => {
    const [column, row] = [placeAmong(x / side, columns), placeAmong(y / side, rows)];
    const mixedIn = (line: number) =>
      mixed(even[line * columns + column.before]!, even[line * columns + column.after]!, column.share);
    return mixed(mixedIn(row.before), mixedIn(row.after), row.share);
  };
}

function papersOfCells({ data, width, height }: Pixels, side: number, columns: number, rows: number): number[] {
  const counts = new Uint32Array(columns * rows * 256);
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor((y + 0.5) / side);
    for (let x = 0; x < width; x++, at += 4) {
      const cell = row * columns + Math.floor((x + 0.5) / side);
      // What is see-through already lies on white.
      const shown = 255 + ((luminanceAt(data, at) - 255) * data[at + 3]!) / 255;
      counts[256 * cell + Math.round(shown)]!++;
    }
  }
  return Array.from({ length: columns * rows }, (_, cell) => {
    const own = counts.subarray(256 * cell, 256 * (cell + 1));
    let left = BRIGHTER_SHARE * own.reduce((sum, count) => sum + count, 0);
    let level = 255;
    while (level > 0 && (left -= own[level]!) >= 0) level--;
    return level;
  });
}

function placeAmong(place: number, count: number): { before: number; after: number; share: number } {
  const among = Math.min(count - 1, Math.max(0, place - 0.5));
  const before = Math.floor(among);
  return { before, after: Math.min(count - 1, before + 1), share: among - before };
}

const mixed = (a: number, b: number, share: number) => a + (b - a) * share;
