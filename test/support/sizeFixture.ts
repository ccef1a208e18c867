// A page with one photo that is worth making smaller.
import { mulberry32 } from '../../src/engine/runtime/withChance';
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { mupdf } from '../../src/mupdf/library';
import { settingsOf } from '../../src/renderer/plugins/reduce-size/presets';
import { pdfOfPages, stream } from './pdfFile';

const SIDE = 300;

export const BALANCED = settingsOf('Balanced');

/** Grainy, red at the top and blue at the bottom. A JPEG needs MuPDF started. */
export function photo(encoding: 'raw' | 'jpeg', quality = 90): string {
  const random = mulberry32(1);
  const samples = Uint8Array.from({ length: 3 * SIDE * SIDE }, (_, at) => {
    const down = at / (3 * SIDE * SIDE);
    return 120 * [1 - down, 0.3, down][at % 3]! + 128 * random();
  });
  if (encoding === 'raw') return Buffer.from(samples).toString('latin1');
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, SIDE, SIDE], false), pixmap => {
    pixmap.getPixels().set(samples);
    return Buffer.from(pixmap.asJPEG(quality)).toString('latin1');
  });
}

/** `drawnAt` is in dots per inch. Object 7 is a soft mask, and object 8 an indexed colour space. */
export function withImage({ data = photo('raw'), space = '/DeviceRGB', entries = '', drawnAt = [300] }): Uint8Array<ArrayBuffer> {
  const content = drawnAt.map(dpi => `q ${(72 * SIDE) / dpi} 0 0 ${(72 * SIDE) / dpi} 0 0 cm /Photo Do Q`).join('\n');
  return pdfOfPages([{ content, size: [200, 200], resources: '/XObject<</Photo 6 0 R>>' }], {
    objects: [
      stream(data, `/Subtype/Image/Width ${SIDE}/Height ${SIDE}/BitsPerComponent 8/ColorSpace ${space}${entries}`),
      stream('\xff', '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray'),
      '[/Indexed/DeviceGray 1<00ff>]',
    ],
  });
}
