// Files things by where they lie on a page, so that a letter is compared with its neighbours only.
import type { Rect } from './geometry';

const MOST_CELLS = 64;
/** Of cells, more than a page has: where two still share a key, some more items are found. */
const ROWS = 2 ** 24;

export class Grid<Item> {
  private readonly cells = new Map<number, Item[]>();
  private readonly all: Item[] = [];
  /** Those that cover too many cells: they are near everything. */
  private readonly large: Item[] = [];

  constructor(private readonly cellSize: number) {}

  add(box: Rect, item: Item): void {
    const keys = this.keysOf(box);
    this.all.push(item);
    if (!keys) this.large.push(item);
    for (const key of keys ?? []) {
      if (!this.cells.has(key)) this.cells.set(key, []);
      this.cells.get(key)!.push(item);
    }
  }

  /** All that may touch the box, and some more; some of them twice. */
  near(box: Rect): Item[] {
    const keys = this.keysOf(box);
    return keys ? [...keys.flatMap(key => this.cells.get(key) ?? []), ...this.large] : this.all;
  }

  private keysOf(box: Rect): number[] | undefined {
    const [left, top, right, bottom] = box.map(value => Math.floor(value / this.cellSize)) as Rect;
    const isSmall = [left, top].every(Number.isSafeInteger) && (right - left + 1) * (bottom - top + 1) <= MOST_CELLS;
    if (!isSmall) return undefined;
    const keys: number[] = [];
    for (let x = left; x <= right; x++) for (let y = top; y <= bottom; y++) keys.push(x * ROWS + y);
    return keys;
  }
}
