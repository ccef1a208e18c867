// The canvases of a page's tiles. After a zoom or a change the old ones stay until the new ones have come.
import { pageNotShown, wasCancelled, wasLost } from '../../engine-client/errors';
import { PRIORITY } from '../../engine-client/priorities';
import { errorText } from '../../kit/errorText';
import { toast } from '../../state/ui';
import type { Area } from '../layout/rows';
import { emptyCanvas } from './canvas';
import { cachedImage, renderImage, showImage, type PageVersion } from './pageImages';

interface Tile {
  /** The page's version and the factor that it was asked for at. */
  generation: string;
  call: AbortController;
  /** Present once it is drawn. */
  canvas?: HTMLCanvasElement;
  waiting: boolean;
}

export class TileLayer {
  private readonly tiles = new Map<string, Tile>();
  private wanted = new Set<string>();

  constructor(
    private readonly element: HTMLElement,
    private readonly onComplete: (complete: boolean) => void,
  ) {}

  show(page: PageVersion, factor: number, areas: Area[]): void {
    const generation = `${page.revision}:${factor}`;
    const byKey = new Map(areas.map(area => [`${generation}:${area.x},${area.y}`, area]));
    this.wanted = new Set(byKey.keys());
    this.drop((key, tile) => !byKey.has(key) && (!tile.canvas || tile.generation === generation));
    for (const [key, area] of byKey) {
      if (this.tiles.has(key)) continue;
      const tile: Tile = { generation, call: new AbortController(), waiting: true };
      this.tiles.set(key, tile);
      void this.draw(tile, page, factor, area);
    }
    this.settle();
  }

  /** Asks for nothing more, and keeps what is drawn. */
  freeze(): void {
    this.drop((_, tile) => !tile.canvas);
  }

  clear(): void {
    this.drop(() => true);
  }

  private async draw(tile: Tile, page: PageVersion, factor: number, area: Area): Promise<void> {
    const image = { page, factor, tile: area };
    const { signal } = tile.call;
    try {
      const bitmap = cachedImage(image) ?? (await renderImage(image, PRIORITY.tiles, signal));
      if (signal.aborted) return;
      tile.canvas = this.element.appendChild(document.createElement('canvas'));
      showImage(tile.canvas, image, bitmap);
    } catch (error) {
      if (signal.aborted) return;
      if (!wasCancelled(error) && !wasLost(error) && !pageNotShown(error)) toast(errorText(error));
    }
    tile.waiting = false;
    this.settle();
  }

  private settle(): void {
    const complete = [...this.wanted].every(key => this.tiles.get(key)?.waiting === false);
    if (complete) this.drop(key => !this.wanted.has(key));
    this.onComplete(complete);
  }

  private drop(goes: (key: string, tile: Tile) => boolean): void {
    for (const [key, tile] of this.tiles) {
      if (!goes(key, tile)) continue;
      this.tiles.delete(key);
      tile.call.abort();
      if (!tile.canvas) continue;
      tile.canvas.remove();
      emptyCanvas(tile.canvas);
    }
  }
}
