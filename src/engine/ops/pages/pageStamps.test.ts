import { expect, test } from 'vitest';
import { openPdf } from '../../../../test/support/fixtures/contentFixture';
import { exif, jpeg } from '../../../../test/support/fixtures/imageFiles';
import { numberedPages, pdfOfPages, stream } from '../../../../test/support/fixtures/pdfFile';
import { tangledPdf } from '../../../../test/support/fixtures/tangledPdf';
import { TextPage } from '../../../../test/support/fixtures/textFixture';
import { openDocument, type OpenDocument } from '../../../../test/support/openDocument';
import { textPieces, textsInSecondReader, withSecondReader } from '../../../../test/support/secondReader';
import { startTestEngine } from '../../../../test/support/testEngine';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { save as saved } from '../../../mupdf/saving/save';
import { NOTHING_TO_REMOVE } from '../../../shared/errorCodes';
import type { HeaderFooterSpec, StampSpec } from '../../../shared/operations/pageStamps';
import { latin } from '../../base/pdfObjects';
import { bundledProgram } from '../../text/fonts/catalogue';
import { withCharacterMap } from '../../text/shaping/writeFont';
import { contentRefs } from '../../content/contentStreams';

const engine = await startTestEngine();
const margins = { left: 20, right: 20, top: 10, bottom: 10 };
const header = (text: string, more?: Partial<HeaderFooterSpec>): HeaderFooterSpec => ({
  kind: 'header-footer',
  texts: { topLeft: text },
  font: 'Helvetica',
  size: 10,
  margins,
  ...more,
});
const WATERMARK = { kind: 'watermark', text: 'Draft', opacity: 0.5, rotation: 45 } as const;
const emptyPages = (count: number) => openDocument(engine, pdfOfPages(Array.from({ length: count }, () => ({}))));
const textOf = async ({ call }: OpenDocument) => (await call('core.text', { pageId: 1 })).text.trim();

test('tokens count the stamped pages, and a replaced stamp leaves all pages', async () => {
  const { call, save } = await emptyPages(4);
  const { stampId } = await call('pages.stamp', { spec: header('Old') });
  const spec = header('{page}/{pages} ({label}) {bates} {filename} {é€\\}', {
    startNumber: 7,
    fileName: '{page}.pdf',
    bates: { prefix: 'A', start: 9 },
  });
  const updated = await call('pages.stamp', { spec, pageIds: [4, 2], replaceId: stampId });
  const bytes = await save();
  expect(await textsInSecondReader(bytes)).toEqual([
    '',
    '7/8 (2) A000009 {page}.pdf {é€\\}',
    '',
    '8/8 (4) A000010 {page}.pdf {é€\\}',
  ]);
  const reopened = await openDocument(engine, bytes);
  expect(await reopened.call('pages.listStamps', {})).toEqual([
    { id: updated.stampId, kind: 'header-footer', spec: { ...spec, fileName: undefined }, pageIds: [2, 4] },
  ]);
});

// prettier-ignore
test.each([
  { entries: '/Rotate 90/CropBox[30 40 300 400]' },
  { entries: '/UserUnit 3' },
  { content: 'Q 2 0 0 2 0 0 cm q BT % open' },
  { content: '2 0 0 2 0 0 cm BT [ /cut (off (' },
  { content: '2 0 0 2 0 0 cm /Span << /Key' },
  { content: '2 0 0 2 0 0 cm /Span << /Key [<41' },
])('a header stands at the upper left corner as shown: %o', async page => {
  const { call, save } = await openDocument(engine, pdfOfPages([page]));
  await call('pages.stamp', { spec: header('Head') });
  const [piece] = await withSecondReader(await save(), saved => textPieces(saved, 0));
  expect(piece!.origin).toEqual([expect.closeTo(20), expect.closeTo(17.5)]);
});

test.each([
  { xmp: '', kinds: ['Type1'] },
  { xmp: '<rdf:Description pdfaid:part="3"/>', kinds: ['Type0', 'CIDFontType0'] },
])('a header in a file that says "$xmp" has fonts of the kinds $kinds', async ({ xmp, kinds }) => {
  const file = pdfOfPages([{}], { catalog: '/Metadata 6 0 R', objects: [stream(xmp)] });
  const { call, save } = await openDocument(engine, file);
  await call('pages.stamp', { spec: header('Page') });
  const bytes = await save();
  const found = destroyAfter(openPdf(new Uint8Array(bytes)), pdf =>
    Array.from({ length: pdf.countObjects() - 1 }, (_, index) => pdf.newIndirect(index + 1))
      .filter(object => object.get('PellixFont').isString() || object.get('CIDSystemInfo').isDictionary())
      .map(font => font.get('Subtype').asName()),
  );
  expect(found.toSorted()).toEqual(kinds.toSorted());
  expect(await textsInSecondReader(bytes)).toEqual(['Page']);
});

