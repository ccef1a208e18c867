import { expect, test } from 'vitest';
import { ascii, exif, jfif, jpeg, picture, png, tiff } from '../../../test/support/fixtures/imageFiles';
import { startTestEngine } from '../../../test/support/testEngine';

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
