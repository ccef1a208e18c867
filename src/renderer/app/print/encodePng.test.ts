/*
 * Encodes a picture of 1 by 3 pixels from two bands, decodes it with MuPDF, and checks every
 * chunk's checksum against zlib's.
 */
import { crc32 } from 'node:zlib';
import { expect, test } from 'vitest';
import { mupdf } from '../../../mupdf/library';
import { startMuPDFInNode } from '../../../mupdf/node';
import { encodePng } from './encodePng';

test('bands of different heights make one sound picture', async () => {
  async function* bands() {
    yield new Uint8ClampedArray([1, 2, 3, 255, 4, 5, 6, 255]);
    yield new Uint8ClampedArray([7, 8, 9, 255]);
  }
  const png = Buffer.from(await encodePng(1, 3, bands()));
  await startMuPDFInNode();
  expect([...new mupdf.Image(png).toPixmap().getPixels()]).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);

  // The library doesn't look at the checksums.
  for (let at = 8, end; at < png.length; at = end + 4) {
    // Length and type take 8 bytes before the data: IHDR at 8 holds 13, so its checksum is at 29.
    end = at + 8 + png.readUInt32BE(at);
    expect(png.readUInt32BE(end)).toBe(crc32(png.subarray(at + 4, end)));
  }
});
