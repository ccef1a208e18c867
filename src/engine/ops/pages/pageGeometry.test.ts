import { describe, expect, test } from 'vitest';
import { openPdf } from '../../../../test/support/fixtures/contentFixture';
import { numberedPages, pdfOfPages, stream, type PageSketch } from '../../../../test/support/fixtures/pdfFile';
import { tangledPdf } from '../../../../test/support/fixtures/tangledPdf';
import { TextPage } from '../../../../test/support/fixtures/textFixture';
import { holdsText } from '../../../../test/support/holdsText';
import { openDocument, type OpenDocument } from '../../../../test/support/openDocument';
import { textPieces, withSecondReader } from '../../../../test/support/secondReader';
import { startTestEngine } from '../../../../test/support/testEngine';
import { destroyAfter } from '../../../mupdf/destroyAfter';

const engine = await startTestEngine();
const open = (...pages: PageSketch[]) => openDocument(engine, pdfOfPages(pages));
const NONE = { left: 0, right: 0, top: 0, bottom: 0 };
const words = (text: string, x: number, y: number) => `BT /F1 10 Tf ${x} ${y} Td (${text}) Tj ET\n`;

async function unpacked(document: OpenDocument): Promise<string> {
  return destroyAfter(openPdf(new Uint8Array(await document.save())), pdf =>
    destroyAfter(pdf.saveToBuffer('decompress'), data => Buffer.from(data.asUint8Array()).toString('latin1')),
  );
}

const sizes = async ({ call }: OpenDocument) => (await call('core.pageInfo', {})).map(({ width, height }) => [width, height]);
const differing = (a: Buffer, b: Buffer) => a.filter((byte, at) => !(Math.abs(byte - b[at]!) < 64)).length;

describe('cropping', () => {
  // prettier-ignore
  test.each([
    { entries: '',                       crop: [10, 0, 200, 70] },
    { entries: '/Rotate 90',             crop: [30, 10, 200, 100] },
    { entries: '/CropBox[50 20 150 90]', crop: [60, 20, 150, 60] },
    { entries: '/UserUnit 2',            crop: [10, 0, 400, 170] },
  ])('margins count from the page as shown: $entries', async ({ entries, crop }) => {
    const { call } = await open({ size: [200, 100], entries });
    await call('pages.crop', { pageIds: [1], margins: NONE, marginsByPage: { 1: { ...NONE, left: 10, top: 30 } } });
    expect((await call('pages.boxes', {}))[0]!.cropBox).toEqual(crop);
  });

  // prettier-ignore
  test.each([
    { args: {},                                 error: 'Set the crop margins.' },
    { args: { marginsByPage: { 1: null } },     error: 'Set the crop margins for every page.' },
    { args: { margins: { ...NONE, top: -1 } },  error: 'Margins must be zero or more.' },
    { args: { margins: { ...NONE, top: 97 } },  error: 'The crop leaves nothing of the page.' },
  ])('$error', async ({ args, error }) => {
    const { call } = await open({ size: [200, 100] });
    await expect(call('pages.crop', { pageIds: [1], ...args })).rejects.toThrow(error);
  });

  test("for good, takes all that lies outside, and leaves the user's redaction marks unapplied", async () => {
    const document = await open({
      size: [200, 200],
      content: words('Kept', 80, 100) + words('Margin', 5, 5) + words('Beyond', 900, -500),
      entries: '/Annots[<</Subtype/Redact/Rect[70 90 130 120]>><</Subtype/Text/Rect[0 0 20 20]/Contents(Aside)>>]',
    });
    await document.call('pages.crop', { pageIds: [1], margins: { ...NONE, left: 50, bottom: 50 }, removeContent: true });
    const file = await unpacked(document);
    expect(['Kept', 'Margin', 'Beyond', 'Aside', 'Redact'].filter(text => holdsText(file, text))).toEqual(['Kept', 'Redact']);
    expect(await sizes(document)).toEqual([[150, 150]]);
  });

  test('for good, is refused where text behind a broken picture would stay', async () => {
    const { call } = await open({ content: `BI /L 2 ID xxxx ${words('Margin', 5, 5)}` });
    const crop = call('pages.crop', { pageIds: [1], margins: { ...NONE, bottom: 50 }, removeContent: true });
    await expect(crop).rejects.toThrow('Part of page 1 cannot be read');
  });

  test('margins are found in the points of the window', async () => {
    const dot: PageSketch = { size: [200, 100], content: '40 20 20 20 re f' };
    const { call } = await open(dot, { ...dot, entries: '/UserUnit 2' }, {}, { size: [50, 50], content: '0 0 50 50 re f' });
    expect(await call('pages.detectMargins', { pageIds: [1, 2, 3, 4] })).toEqual({
      1: { left: 34, right: 134, top: 54, bottom: 14 },
      2: { left: 74, right: 274, top: 114, bottom: 34 },
      3: null,
      4: NONE,
    });
  });
});