test('a preview shows what stamping gives, and removal gives the pages back', async () => {
  const { call, pixels } = await openDocument(engine, tangledPdf());
  const before = [await pixels(1), await pixels(2)];
  const specs: StampSpec[] = [header('{page} {label}'), WATERMARK, { kind: 'background', color: [1, 1, 0], opacity: 0.5 }];
  for (const spec of specs) {
    const preview = await call('pages.stampPreview', { pageId: 2, spec, scale: 1, position: 1, count: 4 });
    const unstamped = await pixels(2);
    await call('pages.stamp', { spec });
    expect([unstamped, await pixels(2)].map(picture => picture.equals(Buffer.from(preview.pixels)))).toEqual([false, true]);
  }
  expect(await call('pages.removeStamps', { kind: 'watermark', pageIds: [1] })).toMatchObject({ removedFrom: 1 });
  expect((await call('pages.listStamps', {})).map(stamp => stamp.pageIds.length)).toEqual([4, 4, 3]);
  await call('pages.removeStamps', {});
  expect([(await pixels(1)).equals(before[0]!), (await pixels(2)).equals(before[1]!)]).toEqual([true, true]);
  await expect(call('pages.removeStamps', {})).rejects.toThrow(NOTHING_TO_REMOVE);
});

test('a background lies beneath a watermark that is behind the content, also when its colour changes', async () => {
  const { call, pixels } = await emptyPages(1);
  const darkPixels = async () => (await pixels(1)).filter((value, position) => position % 4 === 0 && value < 99).length;
  await call('pages.stamp', { spec: { ...WATERMARK, opacity: 1, color: [0, 0, 0], behind: true } });
  const drawn = await darkPixels();
  const { stampId } = await call('pages.stamp', { spec: { kind: 'background', color: [1, 1, 0] } });
  const counts = [await darkPixels()];
  await call('pages.stamp', { spec: { kind: 'background', color: [1, 0.8, 1] }, replaceId: stampId });
  expect(drawn).toBeGreaterThan(99);
  // At their edges, letters take on the colour.
  for (const count of [...counts, await darkPixels()]) expect(Math.abs(count - drawn) / drawn).toBeLessThan(0.01);
});

test('on a page that paints its whole sheet white, a watermark behind the content shows, and a background is known not to', async () => {
  const white = { size: [200, 200] as [number, number], content: '1 g 0 0 200 200 re f 0 g 0 0 200 100 re f' };
  const { call, pixels } = await openDocument(engine, pdfOfPages([white, { text: 'Plain' }]));
  await call('pages.stamp', { spec: { ...WATERMARK, opacity: 1, color: [1, 0, 0], rotation: 90, behind: true } });
  const drawn = await pixels(1);
  const redIn = (from: number, to: number) =>
    drawn.subarray(from, to).filter((value, place) => place % 4 === 0 && value > 200 && drawn[from + place + 1]! < 50).length;
  expect([redIn(0, drawn.length / 2) > 99, redIn(drawn.length / 2, drawn.length)]).toEqual([true, 0]);

  await call('pages.stamp', { spec: { kind: 'background', color: [1, 1, 0] } });
  expect(await call('pages.hidingBackground', { pageIds: [1, 2] })).toEqual([1]);
});

test('pages are known on which a page number lies on something else, or close to other text', async () => {
  const number = 'BT /F1 9 Tf 1 0 0 1 95 12 Tm (- 7 -) Tj ET';
  const pages = {
    free: '',
    'on an earlier number': number,
    'close below one': number.replace('95 12', '95 21'),
    'a line below one': number.replace('95 12', '95 26'),
    'on a drawing': '0.5 0 0 RG 3 w 0 14 m 200 14 l S',
    'close above a rule': '0 5 m 200 5 l S',
    'on pale grey': '0.9 g 0 0 200 200 re f',
    'on a dark ground': '0 0 0.3 rg 0 0 200 200 re f',
    'turned, and free': number,
  };
  const contents = Object.entries(pages).map(([why, content]) => ({
    size: [200, 200] as [number, number],
    content,
    entries: why.startsWith('turned') ? '/Rotate 180' : '',
  }));
  const { call } = await openDocument(engine, pdfOfPages(contents));
  const spec = header('', { texts: { bottomCenter: '{page}', topLeft: 'Head' } });
  const { stampId } = await call('pages.stamp', { spec });
  const pageIds = contents.map((_, index) => index + 1);
  const found = await call('pages.overprinted', { pageIds, stampId });
  expect(Object.keys(pages).filter((_, index) => found.includes(index + 1))).toEqual([
    'on an earlier number',
    'close below one',
    'on a drawing',
    'on a dark ground',
  ]);
  await call('core.undo', {});
  expect(await call('pages.overprinted', { pageIds, stampId })).toEqual([]);
});

