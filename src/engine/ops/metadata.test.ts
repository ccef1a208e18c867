import { expect, test } from 'vitest';
import { numberedPages, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { withSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import { catalogOf, latin } from '../base/pdfObjects';

const engine = await startTestEngine();
const NO_FIELDS = { title: '', author: '', subject: '', keywords: '' };

async function propertiesOf(bytes: Uint8Array | ArrayBuffer, pageIndex?: number) {
  return engine.call('metadata.get', { docId: (await engine.open(bytes)).docId, pageIndex });
}

/** The page has Helvetica, and draws the form that is the first of the objects, which are numbered from 6. */
const withForms = (objects: string[]) => pdfOfPages([{ resources: '/XObject<</X 6 0 R>>' }], { objects });
const form = (resources: string) => stream('', `/Subtype/Form/Resources<<${resources}>>`);
const namesOfFonts = async (bytes: Uint8Array) => (await propertiesOf(bytes)).fonts.map(font => font.name);

test('the properties tell the whole of a long text, and the size of the page that is asked for', async () => {
  const subject = 's'.repeat(3000);
  const bytes = pdfOfPages([{}, { entries: '/Rotate 90' }], {
    catalog: '/Metadata 9 0 R',
    objects: [`<</Title<FEFF03A9>/Subject(${subject})/Creator(Pen)/CreationDate(D:2024)/ModDate(soon)>>`, stream('<x/>')],
    trailer: '/Info 8 0 R',
  });
  expect(await propertiesOf(bytes, 7)).toEqual({
    ...NO_FIELDS,
    title: 'Ω',
    subject,
    creator: 'Pen',
    producer: '',
    created: '2024-01-01T00:00:00.000Z',
    modified: null,
    version: '1.7',
    pageCount: 2,
    pageSize: { width: 842, height: 595, mixed: true },
    fonts: [{ name: 'Helvetica', type: 'Type1', embedded: false, subset: false, encoding: 'WinAnsiEncoding' }],
    fontsTruncated: false,
    hasXmp: true,
  });
  expect((await propertiesOf(pdfOfPages([{}, { size: [595.4, 842] }]))).pageSize.mixed).toBe(false);
});

test('a new description replaces that of the XMP, and all else there stays', async () => {
  const packet = (descriptions: string) =>
    `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">${descriptions}</rdf:RDF></x:xmpmeta>`;
  const xmp = packet(
    '<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/" dc:source="Mill" dc:creator="Ann">' +
      '<dc:title><rdf:Alt><rdf:li xml:lang="x-default">Old</rdf:li><rdf:li xml:lang="de">Alt</rdf:li></rdf:Alt></dc:title>' +
      '<dc:description/><dc:rights>Free</dc:rights></rdf:Description>',
  );
  const { docId } = await engine.open(
    pdfOfPages([{}], {
      catalog: '/Metadata 7 0 R',
      objects: ['<</Title(Old)/Author(Ann)>>', stream(xmp, '/Type/Metadata/Subtype/XML')],
      trailer: '/Info 6 0 R',
    }),
  );
  const told = async () =>
    withSecondReader((await engine.call('core.save', { docId })).bytes, async document =>
      Object.fromEntries((await document.getMetadata()).metadata),
    );
  await engine.call('metadata.set', { docId, fields: { ...NO_FIELDS, title: 'Ω < 1 & $1' } });
  expect(await told()).toEqual({ 'dc:title': 'Ω < 1 & $1', 'dc:description': '', 'dc:rights': 'Free' });
  const { pdf } = engine.context.get(docId);
  expect(latin(catalogOf(pdf).get('Metadata'))).toMatch(/^(?!.*Ann).*dc:source="Mill"/s);
  await engine.call('core.undo', { docId });
  expect(await told()).toMatchObject({ 'dc:title': 'OldAlt' });
});

test.each([
  {
    font: '/Subtype/Type0/BaseFont/ABCDEF+Z/Encoding 7 0 R/DescendantFonts[<</Subtype/CIDFontType2/FontDescriptor<</FontFile2 7 0 R>>>>]',
    summary: { name: 'Z', type: 'Type0 (CIDFontType2)', embedded: true, subset: true, encoding: 'CMap' },
  },
  {
    font: '/Subtype/Type3/Encoding<<>>',
    summary: { name: 'Type 3 font', type: 'Type3', embedded: true, subset: false, encoding: 'Custom' },
  },
  { font: '', summary: { name: 'Unnamed font', type: 'Unknown', embedded: false, subset: false, encoding: 'Built-in' } },
])('describes a font of type $summary.type', async ({ font, summary }) => {
  const { fonts } = await propertiesOf(withForms([form(`/Font<</F<<${font}>>>>`), stream('')]));
  expect(fonts[1]).toEqual(summary);
});

test('fonts are found twelve forms deep, and once in forms that draw one another', async () => {
  const chain = Array.from({ length: 13 }, (_, at) => form(`/Font<</F<</BaseFont/L${at + 1}>>>>/XObject<</X ${at + 7} 0 R>>`));
  expect(await namesOfFonts(withForms(chain))).toEqual('Helvetica L1 L10 L11 L12 L2 L3 L4 L5 L6 L7 L8 L9'.split(' '));
  const everyForm = Array.from({ length: 10 }, (_, at) => `/X${at} ${at + 6} 0 R`).join('');
  expect(await namesOfFonts(withForms(Array(10).fill(form(`/Font<</F 3 0 R>>/XObject<<${everyForm}>>`))))).toEqual(['Helvetica']);
});

test.each([
  { count: 500, fontsTruncated: false },
  { count: 501, fontsTruncated: true },
])('of $count fonts, 500 are listed', async ({ count, fontsTruncated }) => {
  const fonts = Array.from({ length: count - 1 }, (_, at) => `/F${at}<</BaseFont/F${at}>>`).join('');
  expect(await propertiesOf(withForms([form(`/Font<<${fonts}>>`)]))).toMatchObject({ fonts: { length: 500 }, fontsTruncated });
});

test.each([
  { where: 'nowhere', bytes: numberedPages(1), author: '' },
  { where: 'in an object', bytes: pdfOfPages([{}], { objects: ['<</Author(Ann)>>'], trailer: '/Info 6 0 R' }), author: 'Ann' },
  { where: 'in the trailer', bytes: pdfOfPages([{}], { trailer: '/Info<</Author(Ann)>>' }), author: 'Ann' },
])('a description that stands $where is changed, undone, redone and saved', async ({ bytes, author }) => {
  const { docId } = await engine.open(bytes);
  const result = await engine.call('metadata.set', {
    docId,
    fields: { ...NO_FIELDS, title: ' (Ω) ', subject: 's'.repeat(2001) },
  });
  expect(result).toMatchObject({ dirty: true, journal: { steps: ['Edit document properties'] } });
  expect(engine.context.get(docId).pdf.getTrailer().get('Info', 'Author').isNull()).toBe(true);
  const saved = async () => propertiesOf((await engine.call('core.save', { docId })).bytes);
  await engine.call('core.undo', { docId });
  expect(await saved()).toMatchObject({ ...NO_FIELDS, author });
  await engine.call('core.redo', { docId });
  expect(await saved()).toMatchObject({ ...NO_FIELDS, title: '(Ω)', subject: 's'.repeat(2000) });
});

test('blanks around a text, typed or stored, make no undo step', async () => {
  const { docId } = await engine.open(pdfOfPages([{}], { objects: ['<</Title(T )/Author(Ann)>>'], trailer: '/Info 6 0 R' }));
  expect(await engine.call('metadata.set', { docId, fields: { ...NO_FIELDS, title: 'T ', author: ' Ann ' } })).toBeNull();
});

test('a changed document is dated when it is saved, also in later copies, and one without a date stays so', async () => {
  const xmp =
    '<rdf:Description xmp:ModifyDate="2014-01-01T00:00:00Z"><xmp:CreateDate>2014-01-01</xmp:CreateDate></rdf:Description>';
  const dated = (info: string) =>
    pdfOfPages([{}], { catalog: '/Metadata 7 0 R', objects: [info, stream(xmp)], trailer: '/Info 6 0 R' });
  async function datesAfter(info: string, change: boolean) {
    const { docId } = await engine.open(dated(info));
    if (change) await engine.call('pages.rotate', { docId, pageIds: [1], delta: 90 });
    const { bytes, revision } = await engine.call('core.save', { docId });
    await engine.call('core.markSaved', { docId, revision });
    const copy = await engine.open((await engine.call('core.save', { docId })).bytes);
    const packet = latin(catalogOf(engine.context.get(copy.docId).pdf).get('Metadata'));
    const dates = [
      await propertiesOf(bytes),
      await engine.call('metadata.get', { docId }),
      await propertiesOf((await engine.call('core.save', { docId: copy.docId })).bytes),
    ];
    return [
      ...dates.map(({ modified }) => modified && new Date(modified).getFullYear()),
      /ModifyDate="(\d+)/.exec(packet)![1],
      packet.includes('>2014-01-01<'),
    ];
  }
  const now = new Date().getFullYear();
  expect(await datesAfter('<</ModDate(D:2014)>>', true)).toEqual([now, now, now, String(now), true]);
  expect(await datesAfter('<</ModDate(D:2014)>>', false)).toEqual([2014, 2014, 2014, '2014', true]);
  expect(await datesAfter('<</Title(x)>>', true)).toEqual([null, null, null, String(now), true]);
});