describe('resizing', () => {
  test('a turned page with inherited boxes, a pattern and stamps looks the same at twice the size, also when a stamp goes', async () => {
    const document = await openDocument(engine, tangledPdf());
    const { call, pixels } = document;
    await call('pages.stamp', { spec: { kind: 'watermark', text: 'Old', size: 40, opacity: 1, rotation: 0, behind: true } });
    const { stampId } = await call('pages.stamp', { spec: { kind: 'watermark', text: 'New', opacity: 1, rotation: 30 } });
    const content = async (scale: number) =>
      Buffer.from((await call('core.render', { pageId: 3, scale, annots: false, forms: false })).pixels!);
    const [both, neighbour] = [await content(2), await pixels(4)];
    await call('pages.removeStamps', { ids: [stampId] });
    const older = await content(2);
    await call('core.undo', {});

    await call('pages.resize', { pageIds: [3], size: [360, 560] });
    expect((await sizes(document))[2]).toEqual([360, 560]);
    expect(differing(await content(1), both)).toBe(0);
    expect(differing(await pixels(4), neighbour)).toBe(0);
    await call('pages.removeStamps', { ids: [stampId] });
    expect(differing(await content(1), older)).toBe(0);
  });

  test('pages of several sizes are resized in one step', async () => {
    const document = await open({ size: [100, 200] }, { size: [200, 100] }, { size: [50, 50] });
    await document.call('pages.resize', { pageIds: [1, 2], size: [300, 400], sizeByPage: { 2: [400, 300] } });
    expect(await sizes(document)).toEqual([
      [300, 400],
      [400, 300],
      [50, 50],
    ]);
    await document.call('core.undo', {});
    expect(await sizes(document)).toEqual([
      [100, 200],
      [200, 100],
      [50, 50],
    ]);
  });

  test('content with a stray restore stays centred, and annotations follow it', async () => {
    const entries = '/Annots[<</Subtype/Ink/Rect[10 10 30 30]/InkList[[10 10 30 30 7]]>>]';
    const document = await open({ size: [100, 100], content: `Q ${words('Word', 10, 10)}`, entries });
    await document.call('pages.resize', { pageIds: [1], size: [300, 200], mode: 'centre' });
    await withSecondReader(await document.save(), async saved => {
      expect((await textPieces(saved, 0))[0]!.origin).toEqual([110, 140]);
      const [ink] = await (await saved.getPage(1)).getAnnotations();
      expect([...ink.inkLists[0]]).toEqual([110, 60, 130, 80]);
    });
  });

  test('bookmarks and links lead to the same spot of the content, also those that share a destination', async () => {
    const links = [
      '/Dest/spot',
      '/Dest/spot',
      '/A<</S/GoTo/D[4 0 R/FitR 1 2 3 4]>>',
      '/Dest[0/XYZ null 20 2]',
      '/Dest[6 0 R/FitH 20]',
    ];
    const entries = `/Annots[${links.map(link => `<</Subtype/Link/Rect[0 0 9 9]${link}>>`).join('')}]`;
    const file = pdfOfPages([{ size: [100, 100] }, { entries }], {
      catalog: '/Dests<</spot[4 0 R/XYZ 10 90 0]>>/Outlines 8 0 R',
      objects: ['<</First 9 0 R/Last 9 0 R>>', '<</Title(Top)/Parent 8 0 R/Dest[4 0 R/FitH 100]>>'],
    });
    const { call, save } = await openDocument(engine, file);
    await call('pages.resize', { pageIds: [1], size: [200, 300] });
    const destinations = await withSecondReader(await save(), async saved => [
      await saved.getDestination('spot'),
      (await saved.getOutline())[0]!.dest,
      ...(await (await saved.getPage(2)).getAnnotations()).slice(2).map(link => link.dest),
    ]);
    expect(destinations.map(destination => destination.slice(2))).toEqual([
      [20, 230, 0],
      [250],
      [2, 54, 6, 58],
      [null, 90, 2],
      [20],
    ]);
  });
});

