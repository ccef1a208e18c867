import type { PDFDocument } from 'mupdf';
import { expect, test } from 'vitest';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

const engine = await startTestEngine();
const { context } = engine;

function moveFirstToEnd(pdf: PDFDocument): void {
  const page = pdf.findPage(0);
  pdf.deletePage(0);
  pdf.insertPage(-1, page);
}

test('ids follow their pages through moves, insertions, deletions and undo', async () => {
  const { docId } = await engine.open(numberedPages(3));
  const idsAfter = (change: (pdf: PDFDocument) => void) =>
    context.mutate(docId, 'Edit', 'all', change).pages.map(page => page.id);
  expect(idsAfter(moveFirstToEnd)).toEqual([2, 3, 1]);
  expect(idsAfter(pdf => pdf.insertPage(0, pdf.addPage([0, 0, 9, 9], 0, {}, '')))).toEqual([4, 2, 3, 1]);
  expect(idsAfter(pdf => pdf.deletePage(2))).toEqual([4, 2, 1]);
  expect(() => context.pageIndex(docId, 3)).toThrow('Page 3 is no longer in this document.');
  await engine.call('core.undo', { docId });
  expect(context.pageIndex(docId, 3)).toBe(2);
});

test('a page is found where it is now: in the middle of a change, and after that has failed', async () => {
  const { docId } = await engine.open(numberedPages(3));
  const change = (pdf: PDFDocument) => {
    moveFirstToEnd(pdf);
    throw new Error(`At ${context.pageIndex(docId, 1)}.`);
  };
  expect(() => context.mutate(docId, 'Move', 'all', change)).toThrow('At 2.');
  expect(context.pageIndex(docId, 1)).toBe(0);
});

test('pages are listed as they are shown, with their stored rotation and their label', async () => {
  const pages = [{ entries: '/CropBox[10 10 110 210]/Rotate 450' }, {}];
  const labelled = await engine.open(pdfOfPages(pages, { catalog: '/PageLabels<</Nums[0<</S/r>>1<<>>]>>' }));
  expect(labelled.pages).toEqual([
    { id: 1, index: 0, width: 200, height: 100, rotation: 450, label: 'i' },
    { id: 2, index: 1, width: 595, height: 842, rotation: 0, label: '2' },
  ]);
  for (const index of [-1, 2, 1.5]) expect(() => context.pageInfo(labelled.docId, index)).toThrow('Page number is out of range.');
});