test('a picture keeps its shape, and is not stored with the settings', async () => {
  const image = destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, 40, 20], false), pixmap => {
    pixmap.clear(0);
    return pixmap.asPNG();
  });
  const { call } = await openDocument(engine, pdfOfPages([{ size: [600, 402] }]));
  await call('pages.stamp', { spec: { kind: 'watermark', image, opacity: 1, rotation: 0 } });
  expect((await call('pages.detectMargins', { pageIds: [1], padding: 0 }))[1]).toEqual({
    left: 150,
    right: 150,
    top: 126,
    bottom: 126,
  });
  expect((await call('pages.listStamps', {}))[0]!.spec).toEqual({ kind: 'watermark', hasImage: true, opacity: 1, rotation: 0 });
});

// The photo is twice as wide as high as stored, and dark in its first quarter.
// prettier-ignore
test.each([
  { orientation: 1, dark: { left: 100, right: 200, top: 250, bottom: 300 } },
  { orientation: 3, dark: { left: 200, right: 100, top: 300, bottom: 250 } },
  { orientation: 6, dark: { left: 200, right: 100, top: 100, bottom: 300 } },
  { orientation: 8, dark: { left: 100, right: 200, top: 300, bottom: 100 } },
])('a photo stands as its camera was held: $orientation', async ({ orientation, dark }) => {
  const { call } = await openDocument(engine, pdfOfPages([{ size: [400, 600] }]));
  await call('pages.stamp', { spec: { kind: 'watermark', image: jpeg(exif(orientation)), opacity: 1, rotation: 0 } });
  const found = (await call('pages.detectMargins', { pageIds: [1], padding: 0 }))[1]!;
  const roughly = Object.entries(found).map(([side, margin]) => [side, 50 * Math.round(margin / 50)]);
  expect(Object.fromEntries(roughly)).toEqual(dark);
});

test('a stamp can be replaced and removed after another program has joined the streams', async () => {
  const first = await openDocument(engine, numberedPages(1));
  const { stampId } = await first.call('pages.stamp', { spec: header('Old') });
  const joined = destroyAfter(openPdf(new Uint8Array(await first.save())), pdf => {
    const page = pdf.findPage(0);
    page.put('Contents', pdf.addStream(contentRefs(page).map(latin).join('\n'), {}));
    return saved(pdf);
  });
  const { call, save } = await openDocument(engine, joined);
  await call('pages.stamp', { spec: header('New'), replaceId: stampId });
  expect((await textsInSecondReader(await save()))[0]).toMatch(/^Page 1\s*New$/);
  await call('pages.removeStamps', {});
  expect([await textsInSecondReader(await save()), await call('pages.listStamps', {})]).toEqual([['Page 1'], []]);
});

test('a new header takes the place of those that other files brought along, and of no other', async () => {
  const { call, save } = await emptyPages(4);
  await call('pages.stamp', { spec: header('First part'), pageIds: [1, 2] });
  const { stampId } = await call('pages.stamp', { spec: header('Second part'), pageIds: [3, 4] });
  await call('pages.stamp', { spec: header('Beside'), pageIds: [4] });
  const { stampId: replaceId } = await call('pages.stamp', { spec: header('Third'), pageIds: [3, 4], replaceId: stampId });
  expect(await textsInSecondReader(await save())).toEqual(['First part', 'First part', 'Third', expect.stringMatching('Beside')]);
  await call('pages.stamp', { spec: header('{page}'), pageIds: [2, 3, 4], replaceId });
  expect(await textsInSecondReader(await save())).toEqual(['First part', '1', '2', 'Beside3']);
});

test('text that was added to a stamped page stays in its place when the stamp goes', async () => {
  const { docId, call, save } = await openDocument(engine, pdfOfPages([{ content: '2 0 0 2 0 0 cm q' }]));
  const origin = async () =>
    (await withSecondReader(await save(), file => textPieces(file, 0))).find(({ text }) => text === 'Added')!.origin;
  await call('pages.stamp', { spec: header('Head') });
  await new TextPage(engine, { docId, pageId: 1 }).commit('Added', { box: { bbox: [50, 600, 150, 620], autoWidth: true } });
  const before = await origin();
  await call('pages.removeStamps', {});
  expect(await origin()).toEqual(before);
});

test('a label in Arabic brings its font along', async () => {
  const document = await emptyPages(1);
  await document.call('pages.setLabels', { ranges: [{ start: 0, style: 'D', prefix: 'ص', first: 1 }] });
  await document.call('pages.stamp', { spec: header('{label}') });
  expect([...(await textOf(document))].sort()).toEqual(['1', 'ص']);
});

