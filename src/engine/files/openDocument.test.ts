import { expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfObjects, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { lib } from '../../mupdf/library';
import { NO_MEMORY } from '../../shared/errorCodes';

const engine = await startTestEngine();
const EXTRA = pageObject(1);
const latin = (text: string) => Buffer.from(text, 'latin1');
const edited = (bytes: Uint8Array, from: RegExp | string, to: string) =>
  latin(Buffer.from(bytes).toString('latin1').replace(from, to));

/** Object 3 is a page that reads "Same"; its size and font come from the tree. */
function withKids(kids: string[], count = kids.length): Uint8Array {
  return pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Kids[${kids.join(' ')}]/Count ${count}/MediaBox[0 0 100 50]/Resources<</Font<</F<</Subtype/Type1/BaseFont/Courier>>>>>>>>`,
    '<</Type/Page/Parent 2 0 R/Contents 4 0 R>>',
    stream('BT /F 10 Tf 10 10 Td (Same) Tj ET'),
    ...Array<string>(count).fill('42'),
  ]);
}
const [PAGE, NO_PAGE] = ['3 0 R', '5 0 R'];

test('tells all about a document', async () => {
  const objects = [
    '<</Title(Minutes)/Author()>>',
    `<</First ${EXTRA + 2} 0 R/Last ${EXTRA + 2} 0 R>>`,
    `<</Title(Top)/Parent ${EXTRA + 1} 0 R/Dest[${pageObject(0)} 0 R/Fit]/First ${EXTRA + 3} 0 R/Last ${EXTRA + 3} 0 R>>`,
    `<</Parent ${EXTRA + 2} 0 R/A<</S/URI/URI(https://example.org)>>>>`,
  ];
  const catalog = `/Outlines ${EXTRA + 1} 0 R/ViewerPreferences<</PrintScaling/None>>`;
  const bytes = pdfOfPages([{}], { objects, catalog, trailer: `/Info ${EXTRA} 0 R` });
  expect(await engine.open(bytes, { docId: 'mine', password: 'not needed' })).toEqual({
    docId: 'mine',
    pageCount: 1,
    pages: [{ id: 1, index: 0, width: 595, height: 842, rotation: 0, label: '1' }],
    outline: [{ title: 'Top', page: 0, uri: '#page=1&view=Fit', children: [{ title: '', uri: 'https://example.org' }] }],
    metadata: { format: 'PDF 1.7', encryption: 'None', 'info:Title': 'Minutes' },
    permissions: expect.objectContaining({ print: true, edit: true, 'print-hq': true }),
    repaired: false,
    encrypted: false,
    hasSignatures: false,
    printsAtOwnSize: true,
    dirty: false,
    revision: 0,
  });
});

test('an id in use is refused, and its document stays until it is closed', async () => {
  const { docId } = await engine.open(numberedPages(2));
  await expect(engine.open(numberedPages(1), { docId })).rejects.toThrow(/^Document ID already exists\.$/);
  expect(await engine.pageTexts(docId)).toEqual(['Page 1', 'Page 2']);
  await engine.call('core.close', { docId });
  await expect(engine.call('core.close', { docId })).rejects.toThrow('Document is closed or unavailable.');
});

test.each([
  { why: 'empty', bytes: latin(''), error: /^DAMAGED_FILE: ./ },
  { why: 'text', bytes: latin('Dear Sir'), error: /^DAMAGED_FILE: ./ },
  { why: 'half a PNG', bytes: latin('\x89PNG\r\n\x1a\n\0\0'), error: /^DAMAGED_FILE: ./ },
  { why: 'no pages', bytes: edited(withKids([]), 'Type/Page/', 'Type/Pale/'), error: /^DAMAGED_FILE: it has no readable pages/ },
  {
    why: 'only unreadable pages',
    bytes: edited(withKids([NO_PAGE]), 'Type/Page/', 'Type/Pale/'),
    error: /^DAMAGED_FILE: it has no readable pages/,
  },
  {
    why: 'a certificate protects it',
    bytes: edited(withKids([PAGE]), '/Root', '/Encrypt<</Filter/Adobe.PubSec/V 4>>/Root'),
    error: /^LOCKED_BY_CERTIFICATE/,
  },
  { why: 'another kind of document', bytes: latin('P5 1 1 255\n\0'), error: /^This file is not a PDF\./ },
  {
    why: 'its objects are packed with Brotli',
    bytes: latin(
      `%PDF-1.7\n1 0 obj\n${stream('xxxx', '/Type/XRef/Size 2/W[1 1 1]/Root 2 0 R/Filter/BrotliDecode')}\nendobj\nstartxref\n9\n%%EOF`,
    ),
    error: /^UNSUPPORTED_FILE: it uses Brotli compression/,
  },
])('a file is refused and leaves nothing behind: $why', async ({ bytes, error }) => {
  await expect(engine.open(bytes, { docId: 'refused' })).rejects.toThrow(error);
  expect(engine.context.documents.has('refused')).toBe(false);
});

