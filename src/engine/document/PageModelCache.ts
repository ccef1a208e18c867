// Keeps the models of pages until the document changes. Interpreting them is the costly part of every edit of content.
import type { ContentObject, PageModel } from '../content/model';

const MODELS_KEPT = 4;
const MODEL_OBJECTS_KEPT = 60_000;

export class PageModelCache {
  /** By page index, the least recently used first. */
  private readonly entries = new Map<number, { model: PageModel; objects: number }>();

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

  clear(): void {
    this.entries.clear();
  }

  private isOverfull(): boolean {
    const objects = [...this.entries.values()].reduce((sum, entry) => sum + entry.objects, 0);
    return this.entries.size > MODELS_KEPT || objects > MODEL_OBJECTS_KEPT;
  }
}

function countObjects(objects: readonly ContentObject[]): number {
  return objects.reduce((sum, object) => sum + 1 + (object.kind === 'form' ? countObjects(object.children) : 0), 0);
}
