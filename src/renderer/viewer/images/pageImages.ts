// Gets the images of pages, from the viewer's cache or from the engine, and puts them on canvases.
import { engine } from '../../state/engine';
import { useNotShown } from '../../state/notShown';
import type { Area, Size } from '../layout/rows';
import { paintCanvas } from './canvas';
import { tileRect } from './imagePlan';
import { pageBitmaps } from './pageBitmaps';
import { countAsDrawing } from './rightOfWay';

/** A page as it is at one revision; its size is in points. */
export interface PageVersion extends Size {
  docId: string;
  revision: number;
  pageId: number;
}
export interface PageImage {
  page: PageVersion;
  factor: number;
  /** Absent for the whole page. */
  tile?: Area;
}

function keyOf({ page, factor, tile }: PageImage): string {
  return [page.docId, page.revision, page.pageId, factor.toFixed(6), tile ? `${tile.x},${tile.y}` : 'full'].join(':');
}

export function cachedImage(image: PageImage): ImageBitmap | undefined {
  return pageBitmaps.get(keyOf(image));
}

export async function renderImage(image: PageImage, priority: number, signal: AbortSignal): Promise<ImageBitmap> {
  const { page, factor, tile } = image;
  // The bitmaps are kept here, so the worker need not keep the pixels too.
  const args = { docId: page.docId, pageId: page.pageId, scale: factor, dpr: 1, annots: true, forms: true, cache: false };
  const call = engine.call('core.render', tile ? { ...args, rect: tileRect(tile, factor) } : args, { priority, signal });
  const drawn = await countAsDrawing(call);
  const bitmap = drawn.bitmap!;
  if (drawn.lacksLetters) useNotShown.getState().addLacking(page.docId, page.pageId);
  if (signal.aborted) bitmap.close();
  signal.throwIfAborted();
  pageBitmaps.set(keyOf(image), bitmap);
  return bitmap;
}

/**
 * The canvas is placed by its own pixels rather than stretched over the page's box, so that each of them meets one pixel of the
 * screen; and in per cent, so that it follows a zoom until its successor has come.
 */
export function showImage(canvas: HTMLCanvasElement, { page, factor, tile }: PageImage, bitmap: ImageBitmap): void {
  const share = (pixels: number, points: number) => `${(100 * pixels) / factor / points}%`;
  canvas.style.left = share(tile?.x ?? 0, page.width);
  canvas.style.top = share(tile?.y ?? 0, page.height);
  canvas.style.width = share(bitmap.width, page.width);
  canvas.style.height = share(bitmap.height, page.height);
  paintCanvas(canvas, bitmap);
}
