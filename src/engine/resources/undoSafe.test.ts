import type { PDFDocument, PDFObject } from 'mupdf';
import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { addFontSafe, addImageSafe, addSimpleFontSafe, RESOURCE_KEY, resourceFingerprint } from './undoSafe';

const engine = await startTestEngine();
const { context } = engine;
const image = new mupdf.Image(new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, 2, 2], false));
const font = new mupdf.Font('Times-Roman');

test.each<[string, string, (pdf: PDFDocument) => PDFObject]>([
  ['image:k', 'XObject', pdf => addImageSafe(pdf, image, 'k')],
  ['font:k', 'Font', pdf => addFontSafe(pdf, font, 'k')],
  ['simple:Greek:k', 'Font', pdf => addSimpleFontSafe(pdf, font, 'Greek', 'k')],
])('%s is shared while it exists, made anew after an undo, and saved with its key unless it is cut', async (key, kind, add) => {
  const { docId } = await engine.open(numberedPages(2));
  const placed = (pdf: PDFDocument, index: number) => pdf.findPage(index).get('Resources', kind, 'New');
  const place = (index: number) => {
    context.mutate(docId, 'Place', 'all', pdf => pdf.findPage(index).put('Resources', { [kind]: { New: add(pdf) } }));
    return placed(context.get(docId).pdf, index).asIndirect();
  };
  const first = place(0);
  expect(place(1)).toBe(first);
  await engine.call('core.gotoHistory', { docId, position: 0 });
  await engine.call('core.redo', { docId });
  expect(place(1)).toBe(first);
  await engine.call('core.gotoHistory', { docId, position: 0 });
  expect(place(0)).not.toBe(first);

  const saved = new mupdf.PDFDocument((await engine.call('core.save', { docId })).bytes);
  // A font that lacks letters is not to be written with again.
  expect(placed(saved, 0).get(RESOURCE_KEY).asString()).toBe(key === 'font:k' ? '' : key);
});

test('an object that has got another key is not reused', () => {
  const pdf = new mupdf.PDFDocument();
  const first = addImageSafe(pdf, image, 'k');
  first.put(RESOURCE_KEY, pdf.newString('image:other'));
  expect(addImageSafe(pdf, image, 'k').asIndirect()).not.toBe(first.asIndirect());
});

test('fingerprints stay as saved files hold them', () => {
  expect(resourceFingerprint(Buffer.from('abc'))).toBe('3-7aigaz-1dpl4h7');
});
