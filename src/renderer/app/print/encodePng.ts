// Writes a PNG from bands of rows as they come, so that a picture too large for any canvas never lies in memory whole.
import { crc32 } from '../../../shared/crc32';

const SIGNATURE = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const BIT_DEPTH = 8;
const COLOUR_TYPE_RGB = 2;
const FILTER_NONE = 0;

/** `bands` gives the picture from top to bottom, each band some whole rows of opaque RGBA. */
export async function encodePng(width: number, height: number, bands: AsyncIterable<Uint8ClampedArray>): Promise<ArrayBuffer> {
  const { readable, writable } = new CompressionStream('deflate');
  const compressed = new Response(readable).bytes();
  const writer = writable.getWriter();
  for await (const band of bands) await writer.write(scanlines(band, width));
  await writer.close();

  const header = new Uint8Array([...uint32(width), ...uint32(height), BIT_DEPTH, COLOUR_TYPE_RGB, 0, 0, 0]);
  const chunks = [...chunk('IHDR', header), ...chunk('IDAT', await compressed), ...chunk('IEND', new Uint8Array())];
  return new Blob([SIGNATURE, ...chunks]).arrayBuffer();
}

/** Each row as its filter byte and its RGB samples. */
function scanlines(rgba: Uint8ClampedArray, width: number): Uint8Array<ArrayBuffer> {
  const rows = rgba.length / (4 * width);
  const lines = new Uint8Array(rows * (1 + 3 * width));
  let from = 0;
  let to = 0;
  for (let row = 0; row < rows; row++) {
    lines[to++] = FILTER_NONE;
    for (let column = 0; column < width; column++, from += 4) {
      lines[to++] = rgba[from]!;
      lines[to++] = rgba[from + 1]!;
      lines[to++] = rgba[from + 2]!;
    }
  }
  return lines;
}

function chunk(type: string, data: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const name = new TextEncoder().encode(type);
  return [uint32(data.length), name, data, uint32(crc32(name, data))];
}

function uint32(value: number): Uint8Array<ArrayBuffer> {
  return new Uint8Array([value >>> 24, value >>> 16, value >>> 8, value]);
}
