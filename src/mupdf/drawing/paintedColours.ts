// The colours of pixels that MuPDF has painted: what a page shows of an ink or of a space with a name of its own.
import type { Device } from 'mupdf';
import { destroyAfter } from '../destroyAfter';
import { mupdf } from '../library';

type Colour = [red: number, green: number, blue: number];

/** `paint` gets a white row of so many pixels, of which each is one unit wide and high. */
export function paintedColours(count: number, paint: (device: Device) => void): Colour[] {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, count, 1], false), pixmap => {
    pixmap.clear(255);
    destroyAfter(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      paint(device);
      device.close();
    });
    const pixels = pixmap.getPixels();
    return Array.from({ length: count }, (_, index) => [0, 1, 2].map(channel => pixels[3 * index + channel]! / 255) as Colour);
  });
}