test('other readers find the words of an Arabic header and watermark, and in their order', async () => {
  const document = await emptyPages(1);
  await document.call('pages.stamp', { spec: header('عقد السلام 12') });
  await document.call('pages.stamp', { spec: { ...WATERMARK, text: 'ٹھیک ہے' } });
  const [text] = await textsInSecondReader(await document.save());
  for (const words of ['عقد السلام', '12', 'ٹھیک ہے']) expect(text).toContain(words);
});

test.each([
  ['Trang 1: Hợp đồng', ['Trang 1: Hợp đồng']],
  ['חוזה 12', ['חוזה', '12']],
  ['अनुबंध – पृष्ठ 3', ['अनुबंध', 'पृष्ठ', '3']],
  ['Ja ✓ Nein ☐', ['Ja', '✓', 'Nein', '☐']],
])('a header and a watermark can say "%s"', async (words, found) => {
  const document = await emptyPages(1);
  await document.call('pages.stamp', { spec: header(words, { font: 'Times', bold: true }) });
  const first = await document.save();
  await document.call('pages.removeStamps', {});
  await document.call('pages.stamp', { spec: { ...WATERMARK, text: words } });
  for (const bytes of [first, await document.save()]) {
    const [text] = await textsInSecondReader(bytes);
    for (const word of found) expect(text).toContain(word);
    expect(bytes.byteLength).toBeLessThan(30_000);
  }
});

test("what the app's fonts lack is written in one of the computer's, and only its letters are saved", async () => {
  const latin = await bundledProgram('Liberation Sans');
  const glyphs = new Map(Array.from('合同', (letter, index) => [letter.codePointAt(0)!, 40 + index]));
  const bytes = withCharacterMap(latin, glyphs, { bold: false, italic: false })!;
  const document = await emptyPages(1);
  const spec = header('合同✓ {page}');
  await expect(document.call('pages.stamp', { spec })).rejects.toThrow('The font has no character for "合".');
  await document.call('text.registerFonts', { fonts: [{ family: 'Song', style: 'Regular', bytes }] });
  await document.call('pages.stamp', { spec });
  const saved = await document.save();
  expect(await textsInSecondReader(saved)).toEqual(['合同✓ 1']);
  expect(saved.byteLength).toBeLessThan(30_000);
});

test('a font that was subset is not used again', async () => {
  const first = await emptyPages(1);
  await first.call('pages.stamp', { spec: header('ا') });
  const subset = destroyAfter(openPdf(new Uint8Array(await first.save())), pdf => {
    pdf.subsetFonts();
    return destroyAfter(pdf.saveToBuffer(''), data => data.asUint8Array().slice());
  });
  const second = await openDocument(engine, subset);
  for (const { call } of [first, second]) await call('pages.stamp', { spec: { ...WATERMARK, text: 'مسودة' } });
  expect((await second.pixels(1)).equals(await first.pixels(1))).toBe(true);
});

test("accents that stand apart, as in a Mac's file names, tabs and narrow blanks are drawn like any others", async () => {
  const document = await emptyPages(1);
  const fileName = 'Résumé für Zoë'.normalize('NFD');
  await document.call('pages.stamp', { spec: header('{filename}:\t1\u202f234', { fileName }) });
  await document.call('pages.stamp', { spec: { ...WATERMARK, text: 'Café'.normalize('NFD') } });
  const [text] = await textsInSecondReader(await document.save());
  expect(text).toContain('Résumé für Zoë: 1 234');
  expect(text).toContain('Café');
});

test('a stamp that a permanent crop has cut can still be removed', async () => {
  const document = await emptyPages(1);
  await document.call('pages.stamp', { spec: header('Head', { texts: { topLeft: 'Head', bottomLeft: 'Foot' } }) });
  await document.call('pages.crop', { pageIds: [1], margins: { left: 0, right: 0, top: 99, bottom: 0 }, removeContent: true });
  expect(await textOf(document)).toBe('Foot');
  await document.call('pages.removeStamps', {});
  expect(await textOf(document)).toBe('');
});

// prettier-ignore
test.each<[StampSpec, string]>([
  [header('中', { font: 'Noto Naskh Arabic' }), 'The font has no character for "中".'],
  [header(' '),                               'Type the header or footer text.'],
  [header('A', { size: NaN }),                'Text size must be between 4 and 96 points.'],
  [header('A', { color: [0, 2, 0] }),         'Colour values must be between 0 and 1.'],
  [{ ...WATERMARK, text: ' ' },               'Type the watermark text or choose an image.'],
  [{ kind: 'background', opacity: 0 },        'Opacity must be between 1% and 100%.'],
])('refusal %#', async (spec, error) => {
  const { call } = await openDocument(engine, numberedPages(1));
  await expect(call('pages.stamp', { spec })).rejects.toThrow(error);
  expect((await call('core.history', {})).dirty).toBe(false);
});
