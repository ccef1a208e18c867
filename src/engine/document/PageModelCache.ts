// Keeps what was read of pages until the document changes. Interpreting them is the costly part of every edit of content, and
// reading their text that of every search, which begins anew with each key typed.
import type { TextLine } from '../../shared/operations/core';
import type { ContentObject, PageModel } from '../content/model';

const MODELS_KEPT = 4;
const MODEL_OBJECTS_KEPT = 60_000;
/** Those of a book of 300 pages, which take about 150 MB. */
const CHARS_KEPT = 600_000;

/** All the text that a page shows, and what may be missing there. */
export interface ShownText {
  lines: TextLine[];
  hidesWords: boolean;
  breaksOff: boolean;
}

export class PageModelCache {
  /** By page index, the least recently used first. */
  private readonly entries = new Map<number, { model: PageModel; objects: number }>();
  private readonly texts = new Map<number, ShownText>();
  private chars = 0;

  /** With `take` the model leaves the cache. */
  find(index: number, take: boolean): PageModel | undefined {
    const entry = this.entries.get(index);
    this.entries.delete(index);
    if (entry && !take) this.entries.set(index, entry);
    return entry?.model;
  }

  /** The newest model always stays, however large. */
  keep(model: PageModel): void {
    this.entries.delete(model.pageIndex);
    this.entries.set(model.pageIndex, { model, objects: countObjects(model.objects) });
    for (const oldest of this.entries.keys()) {
      if (this.entries.size === 1 || !this.isOverfull()) break;
      this.entries.delete(oldest);
    }
  }

  /** Nobody may change the answer. The first pages stay: a search that goes through all would drop each before its next turn. */
  obtainText(index: number, read: () => ShownText): ShownText {
    const kept = this.texts.get(index);
    if (kept) return kept;
    const text = read();
    const chars = text.lines.reduce((sum, line) => sum + line.chars.length, 0);
    if (this.chars + chars <= CHARS_KEPT) {
      this.texts.set(index, text);
      this.chars += chars;
    }
    return text;
  }

  clear(): void {
    this.entries.clear();
    this.texts.clear();
    this.chars = 0;
  }

  private isOverfull(): boolean {
    const objects = [...this.entries.values()].reduce((sum, entry) => sum + entry.objects, 0);
    return this.entries.size > MODELS_KEPT || objects > MODEL_OBJECTS_KEPT;
  }
}

function countObjects(objects: readonly ContentObject[]): number {
  return objects.reduce((sum, object) => sum + 1 + (object.kind === 'form' ? countObjects(object.children) : 0), 0);
}
