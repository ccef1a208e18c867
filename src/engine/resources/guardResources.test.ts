import type { PDFDocument, PDFObject, PDFPage } from 'mupdf';
import { beforeEach, describe, expect, test } from 'vitest';
import { pageObject, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { ResourceGuardError } from './guardResources';

const engine = await startTestEngine();
const { context } = engine;
const [FIELD, WIDGET, CHOICE] = [0, 1, 2].map(index => `${pageObject(2) + index} 0 R`);

let docId: string;
beforeEach(async () => {
  const objects = [
    `<</FT/Tx/T(name)/Kids[${WIDGET}]>>`,
    `<</Subtype/Widget/Parent ${FIELD}/Rect[10 10 190 40]/F 4>>`,
    '<</Subtype/Widget/FT/Ch/Ff 131072/T(city)/Opt[[(PL1)<FEFF014100F30064017A>]]/Rect[10 50 190 80]/F 4>>',
  ];
  const catalog = `/AcroForm<</Fields[${FIELD} ${CHOICE}]/DA(/Helv 12 Tf 0 g)/DR<</Font<<>>>>>>`;
  ({ docId } = await engine.open(pdfOfPages([{ size: [200, 200], entries: `/Annots[${WIDGET} ${CHOICE}]` }, {}], { objects, catalog })));
});

const change = (work: (pdf: PDFDocument) => void) => context.mutate(docId, 'Edit', [1], work);
const onPage = (work: (page: PDFPage, pdf: PDFDocument) => void) => change(pdf => destroyAfter(pdf.loadPage(0), page => work(page, pdf)));
const live = () => context.get(docId).pdf;

/** A reference as an undo leaves it: to a new object that is no longer there. */
const missing = (pdf: PDFDocument) => pdf.createObject();
const form = (pdf: PDFDocument, Resources: object) => pdf.addStream('', { Subtype: 'Form', BBox: [0, 0, 9, 9], Resources });
const nested = (pdf: PDFDocument, depth: number): PDFObject =>
  form(pdf, depth === 1 ? { Font: { F: missing(pdf) } } : { XObject: { X: nested(pdf, depth - 1) } });
const formFonts = (pdf: PDFDocument) => pdf.getTrailer().get('Root', 'AcroForm', 'DR', 'Font');
const annotate = (pdf: PDFDocument, Subtype: string, AP: object) =>
  pdf.findPage(0).put('Annots', [pdf.addObject({ Subtype, Rect: [0, 0, 50, 50], C: [1, 0, 0], AP })]);

describe.each(['Latin', 'Ωμέγα', 'Жук', 'Łódź', '日本語'])('"%s" looks the same after it was undone and written again', text => {
  const writers: Record<string, (page: PDFPage) => void> = {
    'in a text box'(page) {
      const box = page.createAnnotation('FreeText');
      box.setRect([10, 10, 190, 60]);
      box.setContents(text);
      box.update();
    },
    'in a field'(page) {
      const widget = page.getWidgets()[0]!;
      widget.setTextValue(text);
      widget.update();
    },
  };
  test.each(Object.keys(writers))('%s', where => expectSameAfterUndo(writers[where]!));
});

test('a choice field that is drawn anew still shows the label of its value', () =>
  expectSameAfterUndo(page => {
    const widget = page.getWidgets()[1]!;
    widget.setChoiceValue('Łódź');
    widget.update();
    widget.getObject().put('V', '(PL1)');
  }));

async function expectSameAfterUndo(write: (page: PDFPage) => void): Promise<void> {
  const savedLook = async () => {
    const saved = await engine.open((await engine.call('core.save', { docId })).bytes);
    return Buffer.from((await engine.call('core.render', { docId: saved.docId, pageId: 1, scale: 1 })).pixels!);
  };
  const blank = await savedLook();
  onPage(write);
  const first = await savedLook();
  await engine.call('core.undo', { docId });
  expect(onPage(write).journal.steps).toEqual(['Edit']);
  expect([first.equals(blank), first.equals(await savedLook())]).toEqual([false, true]);
}

test.each<[string, (pdf: PDFDocument) => void]>([
  ["a page's font, even a standard one", pdf => pdf.findPage(0).put('Resources', { Font: { Helv: missing(pdf) } })],
  ["a page's picture", pdf => pdf.findPage(0).put('Resources', { XObject: { X: missing(pdf) } })],
  ['a font eight forms deep', pdf => pdf.findPage(0).put('Resources', { XObject: { X: nested(pdf, 8) } })],
  ["a font of the form's that is no standard one", pdf => formFonts(pdf).put('F1', missing(pdf))],
  ['a picture that MuPDF cannot draw anew', pdf => annotate(pdf, 'Link', { N: form(pdf, { XObject: { X: missing(pdf) } }) })],
])('the loss of %s refuses the change, and a whole transaction', async (_what, work) => {
  const before = [live().findPage(0).resolve().toString(), live().getTrailer().get('Root').resolve().toString()];
  expect(() => change(work)).toThrow(new ResourceGuardError());
  context.beginTransaction(docId, 'Together');
  change(work);
  expect(() => context.endTransaction(docId)).toThrow('a font or picture would have gone missing after undo');
  expect(await engine.call('core.undo', { docId })).toMatchObject({ dirty: false, journal: { steps: [] } });
  expect([live().findPage(0).resolve().toString(), live().getTrailer().get('Root').resolve().toString()]).toEqual(before);
});

test.each<[string, (pdf: PDFDocument) => void]>([
  ['a form that is too deep', pdf => pdf.findPage(0).put('Resources', { XObject: { X: nested(pdf, 9) } })],
  ['a page that was not changed', pdf => pdf.findPage(1).put('Resources', { Font: { F2: missing(pdf) } })],
  ['an object of the opened file', pdf => pdf.findPage(0).put('Resources', { Font: { F2: pdf.newIndirect(1) } })],
  ['a page that the change has deleted', pdf => pdf.deletePage(0)],
  [
    'a form that draws itself, again and again',
    pdf => {
      const itself = form(pdf, {});
      for (const holder of [itself, pdf.findPage(0)]) holder.put('Resources', { XObject: { X: itself } });
    },
  ],
])('the guard does not look into %s', (_what, work) => {
  change(missing); // without new objects the guard looks at nothing
  expect(change(work).journal.position).toBe(2);
});

test('standard fonts are put back by their names', () => {
  const fonts = (pdf: PDFDocument) => ({ Helv: missing(pdf), HeBoGRK: missing(pdf), CoBO: missing(pdf) });
  change(pdf => {
    annotate(pdf, 'Widget', { D: { On: form(pdf, { Font: fonts(pdf) }) } });
    formFonts(pdf).put('Cour', missing(pdf));
  });
  const keys: string[] = [];
  for (const holder of [live().findPage(0).get('Annots', 0, 'AP', 'D', 'On', 'Resources', 'Font'), formFonts(live())]) {
    holder.forEach(font => keys.push(font.get('PellixKey').asString()));
  }
  expect(keys).toEqual([
    'simple:Latin:name:Helvetica',
    'simple:Greek:name:Helvetica-Bold',
    'simple:Latin:name:Courier-BoldOblique',
    'simple:Latin:name:Courier',
  ]);
});

test('an annotation whose picture is gone is drawn anew, with only a normal appearance', () => {
  change(pdf => annotate(pdf, 'Square', { N: form(pdf, {}), D: form(pdf, { XObject: { X: missing(pdf) } }) }));
  const appearances = live().findPage(0).get('Annots', 0, 'AP');
  expect(appearances.get('N').readStream().asString()).toContain('1 0 0 RG');
  expect(appearances.get('D').isNull()).toBe(true);
});

test('the 38 standard fonts come with the first change, lie outside its step, and reach no file', async () => {
  const countFonts = (pdf: PDFDocument) =>
    Array.from({ length: pdf.countObjects() }, (_, number) => pdf.newIndirect(number || 1)).filter(
      object => object.get('Type').asName() === 'Font',
    ).length;
  expect(countFonts(live())).toBe(1);
  await engine.call('example.rotate', { docId, pageId: 1 });
  await engine.call('core.undo', { docId });
  expect(countFonts(live())).toBe(39);
  await engine.call('core.clearHistory', { docId });
  expect(countFonts(live())).toBe(1);
});
