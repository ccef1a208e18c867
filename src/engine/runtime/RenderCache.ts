// Keeps drawn pictures, so that scrolling back costs no drawing.
import type { Picture } from '../../mupdf/drawing/draw';
import type { RenderArgs, RenderResult } from '../../shared/operations/core';

export function renderKey(args: RenderArgs, revision: number): string {
  const { docId, pageId, scale, dpr = 1, annots, forms, printed, rect } = args;
  const what = [annots !== false, forms !== false, printed === true];
  return JSON.stringify([docId, revision, pageId, Math.round(scale * 1000), dpr, ...what, rect]);
}

/** Holds the very pixels that it is given and answers: nobody may change them or move their buffer away. */
export class RenderCache {
  /** The least recently used first. */
  private readonly pictures = new Map<string, Picture>();
  private bytes = 0;

  constructor(private readonly limit = 128 * 2 ** 20) {}

  find(key: string): RenderResult | undefined {
    const picture = this.pictures.get(key);
    if (!picture) return undefined;
    this.pictures.delete(key);
    this.pictures.set(key, picture);
    return { ...picture, elapsedMs: 0 };
  }

  remember(key: string, { pixels, width, height }: RenderResult): void {
    if (!pixels || pixels.length > this.limit) return;
    this.drop(key);
    this.pictures.set(key, { pixels, width, height });
    this.bytes += pixels.length;
    for (const oldest of this.pictures.keys()) {
      if (this.bytes <= this.limit) break;
      this.drop(oldest);
    }
  }

  clear(): void {
    this.pictures.clear();
    this.bytes = 0;
  }

  private drop(key: string): void {
    this.bytes -= this.pictures.get(key)?.pixels.length ?? 0;
    this.pictures.delete(key);
  }
}
