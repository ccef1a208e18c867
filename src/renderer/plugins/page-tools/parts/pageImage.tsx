// The picture of one page, for a dialog's preview.
import { useLayoutEffect, useRef } from 'react';
import type { RenderResult } from '../../../../shared/operations/core';
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../../../services/pages/pageContext';
import { useAnswer } from './useAnswer';

/** `scale` is in pixels a point. The picture before stays until the next has come, and when that cannot be drawn. */
export function usePageImage(docId: string, pageId: number, scale: number, revision: number): ImageData | undefined {
  return useAnswer([docId, pageId, scale, revision], signal => drawPage(docId, pageId, scale, signal)).value;
}

export async function drawPage(docId: string, pageId: number, scale: number, signal: AbortSignal): Promise<ImageData> {
  const args = { docId, pageId, scale, dpr: 1, annots: true, forms: true };
  return imageDataOf(await pageContext().engine.call('core.render', args, { priority: PRIORITY.toolPreview, signal }));
}

/** Closes the result's bitmap. */
export function imageDataOf({ bitmap, pixels, width, height }: Omit<RenderResult, 'elapsedMs'>): ImageData {
  if (!bitmap) return new ImageData(pixels!, width, height);
  const canvas = new OffscreenCanvas(width, height).getContext('2d')!;
  canvas.drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas.getImageData(0, 0, width, height);
}

export function PixelCanvas({ image, label }: { image: ImageData | undefined; label: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    if (image) canvas.current!.getContext('2d')!.putImageData(image, 0, 0);
  }, [image]);
  return <canvas ref={canvas} role="img" aria-label={label} width={image?.width ?? 0} height={image?.height ?? 0} />;
}
