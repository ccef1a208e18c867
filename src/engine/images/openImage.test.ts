import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { ascii, exif, jfif, jpeg, picture, png, tiff } from '../../../test/support/fixtures/imageFiles';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { crc32 } from '../../shared/crc32';

const engine = await startTestEngine();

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

/** As `picture`, by PNG's own numbers for the kinds of colour. `pixel` answers one pixel's bytes. */
function pngOf(kind: number, pixel: (isBlack: boolean) => number[], ...more: [type: string, data: number[]][]): Buffer {
  const rows = Array.from({ length: 24 }, (_, y) => [0, ...Array.from({ length: 48 }, (_, x) => pixel(x < 24 && y < 12)).flat()]);
  const chunk = (type: string, data: ArrayLike<number>) => {
    const body = Buffer.from([...ascii(type), ...Array.from(data)]);
    const numbers = Buffer.alloc(8);
    numbers.writeUInt32BE(data.length);
    numbers.writeUInt32BE(crc32(body), 4);
    return [numbers.subarray(0, 4), body, numbers.subarray(4)];
  };
  const chunks: [string, ArrayLike<number>][] = [['IHDR', [0, 0, 0, 48, 0, 0, 0, 24, 8, kind, 0, 0, 0]], ...more];
  chunks.push(['IDAT', deflateSync(Buffer.from(rows.flat()))], ['IEND', []]);
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...chunks.flatMap(([type, data]) => chunk(type, data))]);
}

test.each([
  { why: 'grey', bytes: () => pngOf(0, isBlack => [isBlack ? 0 : 255]), staysPacked: true },
  { why: 'coloured', bytes: () => pngOf(2, isBlack => (isBlack ? [0, 0, 0] : [255, 200, 255])), staysPacked: true },
  {
    why: 'of few colours',
    bytes: () => pngOf(3, isBlack => [isBlack ? 1 : 0], ['PLTE', [255, 255, 200, 0, 0, 0]]),
    staysPacked: true,
  },
  { why: 'with transparency', bytes: () => pngOf(6, isBlack => [0, 0, 0, isBlack ? 255 : 0]), staysPacked: false },
])('a PNG that is $why opens as it looks; its data are kept: $staysPacked', async ({ bytes, staysPacked }) => {
  const file = bytes();
  const at = file.indexOf('IDAT');
  const data = file.subarray(at + 4, at + 4 + file.readUInt32BE(at - 4));
  expect(await describePages(file)).toEqual(['48 x 24, top left']);
  const { docId } = await engine.open(file);
  expect(Buffer.from((await engine.call('core.save', { docId })).bytes).includes(data)).toBe(staysPacked);
});

test('a PNG without pixels is called damaged, and is no blank page', async () => {
  const whole = pngOf(0, () => [0]);
  const start = whole.indexOf('IDAT') - 4;
  const end = whole.indexOf('IEND') - 4;
  await expect(engine.open(Buffer.concat([whole.subarray(0, start), whole.subarray(end)]))).rejects.toThrow('DAMAGED_FILE');
});

test('a TIFF opens with all its pages, each by its own header', async () => {
  const bytes = tiff([{}, { resolution: 144 }, { orientation: 8 }]);
  expect(await describePages(bytes)).toEqual(['48 x 24, top left', '24 x 12, top left', '24 x 48, bottom left']);
});

/** `entries` holds short numbers by tag. The blocks are the whole width's unless the entries tell of tiles. */
function tiffOf(entries: Record<number, number[]>, blocks: Uint8Array[]): Uint8Array {
  const [offsets, lengths] = 322 in entries ? [324, 325] : [273, 279];
  const all: Record<number, number[]> = { 256: [48], 257: [24], ...entries, [lengths]: blocks.map(block => block.length) };
  let end = 8 + 2 + 12 * (Object.keys(all).length + 1) + 4;
  all[offsets] = blocks.map(({ length }) => (end += length) - length);
  const behind: Uint8Array[] = [];
  const directory = Object.entries(all).map(([tag, values]) => {
    const entry = new Uint16Array(6);
    entry.set([Number(tag), 3, values.length]);
    if (values.length <= 2) entry.set(values, 4);
    else {
      entry[4] = end;
      behind.push(new Uint8Array(Uint16Array.from(values).buffer));
      end += 2 * values.length;
    }
    return new Uint8Array(entry.buffer);
  });
  const head = Buffer.from('II*\0\x08\0\0\0', 'latin1');
  return Buffer.concat([head, Uint8Array.of(directory.length, 0), ...directory, new Uint8Array(4), ...blocks, ...behind]);
}

/** As `picture`. Stores the differences between neighbours; two tiles stand side by side. */
function tiffOfDifferences(bits: 8 | 16, inTiles: boolean): Uint8Array {
  const columns = inTiles ? 32 : 48;
  const rows = inTiles ? 32 : 24;
  // Greys at which a sum that runs over, or loses what it carries, is black at a corner.
  const grey = (x: number, y: number) => (y >= 12 ? 0x9600 : x < 24 ? 0 : 0x5400 + (x - 23) * 0xff);
  const value = (x: number, y: number) => grey(x, y) >> (16 - bits);
  const blocks = (inTiles ? [0, 32] : [0]).map(left => {
    const block = Buffer.alloc((columns * rows * bits) / 8);
    for (let at = 0; at < columns * rows; at++) {
      const [x, y] = [left + (at % columns), Math.floor(at / columns)];
      const difference = (value(x, y) - (x > left ? value(x - 1, y) : 0) + 2 ** bits) % 2 ** bits;
      block.writeUIntLE(difference, (at * bits) / 8, bits / 8);
    }
    return deflateSync(block);
  });
  const layout: Record<number, number[]> = inTiles ? { 322: [columns], 323: [rows] } : { 278: [rows] };
  return tiffOf({ 258: [bits], 259: [8], 262: [1], 277: [1], 317: [2], ...layout }, blocks);
}

test.each([
  { bits: 8, inTiles: false },
  { bits: 8, inTiles: true },
  { bits: 16, inTiles: false },
  { bits: 16, inTiles: true },
] as const)('a TIFF of differences of $bits bits opens as it looks, in tiles: $inTiles', async ({ bits, inTiles }) => {
  expect(await describePages(tiffOfDifferences(bits, inTiles))).toEqual(['48 x 24, top left']);
});

test('a TIFF that stores one colour after the other, or a photo for the press, opens as it looks', async () => {
  const isBlack = (at: number) => at % 48 < 24 && at < 12 * 48;
  const plane = Uint8Array.from({ length: 48 * 24 }, (_, at) => (isBlack(at) ? 0 : 255));
  const planes = tiffOf({ 258: [8, 8, 8], 259: [1], 262: [2], 277: [3], 278: [24], 284: [2] }, [plane, plane, plane]);

  const inks = new mupdf.Pixmap(mupdf.ColorSpace.DeviceCMYK, [0, 0, 48, 24], false);
  inks.getPixels().set(Array.from(plane, value => [0, 0, 0, 255 - value]).flat());
  const photo = tiffOf({ 258: [8, 8, 8, 8], 259: [7], 262: [5], 277: [4], 278: [24] }, [inks.asJPEG(90, false)]);
  for (const bytes of [planes, photo]) expect(await describePages(bytes)).toEqual(['48 x 24, top left']);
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