test('lack of memory is no damage', async () => {
  const ask = vi.spyOn(lib, '_wasm_needs_password').mockImplementation(() => lib._wasm_malloc(2 ** 31 - 1));
  await expect(engine.open(numberedPages(1)).finally(() => ask.mockRestore())).rejects.toEqual(new Error(NO_MEMORY));
});

test('a repaired file says so, with what MuPDF has logged', async () => {
  const info = await engine.open(edited(numberedPages(1), 'startxref', 'gone'));
  expect(info).toMatchObject({ repaired: true, dirty: false, diagnostics: expect.arrayContaining(['repairing PDF document']) });
});

test.each([
  { kids: [PAGE, NO_PAGE], left: 1, notice: 'Page 2 is damaged in the file and could not be read. It is left out.' },
  { kids: [PAGE], claimed: 2, left: 1, notice: 'Page 2 is damaged in the file and could not be read. It is left out.' },
  {
    kids: ['99 0 R', PAGE, 'null', PAGE],
    left: 2,
    notice: '2 pages are damaged in the file and could not be read (pages 1, 3). They are left out.',
  },
  {
    kids: [...Array<string>(10).fill(NO_PAGE), PAGE],
    left: 1,
    notice: '10 pages are damaged in the file and could not be read (pages 1, 2, 3, 4, 5, 6, 7, 8 and more). They are left out.',
  },
])('unreadable pages are left out, in the saved file too: $kids', async ({ kids, claimed, left, notice }) => {
  const info = await engine.open(withKids(kids, claimed));
  expect(info).toMatchObject({ pageCount: left, notices: [notice], repaired: true, dirty: false });
  const saved = await engine.open((await engine.call('core.save', { docId: info.docId })).bytes);
  expect([saved.repaired, await engine.pageTexts(saved.docId)]).toEqual([false, Array(left).fill('Same')]);
});

test.each([
  { why: 'its own', parents: [0] },
  { why: "its own parent's", parents: [1, 0] },
])('a form opens though a field is $why parent', async ({ parents }) => {
  const first = pageObject(1);
  const fields = parents.map(parent => `<</Subtype/Widget/T(a)/V(b)/Rect[9 9 99 29]/Parent ${first + parent} 0 R>>`);
  const file = pdfOfPages([{ text: 'Form', entries: `/Annots[${first} 0 R]` }], {
    catalog: `/AcroForm<</Fields[${first} 0 R]>>`,
    objects: fields,
  });
  const { docId } = await engine.open(file);
  expect(await engine.pageTexts(docId)).toEqual(['Form']);
  expect(await engine.call('forms.list', { docId })).toBeTruthy();
});

test('without a tree that leads to them, the pages are found among the objects', async () => {
  for (const bytes of [withKids([]), withKids([NO_PAGE]), edited(withKids([PAGE]), '/Pages 2 0 R', '/Pages 9 0 R')]) {
    expect(await engine.pageTexts((await engine.open(bytes)).docId)).toHaveLength(1);
  }
});

test('a download that broke off before its catalog opens with the pages that have arrived, and tells of the others', async () => {
  const whole = edited(numberedPages(3), '/Type/Catalog', '/Type/Lost');
  const lastContent = Buffer.from(whole).lastIndexOf(`${pageObject(2) + 1} 0 obj`);
  const info = await engine.open(whole.slice(0, lastContent));
  expect(info.notices).toEqual(['Page 3 is damaged in the file and could not be read. It is left out.']);
  const saved = await engine.open((await engine.call('core.save', { docId: info.docId })).bytes);
  expect([saved.repaired, await engine.pageTexts(saved.docId)]).toEqual([false, ['Page 1', 'Page 2']]);
});

