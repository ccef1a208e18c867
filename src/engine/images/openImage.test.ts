import { expect, test } from 'vitest';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';

const engine = await startTestEngine();

const short = (value: number) => [value >> 8, value & 255];
const long = (value: number) => [...short(value >>> 16), ...short(value & 0xffff)];
const ascii = (text: string) => [...Buffer.from(text, 'latin1')];

/** 48 by 24 pixels, white but for the black top left quarter. */
function picture() {
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, 48, 24], false);
  pixmap.clear(255);
  for (let row = 0; row < 12; row++) pixmap.getPixels().fill(0, row * 48, row * 48 + 24);
  return pixmap;
}

function png(perMetre?: number): Uint8Array {
  const bytes = Buffer.from(picture().asPNG());
  const type = bytes.indexOf('pHYs');
  if (perMetre) bytes.set([...long(perMetre), ...long(perMetre)], type + 4);
  else bytes.write('none', type);
  return bytes;
}

/** MuPDF's own JFIF segment, the first 18 bytes after the signature, gives way to `segments`. */
function jpeg(...segments: [marker: number, data: number[]][]): Uint8Array {
  const start = segments.flatMap(([marker, data]) => [0xff, marker, ...short(data.length + 2), ...data]);
  return Uint8Array.from([0xff, 0xd8, ...start, ...picture().asJPEG(95).subarray(20)]);
}
const jfif = (unit: number, x: number, y: number): [number, number[]] => [
  0xe0,
  [...ascii('JFIF\0'), 1, 1, unit, ...short(x), ...short(y), 0, 0],
];
const exif = (orientation: number): [number, number[]] => [0xe1, [...ascii('Exif\0\0'), ...tiff([{ orientation }])]];

/** Every page shows `picture`. */
function tiff(pages: { resolution?: number; orientation?: number }[]): Uint8Array {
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

/** The size of each page, and which of its corners is black. */
async function describePages(bytes: Uint8Array): Promise<string[]> {
  const { docId, pages } = await engine.open(bytes);
  const described = [];
  for (const page of pages) {
    const { pixels, width, height } = await engine.call('core.render', { docId, pageId: page.id, scale: 2 });
    const corners = {
      'top left': [1, 1],
      'top right': [width - 3, 1],
      'bottom left': [1, height - 3],
      'bottom right': [width - 3, height - 3],
    };
    const black = Object.entries(corners).filter(([, [x, y]]) => pixels![4 * (y! * width + x!)]! < 100);
    described.push(`${Number(page.width.toFixed(3))} x ${Number(page.height.toFixed(3))}, ${black.map(([name]) => name).join()}`);
  }
  return described;
}

test.each([
  { why: 'PNG without a resolution', bytes: () => png(), page: '48 x 24, top left' },
  { why: 'PNG at 300 an inch', bytes: () => png(11811), page: '11.52 x 5.76, top left' },
  { why: 'PNG at 96 an inch', bytes: () => png(3780), page: '36 x 18, top left' },
  { why: 'JPEG with only an aspect ratio', bytes: () => jpeg(jfif(0, 1, 1)), page: '48 x 24, top left' },
  { why: 'JPEG by the centimetre', bytes: () => jpeg(jfif(2, 100, 100)), page: '13.606 x 6.803, top left' },
  { why: 'JPEG on its side, with two resolutions', bytes: () => jpeg(jfif(1, 144, 72), exif(6)), page: '24 x 24, top right' },
  { why: 'orientation 2', bytes: () => jpeg(exif(2)), page: '48 x 24, top right' },
  { why: 'orientation 3', bytes: () => jpeg(exif(3)), page: '48 x 24, bottom right' },
  { why: 'orientation 4', bytes: () => jpeg(exif(4)), page: '48 x 24, bottom left' },
  { why: 'orientation 5', bytes: () => jpeg(exif(5)), page: '24 x 48, top left' },
  { why: 'orientation 6', bytes: () => jpeg(exif(6)), page: '24 x 48, top right' },
  { why: 'orientation 7', bytes: () => jpeg(exif(7)), page: '24 x 48, bottom right' },
  { why: 'orientation 8', bytes: () => jpeg(exif(8)), page: '24 x 48, bottom left' },
  { why: 'EXIF data cut short', bytes: () => jpeg([0xe1, ascii('Exif\0\0MM\0*\xff\xff\xff\xff')]), page: '48 x 24, top left' },
])('$why', async ({ bytes, page }) => {
  expect(await describePages(bytes())).toEqual([page]);
});

test('a TIFF opens with all its pages, each by its own header', async () => {
  const bytes = tiff([{}, { resolution: 144 }, { orientation: 8 }]);
  expect(await describePages(bytes)).toEqual(['48 x 24, top left', '24 x 12, top left', '24 x 48, bottom left']);
});

test('an image is unsaved from the start, and a photo is saved without being packed anew', async () => {
  const photo = jpeg();
  const { docId, dirty, revision } = await engine.open(photo);
  expect([dirty, revision]).toEqual([true, 0]);
  expect(Buffer.from((await engine.call('core.save', { docId })).bytes).includes(Buffer.from(photo))).toBe(true);
});

test('other kinds of image open when the caller names them', async () => {
  expect((await engine.open(picture().asPAM(), { mime: 'image/x-portable-arbitrarymap' })).pages).toMatchObject([{ width: 48 }]);
});
