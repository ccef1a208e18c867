// The picture of a page. It keeps what it shows until a newer one has come.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { PageInfo } from '../../../../shared/documents';
import { usePageBlocked } from '../../../state/notShown';
import { useOrganize, type ThumbnailSurface } from '../store';
import { cachedThumb, renderThumb, thumbKey } from './thumbnails';

interface ThumbnailProps {
  docId: string;
  page: PageInfo;
  bucket: number;
  surface: ThumbnailSurface;
  /** Told of each picture, by its key, once it is on the canvas. */
  onShown?(key: string, canvas: HTMLCanvasElement): void;
}

/** Half the work of drawing it, which counts with a hundred tiles. Null frees the pixels. */
function handOver(canvas: HTMLCanvasElement, image: ImageBitmap | null): void {
  if (image) Object.assign(canvas, { width: image.width, height: image.height });
  canvas.getContext('bitmaprenderer', { alpha: false })?.transferFromImageBitmap(image);
}

export function Thumbnail({ docId, page: { id, width, height }, bucket, surface, onShown }: ThumbnailProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const fingerprint = useOrganize(state => state.fingerprints[docId]?.[id]);
  const blocked = usePageBlocked(docId, id);
  const [shownKey, setShownKey] = useState<string>();
  const shownFingerprint = useRef<string>(undefined);

  useLayoutEffect(() => {
    if (blocked || fingerprint === undefined) return;
    const key = thumbKey(docId, fingerprint, bucket);
    const run = new AbortController();
    async function show(image: ImageBitmap | undefined): Promise<void> {
      // The canvas takes the image for its own, and the cache must keep one.
      const own = image && (await createImageBitmap(image));
      if (!own || run.signal.aborted) return own?.close();
      handOver(canvas.current!, own);
      shownFingerprint.current = fingerprint;
      setShownKey(key);
    }
    // The same picture in another size waits its turn: all tiles at once would hold up the window.
    const cached = shownFingerprint.current === fingerprint ? undefined : cachedThumb(key);
    const shown = cached
      ? show(cached)
      : renderThumb({ docId, pageId: id, size: { width, height }, bucket, fingerprint, surface }, run.signal).then(show);
    shown.catch(() => {});
    return () => run.abort();
  }, [docId, id, width, height, bucket, fingerprint, blocked, surface]);

  useEffect(() => {
    if (shownKey) onShown?.(shownKey, canvas.current!);
  }, [shownKey, onShown]);

  useLayoutEffect(() => {
    const element = canvas.current!;
    return () => void (shownFingerprint.current && handOver(element, null));
  }, []);

  return <canvas ref={canvas} hidden={!shownKey} aria-hidden />;
}