// prettier-ignore
test.each([
  { why: 'a crop',             change: 'crop',   args: { margins: { ...NONE, left: 30, top: 40 } },                      left: 70,  width: 150 },
  { why: 'a permanent crop',   change: 'crop',   args: { margins: { ...NONE, left: 30, top: 40 }, removeContent: true }, left: 70,  width: 150 },
  { why: 'a resize',           change: 'resize', args: { size: [800, 800] },                                             left: 200, width: 300 },
  { why: 'a resize at 1 to 1', change: 'resize', args: { size: [800, 800], mode: 'centre' },                             left: 300, width: 150 },
])('a text box keeps its frame through $why, and is typed into again', async ({ change, args, left, width }) => {
  for (const entries of ['', '/Rotate 90']) {
    const { docId, call } = await open({ size: [400, 400], entries });
    const page = new TextPage(engine, { docId, pageId: 1 });
    await page.commit('One\n\nTwo', { box: { bbox: [100, 100, 250, 150], autoWidth: false }, alignment: 'right' });
    await call(change === 'crop' ? 'pages.crop' : 'pages.resize', { pageIds: [1], ...args } as never);
    const boxes = async () => (await page.paragraphs()).map(({ text, alignment, bbox }) => [text, alignment, Math.round(bbox[0]), Math.round(bbox[2])]);
    expect(await boxes()).toEqual([['One\n\nTwo', 'right', left, left + width]]);
    await page.retype('One\n\nTwo\nThree');
    expect(await boxes()).toEqual([['One\n\nTwo\nThree', 'right', left, left + width]]);
  }
});

describe('sheets', () => {
  // prettier-ignore
  test.each([
    { options: { perSheet: 2 },                                          sheets: 3, size: [842, 595], rows: ['1 2'] },
    { options: { perSheet: 4 },                                          sheets: 2, size: [595, 842], rows: ['1 2', '3 4'] },
    { options: { perSheet: 6, order: 'down', orientation: 'portrait' },  sheets: 1, size: [595, 842], rows: ['1 4', '2 5', '3'] },
  ] as const)('$options', async ({ options, sheets, size, rows }) => {
    const { call } = await openDocument(engine, numberedPages(5));
    const { name, bytes, pageCount } = await call('pages.nup', { ...options, name: 'Book.PDF' });
    expect([name, pageCount]).toEqual([`Book - ${options.perSheet}-up.pdf`, sheets]);
    expect((await sizes(await openDocument(engine, bytes)))[0]).toEqual(size);
    const pieces = (await withSecondReader(bytes, saved => textPieces(saved, 0))).filter(({ text }) => text.trim());
    const heights = [...new Set(pieces.map(({ origin }) => origin[1]))].sort((a, b) => a - b);
    const row = (y: number) => pieces.filter(({ origin }) => origin[1] === y).sort((a, b) => a.origin[0] - b.origin[0]);
    expect(heights.map(y => row(y).map(({ text }) => text.at(-1)).join(' '))).toEqual(rows);
  });

  test.each([
    ['Movie', true],
    ['FileAttachment', true],
    ['Redact', false],
  ])('the picture of a %s is drawn: %s', async (kind, isDrawn) => {
    const entries = `/Annots[<</Subtype/${kind}/Rect[9 9 99 99]/AP<</N 6 0 R>>>>]`;
    const { call } = await openDocument(
      engine,
      pdfOfPages([{ entries }], { objects: [stream('0 0 9 9 re f', '/BBox[0 0 9 9]')] }),
    );
    const sheets = await openDocument(engine, (await call('pages.nup', { perSheet: 4 })).bytes);
    expect((await sheets.pixels(1)).includes(0)).toBe(isDrawn);
  });

  test('hidden layers stay hidden, fields are drawn when asked for, and other pages stay behind', async () => {
    const source = await openDocument(engine, tangledPdf());
    const sheetOf = async (annotations: boolean) =>
      openDocument(
        engine,
        (await source.call('pages.nup', { pageIds: [2], perSheet: 4, sheet: [400, 400], margin: 0, gap: 0, annotations })).bytes,
      );
    const [baked, bare] = [await sheetOf(true), await sheetOf(false)];
    expect((await bare.pixels(1))[4 * (400 * 190 + 10)]).toBe(255);
    expect((await baked.call('core.text', { pageId: 1 })).text).toContain('Ada');
    expect(await unpacked(bare)).not.toMatch(/Ada|of[134]/);
  });
});

