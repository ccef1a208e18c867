import { randomBytes } from 'node:crypto';
import { crc32, deflateSync, inflateSync } from 'node:zlib';
import { beforeAll, describe, expect, test } from 'vitest';
import { FakeDesktop } from '../../desktop/fake/FakeDesktop';
import { mupdf } from '../../mupdf/library';
import { startMuPDFInNode } from '../../mupdf/node';
import { PrintJobs } from './PrintJobs';
import { readPng } from './readPng';

beforeAll(() => startMuPDFInNode());

const [GRAY, COLOR, WITH_ALPHA] = [0, 2, 6];

/** Each row begins with the number of its filter. */
function pngOf(width: number, colorType: number, rows: ArrayLike<number>[], height = rows.length): Uint8Array<ArrayBuffer> {
  const word = (value: number) => Buffer.from(Uint32Array.of(value).buffer).reverse();
  const chunk = (type: string, ...data: Uint8Array[]) => {
    const body = Buffer.concat([Buffer.from(type), ...data]);
    return [word(body.length - 4), body, word(crc32(body))];
  };
  const pixels = deflateSync(Buffer.concat(rows.map(row => Uint8Array.from(row))));
  return new Uint8Array(
    Buffer.concat([
      Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
      ...chunk('IHDR', word(width), word(height), Uint8Array.of(8, colorType, 0, 0, 0)),
      ...chunk('IDAT', pixels.subarray(0, 5)),
      ...chunk('IDAT', pixels.subarray(5)),
      ...chunk('IEND'),
    ]),
  );
}

const redPage = (width = 200, height = 400) => ({ png: pngOf(1, COLOR, [[0, 255, 0, 0]]).buffer, width, height });

function setUp() {
  const desktop = new FakeDesktop('/unused');
  return { desktop, jobs: new PrintJobs(desktop.printer) };
}

const asChosen = { scale: 1, landscape: false };

/** The size of each sheet, and its colour near the left edge and in the middle. */
function sheetsOf(pdf: Uint8Array[]) {
  const document = new mupdf.PDFDocument(Buffer.concat(pdf));
  expect(document.wasRepaired()).toBe(false);
  return Array.from({ length: document.countPages() }, (_, index) => {
    const pixmap = document.loadPage(index).toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceRGB);
    const [width, height] = [pixmap.getWidth(), pixmap.getHeight()];
    const colorAt = (x: number) =>
      Buffer.from(pixmap.getPixels())
        .toString('hex')
        .substr(6 * ((height / 2) * width + x), 6);
    return `${width}x${height} ${colorAt(2)} ${colorAt(width / 2)}`;
  });
}

describe('a picture', () => {
  test.each([
    { colorType: GRAY, channels: 1 },
    { colorType: COLOR, channels: 3 },
  ])('of $channels channels is read as the PDF library reads it, whatever its filters', async ({ colorType, channels }) => {
    // Over a megabyte, so that rows are cut in two as they are unpacked.
    const rows = Array.from({ length: 1100 }, (_, index) => randomBytes(1 + 1001 * channels).fill(index % 5, 0, 1));
    const png = pngOf(1001, colorType, rows);
    const { samples } = await readPng(png, false);
    expect(inflateSync(samples).equals(Buffer.from(new mupdf.Image(png).toPixmap().getPixels()))).toBe(true);
  });

  test('that is transparent lies on white', async () => {
    const { samples } = await readPng(pngOf(3, WITH_ALPHA, [[0, 9, 9, 9, 0, 0, 0, 255, 51, 1, 2, 3, 255]]), false);
    expect([...inflateSync(samples)]).toEqual([255, 255, 255, 204, 204, 255, 1, 2, 3]);
  });
});

test.each([
  { options: {}, fitToPaper: false, sheets: ['200x400 ff0000 ff0000', '300x100 ff0000 ff0000'] },
  { options: { grayscale: true, copies: 999 }, fitToPaper: false, sheets: ['200x400 363636 363636', '300x100 363636 363636'] },
  { options: { sizing: 'fit' }, fitToPaper: true, sheets: ['200x400 ff0000 ff0000', '300x100 ff0000 ff0000'] },
  { options: { sizing: 'fit', landscape: true }, fitToPaper: true, sheets: ['400x200 ffffff ff0000', '300x100 ff0000 ff0000'] },
] as const)('the sheets of a job with $options', async ({ options, fitToPaper, sheets }) => {
  const { desktop, jobs } = setUp();
  await jobs.printPages({ ...options, pages: [redPage(), redPage(300, 100)] });
  const [order] = desktop.seen.printOrders;
  expect(order).toMatchObject({ fitToPaper, copies: 'copies' in options ? options.copies : 1 });
  expect(sheetsOf(order!.write([0, 1], asChosen))).toEqual(sheets);
});

test('pages are printed as chosen once the printer is known', async () => {
  const { desktop, jobs } = setUp();
  await jobs.printPages({ name: 'Lease.pdf', sizing: 'fit', pages: [redPage(), redPage(300, 100)] });
  const { write, ...order } = desktop.seen.printOrders[0]!;
  expect(order).toMatchObject({
    title: 'Lease.pdf',
    pages: [
      [200, 400],
      [300, 100],
    ],
  });
  expect(sheetsOf(write([1], { ...asChosen, scale: 0.5 }))).toEqual(['300x100 ffffff ff0000']);
  expect(sheetsOf(write([0], { ...asChosen, landscape: true }))).toEqual(['400x200 ffffff ff0000']);
});

test.each([
  { page: { png: new ArrayBuffer(20) }, message: 'Print page is not a PNG image.' },
  { page: { png: redPage().png.slice(0, 10) }, message: 'Print image failed to load.' },
  { page: { png: redPage().png.slice(0, 45) }, message: 'Print image failed to load.' },
  { page: { png: pngOf(1, GRAY, [[0, 0]], 2).buffer }, message: 'Print image failed to load.' },
  { page: { png: pngOf(1, GRAY, [[9, 0]]).buffer }, message: 'Print image failed to load.' },
  { page: { width: Infinity }, message: 'Invalid PDF page dimensions.' },
])('nothing is printed after "$message"', async ({ page, message }) => {
  const { desktop, jobs } = setUp();
  await expect(jobs.printPages({ pages: [redPage(), { ...redPage(), ...page }] })).rejects.toThrow(message);
  expect(desktop.seen.printOrders).toEqual([]);
});

test('a job takes 1 to 500 pages, is printed once, and is then gone', async () => {
  const { desktop, jobs } = setUp();
  const token = jobs.beginPrint();
  await expect(jobs.finishPrint(token)).rejects.toThrow('Choose at least one page to print.');
  for (let page = 0; page < 500; page++) await jobs.addPrintPage(token, redPage());
  await expect(jobs.addPrintPage(token, redPage())).rejects.toThrow('Print job is limited to 500 pages.');
  await Promise.all([jobs.finishPrint(token), jobs.finishPrint(token)]);
  expect(desktop.seen.printOrders.map(order => order.pages.length)).toEqual([500]);
  await expect(jobs.addPrintPage(token, redPage())).rejects.toThrow('Print job is no longer available.');
  jobs.cancelPrint(token);
});

test('cancelling a job takes back its question for the printer', async () => {
  const { desktop, jobs } = setUp();
  desktop.script.print = async ({ signal }) => {
    jobs.cancelAll();
    return signal.aborted ? null : { text: 'Sent.', isWaiting: false };
  };
  await expect(jobs.printPages({ pages: [redPage()] })).rejects.toThrow('Print was cancelled.');
});
