// The surfaces that signatures and stamps are drawn on, and the passes over their pixels.
import { luminanceAt, paperOf, type Pixels } from './paper';

export interface RasterImage {
  png: Uint8Array;
  width: number;
  height: number;
}

export interface RasterFactory {
  create(width: number, height: number): OffscreenCanvas;
  encodePng(surface: OffscreenCanvas): Promise<Uint8Array>;
  decode(bytes: Uint8Array): Promise<{ width: number; height: number; source: CanvasImageSource }>;
}

export const browserRaster: RasterFactory = {
  create: (width, height) => new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height))),
  async encodePng(surface) {
    try {
      return new Uint8Array(await (await surface.convertToBlob()).arrayBuffer());
    } catch (cause) {
      throw new Error('The picture could not be created.', { cause });
    }
  },
  async decode(bytes) {
    const source = await createImageBitmap(new Blob([bytes.slice()]));
    return { width: source.width, height: source.height, source };
  },
};

export function contextOf(surface: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
  const context = surface.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Drawing is not available.');
  return context;
}

function alphaBounds(pixels: Uint8ClampedArray, width: number, height: number, threshold = 10) {
  let [x0, y0, x1, y1] = [width, height, -1, -1];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (pixels[(y * width + x) * 4 + 3]! <= threshold) continue;
      x0 = Math.min(x0, x);
      x1 = Math.max(x1, x);
      y0 = Math.min(y0, y);
      y1 = y;
    }
  }
  return x1 < 0 ? null : { x: x0, y: y0, width: x1 - x0 + 1, height: y1 - y0 + 1 };
}

export async function trimToPng(factory: RasterFactory, surface: OffscreenCanvas, pad = 4): Promise<RasterImage> {
  const context = contextOf(surface);
  const box = alphaBounds(context.getImageData(0, 0, surface.width, surface.height).data, surface.width, surface.height);
  if (!box) throw new Error('There is nothing to use. Draw, type or choose a picture first.');
  const [x, y] = [Math.max(0, box.x - pad), Math.max(0, box.y - pad)];
  const width = Math.min(surface.width - x, box.width + 2 * pad);
  const height = Math.min(surface.height - y, box.height + 2 * pad);
  const trimmed = factory.create(width, height);
  contextOf(trimmed).putImageData(context.getImageData(x, y, width, height), 0, 0);
  return { png: await factory.encodePng(trimmed), width, height };
}

/** Paper goes, and ink keeps its soft edges: between the two luminances a pixel fades. White is what the paper around it is. */
export function whiteToTransparent(picture: Pixels, low = 165, high = 232): void {
  const { data, width } = picture;
  const paper = paperOf(picture);
  for (let at = 0; at < data.length; at += 4) {
    const pixel = at / 4;
    const luminance = (luminanceAt(data, at) * 255) / paper(pixel % width, Math.floor(pixel / width));
    if (luminance > low) data[at + 3] = Math.round((data[at + 3]! * Math.max(0, high - luminance)) / (high - low));
  }
}
