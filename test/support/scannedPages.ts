// Pages as a scanner makes them: each one JPEG of yellowish paper with rows of dark specks.
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { mupdf } from '../../src/mupdf/library';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { pageObject, pdfOfPages, stream } from './pdfFile';

export const PAPER = [240, 230, 200];
const INK = [30, 30, 60];

/** A4, with ink from 40 points inside the edges. */
export async function scannedPages(count: number, dotsPerInch = 72): Promise<Uint8Array<ArrayBuffer>> {
  await startMuPDFInNode();
  const scale = dotsPerInch / 72;
  const [width, height] = [Math.round(595 * scale), Math.round(842 * scale)];
  const jpeg = destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, width, height], false), pixmap => {
    const pixels = pixmap.getPixels();
    for (let pixel = 0; pixel < width * height; pixel++) {
      const [x, y] = [(pixel % width) / scale, Math.floor(pixel / width) / scale];
      const isInk = x > 40 && x < 555 && y > 40 && y < 800 && y % 20 < 6 && Math.floor(x * 0.7 + y / 20) % 5 < 2;
      pixels.set(isInk ? INK : PAPER, 3 * pixel);
    }
    return Buffer.from(pixmap.asJPEG(75)).toString('latin1');
  });
  const picture = stream(
    jpeg,
    `/Subtype/Image/Width ${width}/Height ${height}/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter/DCTDecode`,
  );
  const pages = Array.from({ length: count }, (_, index) => ({
    content: '595 0 0 842 0 0 cm /Scan Do',
    resources: `/XObject<</Scan ${pageObject(count) + index} 0 R>>`,
  }));
  return pdfOfPages(pages, { objects: pages.map(() => picture) });
}
