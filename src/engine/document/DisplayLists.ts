// Keeps what the last few tiled pages draw, so that a page is interpreted once for all its tiles.
import type { DisplayList } from 'mupdf';

/** Facing pages across a row break are the most that a zoomed view shows at once. */
const LISTS_KEPT = 4;

export class DisplayLists {
  /** The least recently used first. */
  private readonly lists = new Map<string, DisplayList>();

  /** The list stays this object's: use it at once, and do not destroy it. */
  obtain(key: string, record: () => DisplayList): DisplayList {
    const list = this.lists.get(key) ?? record();
    this.lists.delete(key);
    this.lists.set(key, list);
    for (const [oldKey, oldList] of this.lists) {
      if (this.lists.size <= LISTS_KEPT) break;
      this.lists.delete(oldKey);
      oldList.destroy();
    }
    return list;
  }

  clear(): void {
    for (const list of this.lists.values()) list.destroy();
    this.lists.clear();
  }
}
