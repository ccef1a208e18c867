import { expect, test } from 'vitest';
import { bufferOf } from '../../../test/support/fileRequests';
import { exif, jpeg, png, tiff } from '../../../test/support/fixtures/imageFiles';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { placeImage } from '../export/placeImage';
import { imageHeaders } from '../images/imageHeader';

const engine = await startTestEngine();

test.each(['png', 'jpeg'] as const)('a page as %s has the size and the resolution that were asked for', async format => {
  const { docId } = await engine.open(pdfOfPages([{ size: [144, 72], entries: '/Rotate 90' }]));
  const { bytes, ...rest } = await engine.call('export.renderPage', { docId, pageId: 1, dpi: 100, format });
  expect(rest).toEqual({ width: 100, height: 200, mime: `image/${format}` });
  expect(imageHeaders(new Uint8Array(bytes))[0]!.resolution!.map(Math.round)).toEqual([100, 100]);
});

test.each([
  [35, 'Choose a resolution between 36 and 1200 dpi.'],
  [NaN, 'Choose a resolution between 36 and 1200 dpi.'],
  [1200, 'Page 1 is too large at 1200 dpi. Choose a lower resolution.'],
])('A4 at %d dpi is refused', async (dpi, sentence) => {
  const { docId } = await engine.open(numberedPages(1));
  await expect(engine.call('export.renderPage', { docId, pageId: 1, dpi, format: 'png' })).rejects.toThrow(sentence);
});

test('layers are hidden for one drawing only', async () => {
  const page = { size: [9, 9] as [number, number], content: '/OC /L BDC 0 0 9 9 re f EMC', resources: '/Properties<</L 6 0 R>>' };
  const { docId } = await engine.open(
    pdfOfPages([page], { catalog: '/OCProperties<</OCGs[6 0 R]/D<<>>>>', objects: ['<</Type/OCG/Name(L)>>'] }),
  );
  async function shade(hiddenLayers?: number[]) {
    const { bytes } = await engine.call('export.renderPage', { docId, pageId: 1, dpi: 72, format: 'png', hiddenLayers });
    return new mupdf.Image(bytes).toPixmap().getPixels()[0];
  }
  expect([await shade([0]), await shade()]).toEqual([255, 0]);
});

test('extracted pages come in their order, each once', async () => {
  const { docId } = await engine.open(numberedPages(3));
  const { bytes, pageCount } = await engine.call('export.extractPages', { docId, pageIds: [3, 1, 3] });
  expect([pageCount, await textsInSecondReader(bytes)]).toEqual([2, ['Page 1', 'Page 3']]);
  await expect(engine.call('export.extractPages', { docId, pageIds: [] })).rejects.toThrow('Choose at least one page.');
});

test('images become upright pages, and what is no image is named', async () => {
  const { docId } = await engine.open(numberedPages(1));
  const files = {
    'wide.png': png(),
    'notes.txt': 'BM is no picture',
    'sideways.jpg': jpeg(exif(6)),
    'three.tif': tiff([{}, {}, {}]),
  };
  const images = Object.entries(files).map(([name, bytes]) => ({ name, bytes: bufferOf(bytes) }));
  const build = (chosen: typeof images) =>
    engine.call('export.buildFromImages', { docId, images: chosen, pageSize: 'letter', margin: 18 });
  const { bytes, pageCount, failed } = await build(images);
  expect([pageCount, failed]).toEqual([5, ['notes.txt']]);
  const made = await engine.open(bytes);
  expect(made.pages.slice(0, 2).map(page => page.width)).toEqual([792, 612]);
  const { pixels } = await engine.call('core.render', { docId: made.docId, pageId: 2, scale: 1 });
  expect(pixels!.some(sample => sample < 128)).toBe(true);
  await expect(build(images.slice(1, 2))).rejects.toThrow('None of the chosen files could be read as an image.');
});

test.each([
  { why: 'a small image is centred', size: [12, 92], paper: 'letter', margin: 18, placed: [612, 792, 1, 300, 350] },
  {
    why: 'a large one fits the widest margin',
    size: [648, 648],
    paper: 'letter',
    margin: 200,
    placed: [612, 792, 0.5, 144, 234],
  },
  { why: 'a wide one turns the paper', size: [1584, 100], paper: 'letter', margin: -5, placed: [792, 612, 0.5, 0, 281] },
  { why: 'its own size has no margin', size: [30, 20], paper: 'fit', margin: 18, placed: [30, 20, 1, 0, 0] },
] as const)('$why', ({ size, paper, margin, placed }) => {
  expect(Object.values(placeImage([...size], paper, margin)).flat()).toEqual(placed);
});
