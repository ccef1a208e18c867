// Draws a page for the printer, as a PNG. A large page is drawn in strips.
import type { PageInfo } from '../../../shared/documents';
import { PRIORITY } from '../../engine-client/priorities';
import { engine } from '../../state/engine';
import { tileRect } from '../../viewer/images/imagePlan';
import { encodePng } from './encodePng';

const DOTS_PER_POINT = 300 / 72;
/** An A0 sheet still gets all its dots. A larger page is drawn coarser, or no print system would take it. */
const MOST_PIXELS = 140_000_000;
const LONGEST_SIDE = 32_000;
/** What the engine draws in one call. */
const STRIP_PIXELS = 24_000_000;
/** What is encoded without a break, so that the window stays alive for "Cancel". */
const BAND_PIXELS = 500_000;

interface Raster {
  /** Pixels a point. */
  scale: number;
  width: number;
  height: number;
}

export function drawPrintPage(docId: string, page: PageInfo): Promise<ArrayBuffer> {
  const raster = rasterOf(page);
  return encodePng(raster.width, raster.height, bandsOf(docId, page.id, raster));
}

function rasterOf({ width, height }: PageInfo): Raster {
  const scale = Math.min(DOTS_PER_POINT, Math.sqrt(MOST_PIXELS / (width * height)), LONGEST_SIDE / Math.max(width, height));
  return { scale, width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

async function* bandsOf(docId: string, pageId: number, { scale, width, height }: Raster): AsyncGenerator<Uint8ClampedArray> {
  const stripRows = Math.floor(STRIP_PIXELS / width);
  for (let top = 0; top < height; top += stripRows) {
    const rows = Math.min(stripRows, height - top);
    const rect = tileRect({ x: 0, y: top, width, height: rows }, scale);
    const args = { docId, pageId, scale, dpr: 1, printed: true, rect, cache: false };
    const strip = (await engine.call('core.render', args, { priority: PRIORITY.printing })).bitmap!;
    try {
      yield* bandsOfStrip(strip, width, rows);
    } finally {
      strip.close();
    }
  }
}

async function* bandsOfStrip(strip: ImageBitmap, width: number, rows: number): AsyncGenerator<Uint8ClampedArray> {
  const bandRows = Math.ceil(BAND_PIXELS / width);
  const context = new OffscreenCanvas(width, bandRows).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Could not prepare print page');
  context.fillStyle = '#fff';
  for (let top = 0; top < rows; top += bandRows) {
    context.fillRect(0, 0, width, bandRows);
    context.drawImage(strip, 0, -top);
    yield context.getImageData(0, 0, width, Math.min(bandRows, rows - top)).data;
    await scheduler.postTask(() => {}); // a timer would idle for 4 ms
  }
}