test('a page is blank with specks, but not with white text, a note or a drawing', async () => {
  const note = '/Annots[<</Subtype/Text/Rect[0 0 5 5]>>]';
  const { call } = await open(
    {},
    { content: '40 40 24 24 re f' },
    { content: `1 g ${words('White', 9, 9)}` },
    { entries: note },
    { content: '0 0 99 99 re f' },
  );
  const blank = async (args: { maxInk?: number; pageIds?: number[] }) =>
    (await call('pages.findBlank', args)).map(page => page.pageId);
  expect([await blank({}), await blank({ maxInk: 0.001 }), await blank({ pageIds: [2, 3] })]).toEqual([[1, 2], [1], [2]]);
});

test('of scans without text, those that may show handwriting are told from dusty ones', async () => {
  const zigzag = (x: number, y: number, height: number, steps: number) =>
    `${x} ${y} m ${Array.from({ length: steps }, (_, step) => `${x + 5 * step + 5} ${y + (step % 2 ? 0 : height)} l`).join(' ')} S`;
  const pages = {
    signature: zigzag(350, 100, 18, 22),
    pencil: `0.7 G 0.9 w ${[100, 200, 300, 400].map(y => zigzag(60, y, 7, 90)).join(' ')}`,
    dust: '50 60 2 2 re 300 400 3 1 re 420 90 1 1 re f',
    holes: '20 200 17 17 re 20 600 17 17 re f',
    shadow: '0 0 3 842 re 0 838 595 4 re f',
    'page number': '290 30 m 294 38 l 290 38 l S 298 30 m 298 38 l S',
  };
  const { call } = await open(...Object.values(pages).map(content => ({ size: [595, 842] as [number, number], content })));
  const found = await call('pages.findBlank', { maxInk: 0.02 });
  const names = Object.keys(pages);
  expect(found.map(({ index }) => names[index])).toEqual(names);
  expect(found.filter(page => page.hasWriting).map(({ index }) => names[index])).toEqual(['signature', 'pencil']);
});

test.each(['pages.findBlank', 'pages.detectMargins'])('%s tells of every tenth page, and can be cancelled', async method => {
  const { docId } = await openDocument(engine, numberedPages(25));
  const args = { docId, pageIds: Array.from({ length: 25 }, (_, index) => index + 1) };
  const progressOf = (id: number) =>
    engine.messages.flatMap(message => (message.type === 'progress' && message.id === id ? [message.data] : []));
  const whole = engine.send(method, args);
  await whole.reply;
  expect(progressOf(whole.id)).toEqual([10, 20].map(done => ({ done, total: 25 })));

  const cancelled = engine.send(method, args);
  while (progressOf(cancelled.id).length === 0) await new Promise(setImmediate);
  engine.cancel(cancelled.id);
  expect(await cancelled.reply).toMatchObject({ ok: false, error: 'CANCELLED' });
});