test('a box that points to nothing is none, wherever it stands', async () => {
  const page = withKids([PAGE]);
  for (const bytes of [
    edited(page, '/Contents', '/CropBox 99 0 R/MediaBox 99 0 R/Contents'),
    edited(page, '/Resources', '/CropBox 99 0 R/Resources'),
  ]) {
    expect((await engine.open(bytes)).pages).toMatchObject([{ width: 100, height: 50 }]);
  }
});

test('pages that share one object, or have none, each get their own id and change alone', async () => {
  const direct = '<</Type/Page/Parent 2 0 R/Contents 4 0 R>>';
  const { docId } = await engine.open(withKids([PAGE, PAGE, direct, direct]));
  const { pages } = await engine.call('example.rotate', { docId, pageId: 2 });
  expect(pages.map(({ id, width }) => `${id}: ${width}`)).toEqual(['1: 100', '2: 50', '3: 100', '4: 100']);
  expect(await engine.pageTexts(docId)).toEqual(['Same', 'Same', 'Same', 'Same']);
});

test('bookmarks that run in a circle are a notice at opening, and a failure when asked for', async () => {
  const objects = [`<</First ${EXTRA + 1} 0 R>>`, `<</Title(Again)/Parent ${EXTRA} 0 R/Next ${EXTRA + 1} 0 R>>`];
  const info = await engine.open(pdfOfPages([{}], { objects, catalog: `/Outlines ${EXTRA} 0 R` }));
  expect(info).toMatchObject({ outline: [], notices: ['Bookmarks could not be read.'] });
  await expect(engine.call('core.getOutline', { docId: info.docId })).rejects.toThrow();
});

test('a collection says that its page is only a cover', async () => {
  const info = await engine.open(pdfOfPages([{}], { catalog: '/Collection<</View/D>>' }));
  expect(info.notices).toEqual([expect.stringContaining('under Attachments')]);
});

test.each([
  { why: 'signed, two levels down', field: '<</Kids[<</Kids[<</FT/Sig/V<<>>>>]>>]>>', isSigned: true },
  {
    why: 'signed, and only the group says what it is',
    field: `<</FT/Sig/T(s)/Kids[<</Subtype/Widget/Parent ${EXTRA} 0 R/V<<>>>>]>>`,
    isSigned: true,
  },
  { why: 'an empty signature field', field: '<</FT/Sig>>', isSigned: false },
  { why: 'a value that does not exist', field: '<</FT/Sig/V 99 0 R>>', isSigned: false },
  { why: 'a filled text field', field: '<</FT/Tx/V(x)>>', isSigned: false },
  { why: 'a field that is its own kid', field: `<</Kids[${EXTRA} 0 R]>>`, isSigned: false },
])('signatures: $why', async ({ field, isSigned }) => {
  const info = await engine.open(pdfOfPages([{}], { objects: [field], catalog: `/AcroForm<</Fields[${EXTRA} 0 R]>>` }));
  expect([info.hasSignatures, info.notices]).toEqual([isSigned, undefined]);
  expect((await engine.call('core.save', { docId: info.docId })).hasSignatures).toBe(isSigned);
});

test('a comment on pages that were copied by reference is deleted on one of them only', async () => {
  const rect = (subtype: string) => `<</Subtype/${subtype}/Rect[9 9 99 99]`;
  const objects = [
    `[${EXTRA + 3} 0 R ${EXTRA + 4} 0 R]`,
    `${rect('Square')}/Popup ${EXTRA + 4} 0 R>>`,
    `${rect('Popup')}/Parent ${EXTRA + 3} 0 R>>`,
  ];
  const { docId, pages } = await engine.open(
    pdfOfPages([{ entries: `/Annots ${EXTRA + 2} 0 R` }, { entries: `/Annots ${EXTRA + 2} 0 R` }], { objects }),
  );
  const comments = async (pageId: number) => (await engine.call('annots.list', { docId, pageId })).items;
  const [first, second] = [pages[0]!.id, pages[1]!.id];
  const items = (await comments(first)).map(({ id }) => ({ pageId: first, id }));
  await engine.call('annots.delete', { docId, items });
  expect([await comments(first), await comments(second)]).toMatchObject([[], [{ type: 'Square' }]]);
});
