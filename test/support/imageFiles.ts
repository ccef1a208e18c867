// Small image files with the headers that a test asks for. MuPDF must have been started.
import { mupdf } from '../../src/mupdf/library';

const short = (value: number) => [value >> 8, value & 255];
const long = (value: number) => [...short(value >>> 16), ...short(value & 0xffff)];
export const ascii = (text: string) => [...Buffer.from(text, 'latin1')];

/** 48 by 24 pixels, white but for the black top left quarter. */
export function picture() {
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, 48, 24], false);
  pixmap.clear(255);
  for (let row = 0; row < 12; row++) pixmap.getPixels().fill(0, row * 48, row * 48 + 24);
  return pixmap;
}

export function png(perMetre?: number): Uint8Array {
  const bytes = Buffer.from(picture().asPNG());
  const type = bytes.indexOf('pHYs');
  if (perMetre) bytes.set([...long(perMetre), ...long(perMetre)], type + 4);
  else bytes.write('none', type);
  return bytes;
}

/** MuPDF's own JFIF segment, the first 18 bytes after the signature, gives way to `segments`. */
export function jpeg(...segments: [marker: number, data: number[]][]): Uint8Array {
  const start = segments.flatMap(([marker, data]) => [0xff, marker, ...short(data.length + 2), ...data]);
  return Uint8Array.from([0xff, 0xd8, ...start, ...picture().asJPEG(95).subarray(20)]);
}
export const jfif = (unit: number, x: number, y: number): [number, number[]] => [
  0xe0,
  [...ascii('JFIF\0'), 1, 1, unit, ...short(x), ...short(y), 0, 0],
];
export const exif = (orientation: number): [number, number[]] => [0xe1, [...ascii('Exif\0\0'), ...tiff([{ orientation }])]];

/** Every page shows `picture`. */
export function tiff(pages: { resolution?: number; orientation?: number }[]): Uint8Array {
  const samples = [...picture().getPixels()];
  const file = [...ascii('MM\0*'), ...long(8 + samples.length + 8), ...samples];
  pages.forEach(({ resolution = 0, orientation = 1 }, index) => {
    const fraction = file.length;
    file.push(...long(resolution), ...long(1));
    const shorts = { 256: 48, 257: 24, 258: 8, 259: 1, 262: 1, 273: 8, 274: orientation, 278: 24, 279: samples.length };
    const entries = Object.entries(shorts).map(([tag, value]) => [
      ...short(Number(tag)),
      ...short(3),
      ...long(1),
      ...short(value),
      0,
      0,
    ]);
    for (const tag of resolution ? [282, 283] : []) entries.push([...short(tag), ...short(5), ...long(1), ...long(fraction)]);
    file.push(...short(entries.length), ...entries.flat());
    file.push(...long(index + 1 < pages.length ? file.length + 4 + 8 : 0));
  });
  return Uint8Array.from(file);
}
