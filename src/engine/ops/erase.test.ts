import { beforeAll, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { PAPER, scannedPages } from '../../../test/support/fixtures/scannedPages';
import { unpackedText } from '../../../test/support/holdsText';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import type { EraseRequest } from '../../shared/operations/erase';
import { PAGE_MODEL } from '../document/pageModel';

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

const erase = (docId: string, more: Partial<EraseRequest> = {}) =>
  engine.call('erase.area', { docId, pageId: 1, rect: [200, 90, 30, 30], scope: 'page', ...more });

async function colourAt(docId: string, x: number, y: number): Promise<number[]> {
  const { pixels, width } = await engine.call('core.render', { docId, pageId: 1, scale: 1 });
  return [...pixels!.subarray(4 * (y * width + x)).subarray(0, 3)];
}

test('a letterhead goes from every page of the same size, with the comments inside the box', async () => {
  const entries = '/Annots[<</Subtype/Link/Rect[190 760 210 770]>><</Subtype/Link/Rect[191 760 211 770]>>]';
  const pages: PageSketch[] = [
    { text: 'Logo', entries },
    { text: 'Logo', size: [595.3, 842] },
    {},
    { text: 'Logo', size: [842, 595] },
  ];
  const { docId } = await engine.open(pdfOfPages(pages));
  const report = await erase(docId, { scope: 'all' });
  expect(report).toMatchObject({ erasedPages: 2, skippedPages: 1, otherPages: [2], removedAnnotations: 1 });
  expect(report.journal.steps).toEqual(['Remove logo or stamp from 2 pages']);
  expect(await engine.pageTexts(docId)).toEqual(['', '', '', 'Logo']);
});

// prettier-ignore
test.each([
  { why: 'the same with another number',        content: 'BT /F1 12 Tf 100 30 Td (Page 12 of 20) Tj ET',                   goes: true },
  { why: 'the same below another chapter',      content: 'BT /F1 12 Tf 100 30 Td (Page 3 of 20: Roots) Tj ET',             goes: true },
  { why: 'the footer a line higher',            content: 'BT /F1 12 Tf 100 44 Td (Page 3 of 20) Tj 0 -14 Td (at home) Tj ET', goes: false },
  { why: 'other words in its place',            content: 'BT /F1 12 Tf 100 30 Td (and they went) Tj ET',                   goes: false },
  { why: 'a drawing',                           content: '100 28 40 10 re f',                                              goes: false },
  { why: 'nothing',                             content: '',                                                               goes: false },
])('of a footer, another page loses what is alike: $why', async ({ content, goes }) => {
  const footer = 'BT /F1 12 Tf 100 30 Td (Page 2 of 20) Tj ET';
  const { docId } = await engine.open(pdfOfPages([{ content: footer }, { content }]));
  const { pixels: before } = await engine.call('core.render', { docId, pageId: 2, scale: 1 });
  const report = await erase(docId, { rect: [90, 800, 300, 817], scope: 'all' });
  expect(report).toMatchObject({ erasedPages: goes ? 2 : 1, otherPages: goes ? [] : [1] });
  const { pixels: after } = await engine.call('core.render', { docId, pageId: 2, scale: 1 });
  expect(Buffer.from(after!).equals(Buffer.from(before!))).toBe(!goes);
});

test('a page that is too complex to show is told, and not taken for one of another size', async () => {
  const { docId } = await engine.open(pdfOfPages([{ text: 'Logo' }, { text: 'Logo' }, { text: 'Logo', size: [842, 595] }]));
  await engine.call('core.setBlockedPages', { docId, pageIds: [2] });
  expect(await erase(docId, { scope: 'all' })).toMatchObject({
    erasedPages: 1,
    skippedPages: 2,
    blockedPages: [1],
    otherPages: [],
  });
});

test('what hidden layers hold under the box stays', async () => {
  const first = pageObject(1);
  const marked = (name: string, word: string) =>
    `/OC /${name} BDC BT /F1 20 Tf 105 772 Td (${word}) Tj ET 103 770 20 20 re f q 9 0 0 9 105 772 cm /Im Do Q EMC\n`;
  const image = '/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray';
  const resources = `/Properties<</En ${first} 0 R/De ${first + 1} 0 R>>/XObject<</Im ${first + 2} 0 R>>`;
  const objects = ['<</Type/OCG/Name(En)>>', '<</Type/OCG/Name(De)>>', stream('@', image)];
  const catalog = `/OCProperties<</OCGs[${first} 0 R ${first + 1} 0 R]/D<</OFF[${first + 1} 0 R]>>>>`;
  const page = { content: marked('En', 'I') + marked('De', 'i'), resources };
  const { docId } = await engine.open(pdfOfPages([page], { objects, catalog }));
  const drawn = () => engine.context.reading(docId, 0, PAGE_MODEL).objects.map(({ kind }) => kind);
  expect(drawn()).toEqual(['text', 'path', 'image', 'text', 'path', 'image']);
  await erase(docId);
  expect(drawn()).toEqual(['text', 'path', 'image']);
});

test('a scan takes the colour of its paper, and stays a JPEG', async () => {
  const { docId } = await engine.open(await scannedPages(1));
  await erase(docId);
  for (const x of [50, 52, 54, 56])
    (await colourAt(docId, x, 62)).forEach((part, at) => expect(part).toBeCloseTo(PAPER[at]!, -1));
  const page = engine.context.get(docId).pdf.findPage(0);
  expect(page.get('Resources', 'XObject', 'PellixRedacted0', 'Filter').asName()).toBe('DCTDecode');
  expect(page.get('Contents').isStream()).toBe(true);
});

test('a picture with a mask is painted over, also on a page with unbalanced content', async () => {
  const grey = '/Subtype/Image/Width 300/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray';
  const objects = [stream('\x80'.repeat(300), `${grey}/SMask 7 0 R`), stream('\xff'.repeat(300), grey)];
  const content = 'q 300 0 0 1 0 780 cm /X Do Q Q 2 0 0 2 0 0 cm q';
  const { docId } = await engine.open(pdfOfPages([{ text: 'Logo', content, resources: '/XObject<</X 6 0 R>>' }], { objects }));
  await erase(docId);
  expect(await colourAt(docId, 150, 61)).toEqual([128, 128, 128]);
});

test('refusals leave no step', async () => {
  const { docId } = await engine.open(pdfOfPages([{}, {}]));
  await expect(erase(docId, { rect: [0, 0, 50, 0.5] })).rejects.toThrow('Drag a box around the logo or stamp.');
  await expect(erase(docId, { rect: [-50, 0, 0, 50] })).rejects.toThrow('The box is outside the page.');
  await expect(erase(docId)).rejects.toThrow('Nothing to remove inside the box.');
  await engine.call('redact.markAreas', { docId, pageId: 2, rects: [[0, 0, 9, 9]] });
  await expect(erase(docId, { scope: 'all' })).rejects.toThrow('Black-out marks are waiting on page 2.');
  await expect(erase(docId, { pageId: 2 })).rejects.toThrow('Black-out marks are waiting on this page.');
  expect((await engine.call('core.history', { docId })).journal.steps).toEqual(['Mark area for redaction']);
});

test('pages that share a letterhead share what is left of it', async () => {
  const picture = stream(
    '\x80'.repeat(300 * 300),
    '/Subtype/Image/Width 300/Height 300/BitsPerComponent 8/ColorSpace/DeviceGray',
  );
  const content = 'q 300 0 0 300 0 542 cm /X Do Q 50 780 9 9 re f';
  const letterhead = stream(content, '/Subtype/Form/BBox[0 0 595 842]/Resources<</XObject<</X 8 0 R>>>>');
  const page = { content: '/L Do', resources: '/XObject<</L 9 0 R>>' };
  const { docId } = await engine.open(pdfOfPages([page, page], { objects: [picture, letterhead] }));
  expect(await erase(docId, { scope: 'all' })).toMatchObject({ erasedPages: 2 });
  const saved = unpackedText((await engine.call('core.save', { docId })).bytes);
  expect(saved.match(/\/Subtype ?\/(Image|Form)/g)).toHaveLength(2);
  expect(await colourAt(docId, 54, 58)).toEqual([128, 128, 128]);
});

test.each([
  { why: 'goes with its faint edges', below: '1 g 0 0 595 842 re f', edge: 230, left: 255 },
  { why: 'loses only what the box holds where it covers something', below: '0 g 110 710 9 9 re f', edge: 230, left: 230 },
  { why: 'loses only that where it has more to show', below: '', edge: 150, left: 150 },
])('a logo $why', async ({ below, edge, left }) => {
  const isInside = (at: number) => Math.abs((at % 40) - 20) < 10 && Math.abs(Math.floor(at / 40) - 20) < 10;
  const pixels = Array.from({ length: 1600 }, (_, at) => String.fromCharCode(isInside(at) ? 0 : edge)).join('');
  const logo = stream(pixels, '/Subtype/Image/Width 40/Height 40/BitsPerComponent 8/ColorSpace/DeviceGray');
  const page = { content: `${below} q 40 0 0 40 100 700 cm /Im Do Q`, resources: `/XObject<</Im ${pageObject(1)} 0 R>>` };
  const { docId } = await engine.open(pdfOfPages([page], { objects: [logo] }));
  await erase(docId, { rect: [108, 110, 132, 134] });
  const grey = [left, left, left];
  expect([await colourAt(docId, 120, 122), await colourAt(docId, 103, 105)]).toEqual([grey, grey]);
});
