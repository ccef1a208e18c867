// Draws small images of pages, after the page that is being read. They are cached by what a page draws, so a change of one page
// leaves the thumbnails of the others alone.
import { PRIORITY } from '../../../engine-client/priorities';
import { BitmapCache, MiB } from '../../../viewer/images/BitmapCache';
import { FINEST_FACTOR } from '../../../viewer/images/imagePlan';
import { PAINT_EVENT } from '../../../viewer/images/paintEvent';
import { afterPageImages } from '../../../viewer/images/rightOfWay';
import type { Size } from '../../../viewer/layout/rows';
import { useViewer } from '../../../viewer/viewerHandle';
import { pageContext } from '../pageContext';
import { useOrganize, type ThumbnailSurface } from '../store';

const THUMB_LOOK = { annots: true, forms: true };
const MAX_IN_FLIGHT = 4;
const THUMBNAILS_WAIT_MS = 1500;
const AFTER_PAINT_MS = 30;
const BUCKET_STEP = 64;
const LARGEST_BUCKET = 1280;

const cache = new BitmapCache(160 * MiB);
/** What has been rendered at least once, as "document:page:bucket". */
const drawnPages = new Set<string>();
const paintedDocuments = new Set<string>();
/** The renders that wait for their document's first paint. */
const atGate = new Set<{ docId: string; release(): void }>();
const waitingForSlot = new Set<() => void>();
let inFlight = 0;

/** A thumbnail's width in device pixels. It goes in steps, so that a slightly wider list needs no new images. */
export function bucketFor(width: number, pixelRatio: number): number {
  return Math.min(LARGEST_BUCKET, Math.ceil((width * pixelRatio) / BUCKET_STEP) * BUCKET_STEP);
}

export function thumbBox(bucket: number): Size {
  return { width: bucket, height: Math.round(bucket * 1.3) };
}

export function thumbKey(docId: string, fingerprint: string, bucket: number): string {
  return [docId, fingerprint, bucket, (THUMB_LOOK.annots ? 'c' : '-') + (THUMB_LOOK.forms ? 'f' : '-')].join(':');
}

export function cachedThumb(key: string): ImageBitmap | undefined {
  return cache.get(key);
}

/** Listens for the first paint of each document, until the answered function is called. */
export function watchPaints(): () => void {
  const onPaint = ({ detail: { docId } }: WindowEventMap[typeof PAINT_EVENT]) => {
    if (paintedDocuments.has(docId)) return;
    paintedDocuments.add(docId);
    setTimeout(() => atGate.forEach(waiting => waiting.docId === docId && waiting.release()), AFTER_PAINT_MS);
  };
  window.addEventListener(PAINT_EVENT, onPaint);
  return () => window.removeEventListener(PAINT_EVENT, onPaint);
}

/** Settles once the viewer has painted the document, has taken too long over it, or the signal fires. A covered one never will. */
function whenViewHasDrawn(docId: string, signal: AbortSignal): Promise<void> {
  if (paintedDocuments.has(docId) || useViewer.getState().covered || signal.aborted) return Promise.resolve();
  return new Promise(resolve => {
    const waiting = { docId, release };
    const timer = setTimeout(release, THUMBNAILS_WAIT_MS);
    function release() {
      atGate.delete(waiting);
      clearTimeout(timer);
      signal.removeEventListener('abort', release);
      resolve();
    }
    atGate.add(waiting);
    signal.addEventListener('abort', release);
  });
}

function takeSlot(signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const take = () => {
      waitingForSlot.delete(take);
      signal.removeEventListener('abort', leave);
      inFlight++;
      resolve();
    };
    const leave = () => {
      waitingForSlot.delete(take);
      reject(new DOMException('Aborted', 'AbortError'));
    };
    if (inFlight < MAX_IN_FLIGHT) return take();
    if (signal.aborted) return leave();
    waitingForSlot.add(take);
    signal.addEventListener('abort', leave, { once: true });
  });
}

function giveSlotBack(): void {
  inFlight--;
  const [next] = waitingForSlot;
  next?.();
}

interface ThumbRequest {
  docId: string;
  pageId: number;
  /** Of the page. */
  size: Size;
  bucket: number;
  fingerprint: string;
  surface?: ThumbnailSurface;
}

/**
 * Answers nothing when cancelled, and when the page has changed since `fingerprint` was read: the store then has the new one.
 * The image is the cache's: draw it at once.
 */
export async function renderThumb(
  { docId, pageId, size, bucket, fingerprint, surface = 'grid' }: ThumbRequest,
  signal: AbortSignal,
): Promise<ImageBitmap | undefined> {
  await whenViewHasDrawn(docId, signal);
  await takeSlot(signal);
  try {
    await afterPageImages();
    if (signal.aborted) return undefined;
    const cached = cache.get(thumbKey(docId, fingerprint, bucket));
    if (cached) return cached;

    const drawn = `${docId}:${pageId}:${bucket}`;
    useOrganize.getState().countRender(surface, drawnPages.has(drawn));
    drawnPages.add(drawn);
    const box = thumbBox(bucket);
    const scale = Math.min(box.width / size.width, box.height / size.height, FINEST_FACTOR);
    const answer = await pageContext().engine.call(
      'pages.thumbnail',
      { docId, pageId, scale, ...THUMB_LOOK },
      { priority: PRIORITY.thumbnails, signal },
    );
    useOrganize.getState().mergeFingerprints(docId, { [pageId]: answer.fingerprint });

    const fresh = await createImageBitmap(new ImageData(answer.pixels, answer.width, answer.height));
    const key = thumbKey(docId, answer.fingerprint, bucket);
    if (cache.get(key)) fresh.close();
    else cache.set(key, fresh);
    return answer.fingerprint === fingerprint && !signal.aborted ? cache.get(key) : undefined;
  } finally {
    giveSlotBack();
  }
}

/** Forgets all other documents. Their images could never be asked for again, so they go too. */
export function keepThumbsOf(openDocIds: ReadonlySet<string>): void {
  const isOpen = (key: string) => [...openDocIds].some(docId => key.startsWith(`${docId}:`));
  cache.keepOnly(isOpen);
  for (const key of drawnPages) if (!isOpen(key)) drawnPages.delete(key);
  for (const docId of paintedDocuments) if (!openDocIds.has(docId)) paintedDocuments.delete(docId);
}
