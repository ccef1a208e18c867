// What finished calls have shown of a document's pages.
import type { DrawEvidence } from '../limits';

export class PageEvidence {
  private slowest = 0;
  private readonly drawings = new Map<number, DrawEvidence>();
  /** The kinds of read that got through each page. */
  private readonly reads = new Map<number, Set<string>>();

  /** The longest time that a read has taken. */
  get slowestRead(): number {
    return this.slowest;
  }

  /** The largest drawing of the page that came to an end. */
  drawingOf(pageId: number): DrawEvidence | undefined {
    return this.drawings.get(pageId);
  }

  wasRead(pageId: number, kind: string): boolean {
    return this.reads.get(pageId)?.has(kind) ?? false;
  }

  readTook(ms: number): void {
    this.slowest = Math.max(this.slowest, ms);
  }

  drawn(pageId: number, megapixels: number, ms: number): void {
    const known = this.drawings.get(pageId);
    const tellsMore = !known || megapixels > known.megapixels || (megapixels === known.megapixels && ms > known.ms);
    if (tellsMore) this.drawings.set(pageId, { megapixels, ms: Math.max(ms, 1) });
  }

  readThrough(pageId: number, kind: string): void {
    this.reads.set(pageId, (this.reads.get(pageId) ?? new Set<string>()).add(kind));
  }
}
