// MuPDF makes up the appearances that annotations lack whenever a page is loaded. None of that may reach a saved file.
import type { PDFDocument } from 'mupdf';
import { expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { bundledProgram } from '../text/fonts/catalogue';
import { withCharacterMap } from '../text/shaping/writeFont';
import { recordPage } from '../../mupdf/drawing/draw';
import { mupdf } from '../../mupdf/library';

const engine = await startTestEngine();
const NOTE = '<</Subtype/Text/Rect[20 20 40 40]/Contents(Note)>>';
const BOX = '<</Subtype/FreeText/Rect[50 20 150 60]/DA(/Helv 12 Tf)/Contents(Box)>>';
const FIELD = '<</Subtype/Widget/FT/Tx/T(name)/V(Ada)/DA(/Helv 12 Tf)/Rect[20 80 150 100]>>';
const ALL = [NOTE, BOX, FIELD];
const first = pageObject(1);

const fileWith = (list: string, objects: string[] = []) =>
  pdfOfPages([{ size: [200, 200], entries: `/Annots ${list}` }], { objects });
const snapshot = async (docId: string) => (await engine.call('core.snapshot', { docId })).bytes;
const draw = async (docId: string) => (await engine.call('core.render', { docId, pageId: 1, scale: 1, cache: false })).pixels!;

function haveAppearance(bytes: ArrayBuffer, pageIndex = 0): boolean[] {
  const found: boolean[] = [];
  const page = new mupdf.PDFDocument(bytes).findPage(pageIndex);
  page.get('Annots').forEach(annotation => found.push(!annotation.get('AP').isNull()));
  return found;
}

test.each([
  ['written in the page', fileWith(`[${ALL.join('')}]`)],
  ['written in a list of their own', fileWith(`${first} 0 R`, [`[${ALL.join('')}]`])],
  ['that are objects', fileWith(`[${ALL.map((_, index) => `${first + index} 0 R`).join(' ')}]`, ALL)],
])('annotations %s are saved and shown alike, however often they are drawn', async (_how, file) => {
  const drawn = (await engine.open(file)).docId;
  const unseen = (await engine.open(file)).docId;
  const picture = await draw(drawn);
  const steps: ((docId: string) => unknown)[] = [
    () => {},
    docId => engine.call('example.rotate', { docId, pageId: 1 }),
    docId => engine.call('core.undo', { docId }),
    docId => engine.call('core.redo', { docId }),
    docId => engine.call('core.clearHistory', { docId }),
    docId => engine.call('example.rotate', { docId, pageId: 1, degrees: 270 }),
  ];
  for (const step of steps) {
    await step(unseen);
    await step(drawn);
    await draw(drawn);
    const bytes = await snapshot(drawn);
    expect(haveAppearance(bytes)).toEqual([false, false, false]);
    expect(Buffer.from(bytes).equals(Buffer.from(await snapshot(unseen)))).toBe(true);
  }
  expect(picture.includes(0)).toBe(true);
  expect(Buffer.compare(Buffer.from(await draw(drawn)), Buffer.from(picture))).toBe(0);
});

test.each([
  { entries: '/FT/Ch/Ff 131072/Opt[[(fr)(France)]]/V(fr)', shown: 'France' },
  { entries: '/FT/Tx/Ff 8192/V(key)', shown: '***' },
  { entries: '/FT/Tx/V<FEFF014100F30064017A>', shown: 'Łódź' },
])('a field that is left to readers shows $shown, and the file stays as it is', async ({ entries, shown }) => {
  const stored = '<</Type/XObject/Subtype/Form/BBox[0 0 70 20]/Length 0>>stream\n\nendstream';
  const cases = [
    { need: '/NeedAppearances true', appearance: '' },
    { need: '/NeedAppearances true', appearance: `/AP<</N ${first + 1} 0 R>>` },
    { need: '', appearance: '' },
  ];
  for (const { need, appearance } of cases) {
    const file = pdfOfPages([{ size: [200, 200], entries: `/Annots[${first} 0 R]` }], {
      catalog: `/AcroForm<<${need}/Fields[${first} 0 R]>>`,
      objects: [`<</Subtype/Widget/T(one)/Rect[20 20 90 40]/DA(/Helv 12 Tf)${appearance}${entries}>>`, stored],
    });
    const seen = (await engine.open(file)).docId;
    const unseen = (await engine.open(file)).docId;
    const steps: ((docId: string) => unknown)[] = [
      () => {},
      docId => engine.call('example.rotate', { docId, pageId: 1 }),
      docId => engine.call('core.undo', { docId }),
      docId => engine.call('core.redo', { docId }),
      docId => engine.call('core.clearHistory', { docId }),
    ];
    for (const step of steps) {
      await step(unseen);
      await step(seen);
      const texts = [shownTexts(seen), shownTexts(seen)];
      expect(texts).toEqual([shown, shown]);
      expect(Buffer.from(await snapshot(seen)).equals(Buffer.from(await snapshot(unseen)))).toBe(true);
    }
  }
});

test.each([
  { what: 'row of a list', entries: '/FT/Ch/Opt[(red)(green)]/V(green)', colour: [153, 193, 219] },
  {
    what: 'radio button that names no state',
    entries: `/FT/Btn/Ff 32768/V/a/AP<</N<</a ${first + 1} 0 R>>>>`,
    colour: [0, 0, 0],
  },
])('the chosen $what is seen when the form is left to readers', async ({ entries, colour }) => {
  const file = pdfOfPages([{ size: [200, 200], entries: `/Annots[${first} 0 R]` }], {
    catalog: `/AcroForm<</NeedAppearances true/Fields[${first} 0 R]>>`,
    objects: [
      `<</Subtype/Widget/T(one)/Rect[20 20 90 60]/DA(/Helv 12 Tf)${entries}>>`,
      stream('', '/Subtype/Form/BBox[0 0 9 9]'),
    ],
  });
  const pixels = Buffer.from(await draw((await engine.open(file)).docId));
  expect(pixels.includes(Buffer.from(colour))).toBe(true);
});

test("once the computer's fonts have come, a field that is left to readers shows the letters that it lacked", async () => {
  const file = pdfOfPages([{ size: [200, 200], entries: `/Annots[${first} 0 R]` }], {
    catalog: `/AcroForm<</NeedAppearances true/Fields[${first} 0 R]>>`,
    objects: ['<</Subtype/Widget/T(one)/Rect[20 20 190 40]/DA(/Helv 12 Tf)/FT/Tx/V<FEFF10D20041>>>'],
  });
  const { docId } = await engine.open(file);
  const state = async () => [shownTexts(docId), (await engine.call('forms.list', { docId })).widgets[0]!.lacking];
  expect(await state()).toEqual(['A', 'გ']);
  const fingerprints = () => engine.call('pages.fingerprints', { docId, pageIds: [1] });
  const withoutLetters = await fingerprints();

  const bytes = withCharacterMap(await bundledProgram('Liberation Sans'), new Map([[0x10d2, 40]]), {
    bold: false,
    italic: false,
  })!;
  await engine.call('text.registerFonts', { docId, fonts: [{ family: 'Georgian', style: 'Regular', bytes }] });
  expect(await engine.call('forms.redraw', { docId })).toMatchObject({ changedPages: 'all', dirty: false });
  expect(await state()).toEqual(['გA', undefined]);
  expect(await fingerprints()).not.toEqual(withoutLetters);
  expect(haveAppearance(await snapshot(docId))).toEqual([false]);
});

/** What the fields of the first page show, wherever they are drawn. */
function shownTexts(docId: string): string {
  return destroyAfter(engine.context.get(docId).pdf.loadPage(0), page =>
    destroyAfter(recordPage(page, {}), list => destroyAfter(list.toStructuredText(''), text => text.asText().trim())),
  );
}

test('a page that a change brings in with annotations written in it is still one step', async () => {
  const { docId } = await engine.open(pdfOfPages([{}]));
  const insertPage = (pdf: PDFDocument) =>
    pdf.insertPage(1, pdf.addObject({ Type: 'Page', Annots: [{ Subtype: 'Text', Rect: [20, 20, 40, 40] }] }));
  expect(engine.context.mutate(docId, 'Insert', 'all', insertPage).journal.steps).toEqual(['Insert']);
  expect(await engine.call('core.undo', { docId })).toMatchObject({ pageCount: 1, dirty: false });
  await engine.call('core.redo', { docId });
  expect(haveAppearance(await snapshot(docId), 1)).toEqual([false]);
});
