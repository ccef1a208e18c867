import type { PDFDocument } from 'mupdf';
import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { factsOf, type Bookmark } from '../../../../test/support/documentFacts';
import { bookmarkedPdf } from '../../../../test/support/fixtures/bookmarkedPdf';
import { openPdf } from '../../../../test/support/fixtures/contentFixture';
import {
  numberedPages,
  pageObject,
  pdfOfObjects,
  pdfOfPages,
  stream,
  streamThatBreaksOff,
} from '../../../../test/support/fixtures/pdfFile';
import { holdsText, unpackedText } from '../../../../test/support/holdsText';
import { sumForm, sumOverPages } from '../../../../test/support/fixtures/sumForm';
import { tangledPdf } from '../../../../test/support/fixtures/tangledPdf';
import { openDocument, type OpenDocument } from '../../../../test/support/openDocument';
import { withSecondReader } from '../../../../test/support/secondReader';
import { startTestEngine } from '../../../../test/support/testEngine';
import { typeInSecondReader } from '../../../../test/support/typeInSecondReader';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import type { ArgsOf, Method } from '../../../shared/engineOperations';
import { elements, entries, textOf } from '../../base/pdfObjects';
import { PAGE_MODEL } from '../../document/pageModel';

const engine = await startTestEngine();

const open = (bytes: Uint8Array | ArrayBuffer = tangledPdf()) => openDocument(engine, bytes);

/** A hash of each page's pixels. */
async function looks(docId: string): Promise<string[]> {
  const pages = await engine.call('core.pageInfo', { docId });
  const pictures = await Promise.all(pages.map(({ id }) => engine.call('core.render', { docId, pageId: id, scale: 1 })));
  return pictures.map(({ pixels }) => createHash('sha1').update(pixels!).digest('hex'));
}

const titles = (bookmarks: Bookmark[]): string =>
  bookmarks
    .map(({ title, page, children }) => `${title}>${page! + 1}${children.length ? `[${titles(children)}]` : ''}`)
    .join(' ');

/** As pdf.js reads the file. Pages count from 1. */
async function summary(bytes: ArrayBuffer) {
  const { pages, labels, bookmarks } = await withSecondReader(bytes, factsOf);
  return {
    pages: pages.map(({ text }) => /Text of(\d)/.exec(text!)?.[1] ?? '-').join(''),
    labels: labels.join(' '),
    bookmarks: titles(bookmarks),
    links: pages.flatMap(({ links }, index) => links.map(target => `${index + 1}>${target + 1}`)).join(' '),
    fields: pages.flatMap(({ fields }) => fields.map(field => field.name)).join(' '),
  };
}

/** The names and first bytes of all attached files. Fails for one that is still in the file, but not attached any more. */
async function filesIn(bytes: ArrayBuffer): Promise<string[]> {
  const attached = ((await withSecondReader(bytes, document => document.getAttachments())) ?? {}) as Record<
    string,
    { content: Uint8Array }
  >;
  const held = destroyAfter(openPdf(new Uint8Array(bytes)), pdf =>
    Array.from({ length: pdf.countObjects() - 1 }, (_, index) => pdf.newIndirect(index + 1).get('Type')).filter(
      type => type.isName() && type.asName() === 'EmbeddedFile',
    ),
  );
  expect(held).toHaveLength(Object.keys(attached).length);
  return Object.entries(attached)
    .map(([name, { content }]) => `${name}:${content[0]}`)
    .sort();
}

/** Which pages of the tangled file have left anything in these bytes. */
function traces(bytes: ArrayBuffer): string {
  const plain = destroyAfter(openPdf(new Uint8Array(bytes)), pdf =>
    destroyAfter(pdf.saveToBuffer('decompress'), data => Buffer.from(data.asUint8Array())),
  );
  return [1, 2, 3, 4].filter(page => plain.includes(`of${page}`)).join('');
}

/** At 72 pixels an inch, and 8 pixels high. */
function photo(width: number): Uint8Array<ArrayBuffer> {
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, width, 8], false);
  pixmap.setResolution(72, 72);
  return pixmap.asJPEG(90).slice();
}

const [ONE, TWO, THREE, FOUR] = await looks((await open()).docId);

describe('changing the order', () => {
  test('pages keep their look under other parents, labels their places, and links and bookmarks their pages', async () => {
    const { docId, call, save } = await open();
    await call('pages.reverse', {});
    expect(await looks(docId)).toEqual([FOUR, THREE, TWO, ONE]);
    expect(await looks((await open(await save())).docId)).toEqual([FOUR, THREE, TWO, ONE]);
    expect(await summary(await save())).toEqual({
      pages: '4321',
      labels: 'i ii A-1 A-2',
      bookmarks: 'One>4 Part: 2/2>2[Three>2 Four>1]',
      links: '4>2 4>3',
      fields: 'Name Secret Name Signed',
    });
  });

  test('the order that the pages have already is no change', async () => {
    const { call } = await open();
    expect(await call('pages.move', { pageIds: [2], before: 2 })).toMatchObject({ dirty: false, journal: { steps: [] } });
  });

  test('a tree with a branch that has no type is rebuilt', async () => {
    const page = (width: number) => `<</Type/Page/Parent 3 0 R/MediaBox[0 0 ${width} 50]>>`;
    const tree = ['<</Type/Pages/Kids[3 0 R]/Count 2>>', '<</Parent 2 0 R/Kids[4 0 R 5 0 R]/Count 2>>'];
    const { call } = await open(pdfOfObjects(['<</Type/Catalog/Pages 2 0 R>>', ...tree, page(10), page(20)]));
    expect((await call('pages.reverse', {})).pages).toMatchObject([
      { id: 2, width: 20 },
      { id: 1, width: 10 },
    ]);
  });

  test('a page carries a rotation of 0 only against its parent', async () => {
    const { docId, call } = await open();
    await call('pages.rotate', { pageIds: [1], delta: 90 });
    expect((await call('pages.rotate', { pageIds: [1, 3], delta: 270 })).journal.steps).toEqual(['Rotate right', 'Rotate left']);
    expect([0, 2].map(index => engine.context.get(docId).pdf.findPage(index).get('Rotate').valueOf())).toEqual([null, 0]);
  });
});

describe('deleting', () => {
  test('what led to the page is gone or leads on, and nothing of it is saved', async () => {
    const { docId, call, save } = await open();
    expect(traces(await save())).toBe('1234');
    await call('pages.delete', { pageIds: [3] });
    expect(await looks(docId)).toEqual([ONE, TWO, FOUR]);
    expect(traces(await save())).toBe('124');
    expect(await summary(await save())).toEqual({
      pages: '124',
      labels: 'i ii A-1',
      bookmarks: 'One>1 Part: 2/2>3[Four>3]',
      links: '1>2',
      fields: 'Signed Name Name',
    });
    const catalog = engine.context.get(docId).pdf.getTrailer().get('Root');
    expect([catalog.get('OpenAction').isNull(), catalog.get('Names', 'Dests', 'Names').length]).toEqual([true, 0]);
  });

  test('pictures that were captured with a web page, and the source of its formulas, go with it', async () => {
    const first = pageObject(3);
    const picture = (data: string) => stream(data, '/Subtype/Image/Width 6/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
    const page = (xobject: number) => ({ content: '/X Do', resources: `/XObject<</X ${xobject} 0 R>>` });
    const record = (kind: string, made: number) => `<</Type/SpiderContentSet/S/${kind}/O[${made} 0 R]>>`;
    const urls = ['(a/kept)', '(b/secret)', '(c/Secret)', '(d/shared)']
      .map((url, at) => `${url} ${first + 3 + at} 0 R`)
      .join(' ');
    const tag = (index: number, file: number) => `<</S/Formula/Pg ${pageObject(index)} 0 R/K 0/AF[${file} 0 R]>>`;
    const both = { content: '/X Do /Y Do', resources: `/XObject<</X ${first + 1} 0 R/Y ${first + 2} 0 R>>` };
    const file = pdfOfPages([page(first), both, page(first + 2)], {
      catalog: `/Names<</URLS<</Names[${urls}]>>>>/StructTreeRoot<</K[${tag(0, first + 7)}${tag(1, first + 8)}]>>`,
      objects: [
        picture('Public'),
        picture('Secret'),
        picture('Shared'),
        record('SIS', first),
        record('SIS', first + 1),
        record('SPS', pageObject(1)),
        record('SIS', first + 2),
        `<</Type/Filespec/EF<</F ${first + 9} 0 R>>>>`,
        `<</Type/Filespec/EF<</F ${first + 10} 0 R>>>>`,
        stream('open source'),
        stream('secret source'),
      ],
    });
    const { call, save } = await openDocument(engine, file);
    await call('pages.delete', { pageIds: [2] });
    const saved = unpackedText(await save());
    expect(['Public', 'Shared', 'a/kept', 'd/shared', 'open source'].filter(text => !holdsText(saved, text))).toEqual([]);
    expect(['Secret', 'secret'].filter(text => holdsText(saved, text))).toEqual([]);
  });

  test('a field goes with its last widget', async () => {
    const { docId, call } = await open();
    const form = () =>
      ['Fields', 'CO'].map(key => engine.context.get(docId).pdf.getTrailer().get('Root', 'AcroForm', key).length);
    await call('pages.delete', { pageIds: [2] });
    expect(form()).toEqual([3, 1]);
    await call('pages.delete', { pageIds: [4] });
    expect(form()).toEqual([2, 0]);
  });

  test('XFA data, which repeat the values of deleted fields, go with them', async () => {
    const file = pdfOfPages([{ entries: '/Annots[8 0 R]' }, {}], {
      catalog: '/AcroForm<</Fields[8 0 R]/XFA 9 0 R>>',
      objects: ['<</Subtype/Widget/FT/Tx/T(a)/V(Value of1)/Rect[0 0 9 9]>>', stream('<a>Value of1</a>')],
    });
    const { call, save } = await open(file);
    await call('pages.delete', { pageIds: [1] });
    expect(traces(await save())).toBe('');
  });

  test('an annotation that another page lists, too, stays', async () => {
    const page = { entries: '/Annots[8 0 R]' };
    const { call, save } = await open(pdfOfPages([page, page], { objects: ['<</Subtype/Text/Rect[0 0 9 9]/Contents(Both)>>'] }));
    await call('pages.delete', { pageIds: [1] });
    expect((await withSecondReader(await save(), factsOf)).pages[0]!.comments).toEqual(['Both']);
  });
});

describe('new files', () => {
  test('each extracted page looks as it did, and brings nothing of the others', async () => {
    const { files } = await (await open()).call('pages.extract', { pageIds: [4, 3, 2, 1], each: true, baseName: 'Report.PDF' });
    expect(files.map(file => `${file.name}: ${traces(file.bytes)}`)).toEqual(
      [1, 2, 3, 4].map(page => `Report - page ${page}.pdf: ${page}`),
    );
    const pictures = await Promise.all(files.map(async file => looks((await open(file.bytes)).docId)));
    expect(pictures.flat()).toEqual([ONE, TWO, THREE, FOUR]);
  });

  test('extracted pages keep their labels, bookmarks, links and fields, and a signature only as a picture', async () => {
    const { files } = await (await open()).call('pages.extract', { pageIds: [1, 2, 4] });
    expect(await summary(files[0]!.bytes)).toEqual({
      pages: '124',
      labels: 'i ii A-2',
      bookmarks: 'One>1 Part: 2/2>3[Four>3]',
      links: '1>2',
      fields: 'Name Name',
    });
  });

  test('a layer that is not printed stays so in every new file', async () => {
    const layers = ['Draft', 'Price'].map(name => `<</Type/OCG/Name(${name})/Usage<</Print<</PrintState/OFF>>>>>>`);
    const page = (layer: number) => ({ content: '/L BDC EMC', resources: `/Properties<</L ${layer} 0 R>>` });
    const rule = '<</Event/Print/Category[/Print]/OCGs[8 0 R 9 0 R]>>';
    const bytes = pdfOfPages([page(8), page(9)], {
      objects: layers,
      catalog: `/OCProperties<</OCGs[8 0 R 9 0 R]/D<</AS[${rule}]>>>>`,
    });
    const { call } = await open(bytes);
    const { files } = await call('pages.extract', { pageIds: [2] });
    const combined = await call('pages.combine', { sources: [{ useOpenDocument: true }, { bytes, pages: '1' }] });
    const notPrinted = (file: ArrayBuffer) =>
      destroyAfter(openPdf(new Uint8Array(file)), pdf =>
        elements(pdf.getTrailer().get('Root', 'OCProperties', 'D', 'AS')).map(rule => [
          rule.get('Event').asName(),
          rule.get('Category', 0).asName(),
          ...elements(rule.get('OCGs')).map(layer => textOf(layer.get('Name'))),
        ]),
      );
    expect(notPrinted(files[0]!.bytes)).toEqual([['Print', 'Print', 'Price']]);
    expect(notPrinted(combined.bytes)).toEqual([
      ['Print', 'Print', 'Draft', 'Price'],
      ['Print', 'Print', 'Draft'],
    ]);
  });

  test('combined files get a bookmark each, and fields of one name are told apart', async () => {
    const sources = [
      { useOpenDocument: true, pages: [3], name: 'Open.pdf' },
      { bytes: tangledPdf(), pages: '3-1' },
    ];
    const { bytes } = await (await open()).call('pages.combine', { sources, labels: true });
    expect(await summary(bytes)).toEqual({
      pages: '4321',
      labels: 'A-2 A-1 ii i',
      bookmarks: 'Open>1[Part: 2/2>1[Four>1]] Document>2[One>4 Part: 2/2>2[Three>2]]',
      links: '4>2 4>3',
      fields: 'Name Secret Name_2',
    });
  });

  describe('of a month of invoices, each with its data', async () => {
    const invoice = async (mark: number, pages: number) => {
      const { call, save } = await open(numberedPages(pages));
      await call('attachments.add', { name: 'invoice.xml', bytes: Uint8Array.of(mark).buffer });
      return { bytes: await save() };
    };
    const invoices = [await invoice(1, 1), await invoice(2, 2), await invoice(3, 1)];
    const { bytes: month } = await (await open()).call('pages.combine', { sources: [...invoices, { bytes: numberedPages(1) }] });
    const extracted = async ({ call }: OpenDocument, ...pageIds: number[]) =>
      (await call('pages.extract', { pageIds })).files[0]!.bytes;
    const changed = async <M extends Method>(document: OpenDocument, method: M, args: Omit<ArgsOf<M>, 'docId'>) => {
      await document.call(method, args);
      return document.save();
    };

    // prettier-ignore
    test.each<{ why: string; make(month: OpenDocument): Promise<ArrayBuffer>; files: string }>([
      { why: 'all are there',                        make: month => month.save(), files: 'invoice.xml:1 invoice (2).xml:2 invoice (3).xml:3' },
      { why: 'one goes with its pages',              make: month => changed(month, 'pages.delete', { pageIds: [2, 3] }), files: 'invoice.xml:1 invoice (3).xml:3' },
      { why: 'one stays while a page of it does',    make: month => changed(month, 'pages.delete', { pageIds: [1, 2, 4] }), files: 'invoice (2).xml:2' },
      { why: 'a duplicate keeps it',                 make: async month => (await changed(month, 'pages.duplicate', { pageIds: [4] }), changed(month, 'pages.delete', { pageIds: [1, 2, 3, 4] })), files: 'invoice (3).xml:3' },
      { why: 'an extracted invoice has its own name', make: month => extracted(month, 2, 3), files: 'invoice.xml:2' },
      { why: 'half of an invoice has none',          make: month => extracted(month, 2, 4), files: 'invoice.xml:3' },
      { why: 'also as a new PDF',                    make: async month => (await month.call('export.extractPages', { pageIds: [4] })).bytes, files: 'invoice.xml:3' },
      { why: 'a page in its place brings its own',   make: month => changed(month, 'pages.replace', { pageIds: [1], source: invoices[2]! }), files: 'invoice (2).xml:2 invoice (3).xml:3 invoice (4).xml:3' },
      { why: 'one deleted by hand is gone',          make: month => changed(month, 'attachments.remove', { id: 'doc:invoice.xml' }), files: 'invoice (2).xml:2 invoice (3).xml:3' },
      { why: 'one that is cut out returns',          make: async month => {
        const { files } = await month.call('pages.extract', { pageIds: [1], cut: true });
        await month.call('pages.delete', { pageIds: [1] });
        return changed(month, 'pages.insertFrom', { at: 0, sources: [{ bytes: files[0]!.bytes }], returning: true });
      }, files: 'invoice (2).xml:2 invoice (3).xml:3 invoice.xml:1' },
    ])('$why', async ({ make, files }) => {
      expect(await filesIn(await make(await open(month)))).toEqual(files.split(/ (?!\()/).sort());
    });

    test('inserted invoices bring theirs, and the first takes its own away', async () => {
      const document = await open(invoices[0]!.bytes);
      await document.call('pages.insertFrom', { at: 1, sources: invoices.slice(1) });
      expect((await document.call('pages.delete', { pageIds: [1] })).removedFiles).toEqual(['invoice.xml']);
      expect(await filesIn(await document.save())).toHaveLength(2);
      await document.call('core.undo', {});
      expect(await filesIn(await document.save())).toHaveLength(3);
    });
  });

  describe('what a document says of itself', () => {
    const printed = (condition: string, inks: number) =>
      pdfOfPages([{ text: 'One' }, { text: 'Two' }], {
        catalog: `/OutputIntents[<</OutputConditionIdentifier(${condition})/DestOutputProfile ${pageObject(2)} 0 R>>]/Metadata ${pageObject(2) + 1} 0 R`,
        objects: [stream('x'.repeat(4000), `/N ${inks}`), stream('<pdfaid:conformance>A</pdfaid:conformance>')],
      });
    const leaflet = printed('FOGRA39', 4);
    const claimsIn = (bytes: ArrayBuffer) =>
      destroyAfter(openPdf(new Uint8Array(bytes)), pdf => {
        const catalog = pdf.getTrailer().get('Root');
        const metadata = catalog.get('Metadata');
        return [
          ...elements(catalog.get('OutputIntents')).map(intent => textOf(intent.get('OutputConditionIdentifier'))),
          ...(metadata.isStream() ? [metadata.readStream().asString()] : []),
        ].join(' ');
      });

    // prettier-ignore
    test.each([
      { why: 'one page tells how its inks look', with: undefined, claims: 'FOGRA39' },
      { why: 'so do files that are printed alike', with: leaflet, claims: 'FOGRA39' },
      { why: 'and those that are not printed', with: printed('sRGB', 3), claims: 'FOGRA39' },
      { why: 'but for others it would be wrong', with: printed('SWOP', 4), claims: '' },
    ])('$why', async ({ with: other, claims }) => {
      const { call } = await open(leaflet);
      const file = other
        ? await call('pages.combine', { sources: [{ bytes: other }, { useOpenDocument: true }] })
        : (await call('pages.extract', { pageIds: [1] })).files[0]!;
      expect(claimsIn(file.bytes)).toBe(claims);
    });

    test('small parts have no room for that', async () => {
      const { call } = await open(leaflet);
      const partsOf = async (maxBytes: number) => (await call('pages.split', { mode: 'size', maxBytes })).files;
      expect([...(await partsOf(10_000)), ...(await partsOf(20_000))].map(({ bytes }) => claimsIn(bytes))).toEqual([
        '',
        'FOGRA39',
      ]);
    });

    test('an invoice with its data tells of their kind, and not of tags that it has no more', async () => {
      const { call } = await open(leaflet);
      await call('attachments.add', { name: 'invoice.xml', bytes: Uint8Array.of(1).buffer });
      const { files } = await call('pages.extract', { pageIds: [1, 2] });
      expect(claimsIn(files[0]!.bytes)).toBe('FOGRA39 <pdfaid:conformance>U</pdfaid:conformance>');
    });
  });

  test('a page that names its own resources as its parent keeps its fonts', async () => {
    const own = `${pageObject(2)} 0 R`;
    const pages = [{ text: 'Kept', entries: `/Parent ${own}/Resources ${own}` }, { text: 'Other' }];
    const { call } = await open(pdfOfPages(pages, { objects: ['<</Font<</F1 3 0 R>>>>'] }));
    const { files } = await call('pages.extract', { pageIds: [1] });
    const font = destroyAfter(openPdf(new Uint8Array(files[0]!.bytes)), pdf =>
      pdf.findPage(0).get('Resources', 'Font', 'F1', 'BaseFont').asName(),
    );
    expect(font).toBe('Helvetica');
  });

  test.each([
    { options: { mode: 'every', every: 3.5 }, parts: 'A - part 1.pdf 1-3, A - part 2.pdf 4-4' },
    { options: { mode: 'before', before: [1, 2, 2, 99] }, parts: 'A - part 1.pdf 1-1, A - part 2.pdf 2-4' },
    { options: { mode: 'bookmarks' }, parts: 'One.pdf 1-2, Part 22.pdf 3-4' },
  ] as { options: Omit<ArgsOf<'pages.split'>, 'docId'>; parts: string }[])(
    'a split by $options.mode',
    async ({ options, parts }) => {
      const plan = await (await open()).call('pages.splitPlan', { ...options, baseName: 'A.pdf' });
      expect(plan.map(({ name, first, last }) => `${name} ${first}-${last}`).join(', ')).toBe(parts);
    },
  );

  describe('a split by size', () => {
    // Nothing that could be packed smaller.
    const picture = (bytes: number) => {
      const data = createHash('shake256', { outputLength: bytes }).update('x').digest().toString('latin1');
      return stream(data, `/Subtype/Image/Width ${bytes}/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray`);
    };
    const partsOf = async (bytes: Uint8Array, maxBytes: number) => {
      const { call } = await open(bytes);
      const plan = await call('pages.splitPlan', { mode: 'size', maxBytes });
      const { files } = await call('pages.split', { mode: 'size', maxBytes });
      return files.map(({ pageCount, oversize = false }, part) => [pageCount, plan[part]!.oversize ?? false, oversize]);
    };

    test('counts what each page draws of shared resources, once in a part', async () => {
      const pages = ['A', 'A', 'B', 'C'].map(name => ({
        content: `/${name} Do`,
        resources: '/XObject<</A 12 0 R/B 13 0 R/C 14 0 R>>',
      }));
      expect(await partsOf(pdfOfPages(pages, { objects: [6000, 6000, 20_000].map(picture) }), 10_000)).toEqual([
        [2, false, false],
        [1, false, false],
        [1, true, true],
      ]);
    });

    test("counts the form's fonts for a part with fields, and an attached file for the part that it comes with", async () => {
      const field = '/Annots[<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]>>]';
      const own = `/AF[${pageObject(4) + 1} 0 R]`;
      const pages = [{ entries: field }, { entries: field }, {}, { entries: own }];
      const form = `/AcroForm<</Fields[]/DR<</Font<</Big<</Type/Font/Subtype/Type3/CharProcs<</a ${pageObject(4)} 0 R>>>>>>>>>>`;
      const objects = [picture(12_000), `<</Type/Filespec/F(a)/EF<</F ${pageObject(4) + 2} 0 R>>>>`, picture(12_000)];
      expect(await partsOf(pdfOfPages(pages, { catalog: form, objects }), 17_000)).toEqual([
        [3, false, false],
        [1, false, false],
      ]);
    });
  });

  test('a split can be cancelled', async () => {
    const { docId } = await open(numberedPages(40));
    const { id, reply } = engine.send('pages.split', { docId, mode: 'every', every: 1 });
    await expect
      .poll(() => engine.messages.some(message => message.type === 'progress' && message.id === id), { interval: 0 })
      .toBe(true);
    engine.cancel(id);
    expect(await reply).toMatchObject({ ok: false, error: 'CANCELLED' });
  });
});

describe('bringing pages in', () => {
  test('inserted pages take nothing from their new parents, and their hidden layers stay hidden', async () => {
    const { docId, call, save } = await open();
    const result = await call('pages.insertFrom', {
      at: 3,
      sources: [{ bytes: tangledPdf(), pages: '1-2', name: 'B.pdf' }],
      bookmarks: true,
    });
    const renamedFields = [['Name', 'Name_2']];
    expect(result).toMatchObject({ inserted: [5, 6], changedPages: [5, 6], renamedFields, droppedLinks: 1 });
    expect(await looks(docId)).toEqual([ONE, TWO, THREE, ONE, TWO, FOUR]);
    expect(await looks((await open(await save())).docId)).toEqual([ONE, TWO, THREE, ONE, TWO, FOUR]);
    expect(await summary(await save())).toMatchObject({
      labels: 'i ii A-1 A-2 A-3 A-4',
      bookmarks: 'One>1 Part: 2/2>3[Three>3 Four>6] B>4[One>4]',
      links: '1>3 1>2 4>5',
    });
  });

  /** Without an undo, as when something else was done in between. */
  async function cutAndReturn({ call }: OpenDocument, pageIds: number[], at: number) {
    const { files } = await call('pages.extract', { pageIds, cut: true });
    await call('pages.delete', { pageIds });
    return call('pages.insertFrom', { at, sources: [{ bytes: files[0]!.bytes }], returning: true });
  }

  test.each([
    { cut: [1, 3], at: 1, pages: '2134', bookmarks: 'One>2 Part: 2/2>3[Three>3 Four>4]', links: '2>3 2>1' },
    { cut: [2], at: 1, pages: '1234', bookmarks: 'One>1 Part: 2/2>3[Three>3 Four>4]', links: '1>3 1>2' },
    { cut: [3, 4], at: 2, pages: '1234', bookmarks: 'One>1 Part: 2/2>3[Three>3 Four>4]', links: '1>2 1>3' },
  ])('what ties the pages $cut to the others returns with them', async ({ cut: pageIds, at, ...expected }) => {
    const document = await open();
    const { docId, call, save } = document;
    expect((await cutAndReturn(document, pageIds, at)).renamedFields).toEqual([]);
    expect(await summary(await save())).toMatchObject(expected);
    const fields = engine.context.get(docId).pdf.getTrailer().get('Root', 'AcroForm', 'Fields');
    expect(elements(fields).flatMap(field => (textOf(field.get('T')) === 'Name' ? field.get('Kids').length : []))).toEqual([2]);
    expect((await call('layers.list', {})).map(layer => layer.name).sort()).toEqual(['Hidden', 'Shown']);
  });

  test.each([{ cut: [1] }, { cut: [2] }, { cut: [1, 2] }])(
    'a bookmark with others inside is there once, and leads to its own page, after the pages $cut return',
    async ({ cut }) => {
      const [first, second] = ['First', 'Second'].map((title, page) => ({ title, page }));
      const document = await open(bookmarkedPdf([{ title: 'Chapter', page: 0, children: [first!, second!] }]));
      const before = (await summary(await document.save())).bookmarks;
      await cutAndReturn(document, cut, cut[0]! - 1);
      expect((await summary(await document.save())).bookmarks).toBe(before);
    },
  );

  test('pages return to their own layers, also where several have one name', async () => {
    const layer = '<</Type/OCG/Name(Draft)>>';
    const [one, two] = [pageObject(2), pageObject(2) + 1];
    const pages = [one, two].map(number => ({
      text: 'Text',
      resources: `/Properties<</L ${number} 0 R>>`,
      content: '/OC/L BDC EMC',
    }));
    const catalog = `/OCProperties<</OCGs[${one} 0 R ${two} 0 R]/D<<>>>>`;
    const document = await open(pdfOfPages(pages, { catalog, objects: [layer, layer] }));
    await cutAndReturn(document, [2], 1);
    const { pdf } = engine.context.get(document.docId);
    expect(pdf.findPage(1).get('Resources', 'Properties', 'L').asIndirect()).toBe(two);
    expect(await document.call('layers.list', {})).toHaveLength(2);
  });

  test('a field that was filled in while one of its pages was cut keeps that page out of it', async () => {
    const { call } = await open();
    const { files } = await call('pages.extract', { pageIds: [4], cut: true });
    await call('pages.delete', { pageIds: [4] });
    await call('forms.setValue', { pageId: 2, id: 25, value: 'Bob' });
    const result = await call('pages.insertFrom', { at: 3, sources: [{ bytes: files[0]!.bytes }], returning: true });
    expect(result.renamedFields).toEqual([['Name', 'Name_2']]);
  });

  test('fields that share a name, and so their value, still do when their page is copied', async () => {
    const field = '<</Type/Annot/Subtype/Widget/FT/Tx/T(Total)/Rect[9 9 99 29]>>';
    const [one, two] = [pageObject(1), pageObject(1) + 1];
    const bytes = pdfOfPages([{ entries: `/Annots[${one} 0 R ${two} 0 R]` }], {
      catalog: `/AcroForm<</Fields[${one} 0 R ${two} 0 R]>>`,
      objects: [field, field],
    });
    const { call } = await open(bytes);
    await call('pages.duplicate', { pageIds: [1] });
    const { widgets } = await call('forms.list', {});
    expect(widgets.map(({ name }) => name)).toEqual(['Total', 'Total', 'Total_2', 'Total_2']);
  });

  test('a duplicate has content and fields of its own, and links to where the original does', async () => {
    const { docId, call, save } = await open();
    await call('pages.duplicate', { pageIds: [3, 1], at: 0 });
    expect(await looks(docId)).toEqual([ONE, THREE, ONE, TWO, THREE, FOUR]);
    expect(await summary(await save())).toMatchObject({
      links: '1>5 1>4 3>5 3>4',
      fields: 'Signed_2 Secret_2 Signed Name Secret Name',
    });
    const { pdf } = engine.context.get(docId);
    expect(pdf.findPage(0).get('Contents').asIndirect()).not.toBe(pdf.findPage(2).get('Contents').asIndirect());
    expect(pdf.findPage(1).get('Annots', 0, 'Parent').asIndirect()).toBe(pdf.findPage(1).get('Annots', 1).asIndirect());
  });

  test("a widget that only its field's kids tell of keeps that field, and the font of its own form", async () => {
    const objects = ['<</FT/Tx/T(Town)/Kids[7 0 R]>>', '<</Subtype/Widget/Rect[0 0 90 20]>>'];
    const bytes = pdfOfPages([{ entries: '/Annots[7 0 R]' }], { catalog: '/AcroForm<</Fields[6 0 R]/DA(/Cour 7 Tf)>>', objects });
    const { docId, call } = await open();
    await call('pages.insertFrom', { at: 0, sources: [{ bytes }] });
    const widget = engine.context.get(docId).pdf.findPage(0).get('Annots', 0);
    expect(['T', 'DA'].map(key => widget.getInheritable(key).asString())).toEqual(['Town', '/Cour 7 Tf']);
  });

  test('a field keeps its font where that of another form has the same name', async () => {
    const formIn = (font: string) => {
      const fonts = `/DR<</Font<</F2<</Type/Font/Subtype/Type1/BaseFont/${font}>>>>>>`;
      const field = `<</Type/Annot/Subtype/Widget/FT/Tx/T(${font})/Rect[9 9 99 29]${fonts}>>`;
      const catalog = `/AcroForm<</DA(/F2 9 Tf)${fonts}/Fields[${pageObject(1)} 0 R]>>`;
      return pdfOfPages([{ entries: `/Annots[${pageObject(1)} 0 R]` }], { catalog, objects: [field] });
    };
    const fonts = ['Courier', 'Times-Roman', 'Courier'];
    const { call } = await open();
    const { bytes } = await call('pages.combine', { sources: fonts.map(font => ({ bytes: formIn(font) })) });
    const { pdf } = engine.context.get((await engine.open(bytes)).docId);
    const fontsIn = [0, 1, 2].map(index => {
      const widget = pdf.findPage(index).get('Annots', 0);
      const name = /\/(\w+) 9 Tf/.exec(widget.getInheritable('DA').asString())![1]!;
      const places = [widget, pdf.getTrailer().get('Root', 'AcroForm')].map(place => place.get('DR', 'Font', name, 'BaseFont'));
      return places.filter(font => !font.isNull()).map(font => font.asName());
    });
    expect(fontsIn).toEqual([['Courier', 'Courier'], ['Times-Roman'], ['Courier', 'Courier']]);
  });

  test('pages whose fonts have no type, or are missing in their file, can be changed once they are in', async () => {
    const objects = ['<</Subtype/Type1/BaseFont/Courier>>', 'null'];
    const content = 'BT /F2 9 Tf (a) Tj /F3 9 Tf (b) Tj /X Do ET';
    const bytes = pdfOfPages([{ content, resources: '/Font<</F2 6 0 R/F3 7 0 R>>/XObject<</X 7 0 R>>' }], { objects });
    const { call } = await open();
    const { inserted } = await call('pages.insertFrom', { at: 0, sources: [{ bytes }] });
    expect((await call('pages.rotate', { pageIds: inserted!, delta: 90 })).journal.steps).toHaveLength(2);
  });

  describe('two copies of one form have sums, buttons and groups of their own', () => {
    type Form = Awaited<ReturnType<typeof open>>;
    test.each<[string, (form: Form) => Promise<ArrayBuffer>]>([
      [
        'combined',
        async ({ call }) => (await call('pages.combine', { sources: [{ useOpenDocument: true }, { bytes: sumForm() }] })).bytes,
      ],
      [
        'from one file, twice',
        async ({ call }) => (await call('pages.combine', { sources: [{ bytes: sumForm(), pages: '1, 1' }] })).bytes,
      ],
      ['duplicated', ({ call, save }) => call('pages.duplicate', { pageIds: [1] }).then(save)],
      ['inserted', ({ call, save }) => call('pages.insertFrom', { at: 1, sources: [{ bytes: sumForm() }] }).then(save)],
    ])('%s', async (_how, make) => {
      const bytes = await make(await open(sumForm()));
      const typed = [
        ['one', '5'],
        ['one_2', '30'],
      ] as [string, string][];
      expect(await withSecondReader(bytes, form => typeInSecondReader(form, typed))).toMatchObject({
        total: '7',
        double: '14',
        total_2: '32',
        double_2: '64',
      });
      const cleared = destroyAfter(openPdf(new Uint8Array(bytes)), pdf =>
        [0, 1].map(index => {
          const action = pdf.findPage(index).get('Annots', 4, 'A');
          return [action, action.get('Next')].map(list =>
            elements(list.get('Fields'))
              .map(field => textOf(field.isString() ? field : field.get('T')))
              .join(' '),
          );
        }),
      );
      expect(cleared).toEqual([
        ['one two', expect.stringMatching(/^double total one two clear Way\S*$/)],
        ['one_2 two_2', 'double_2 total_2 one_2 two_2 clear_2 Way_2'],
      ]);
      const { pages } = await withSecondReader(bytes, factsOf);
      expect(pages[1]!.fields.slice(-2)).toMatchObject([
        { name: 'Way_2', value: 'Post' },
        { name: 'Way_2', value: 'Post' },
      ]);
    });
  });

  test('a total keeps its value without the pages that it sums up, and counts on once they are there', async () => {
    const sumsIn = (bytes: ArrayBuffer, ...typed: [string, string][]) =>
      withSecondReader(bytes, form => typeInSecondReader(form, typed));
    const { call, save } = await open(sumOverPages());
    const [first, second] = (await call('pages.extract', { pageIds: [1, 2], each: true })).files.map(({ bytes }) => ({ bytes }));
    expect(await sumsIn(second!.bytes, ['two', '9'])).toMatchObject({ total: '3' });
    const { bytes } = await call('pages.combine', { sources: [first!, second!] });
    expect(await sumsIn(bytes, ['two', '9'])).toMatchObject({ total: '10' });

    await call('pages.insertFrom', { at: 2, sources: [{ bytes: sumOverPages(), pages: '2' }] });
    expect(await sumsIn(await save(), ['one', '9'])).toMatchObject({ total: '11', total_2: '3' });
    await call('pages.insertFrom', { at: 2, sources: [{ bytes: sumOverPages(), pages: '1' }] });
    expect(await sumsIn(await save(), ['one', '9'], ['one_2', '5'])).toMatchObject({ total: '11', total_2: '7' });
  });

  test("a form's newer version takes its place with the same names", async () => {
    const { call, save } = await open(sumForm());
    await call('pages.insertBlank', { at: 1 });
    expect(await call('pages.replace', { pageIds: [1], source: { bytes: sumForm() } })).toMatchObject({ renamedFields: [] });
    expect(await withSecondReader(await save(), form => typeInSecondReader(form, [['one', '5']]))).toMatchObject({
      total: '7',
      double: '14',
    });
  });

  test('a replaced page goes on working with the rest of its form', async () => {
    const { docId, call, save } = await open(sumOverPages());
    await call('pages.replace', { pageIds: [2], source: { bytes: sumOverPages(), pages: '2' } });
    expect(await withSecondReader(await save(), form => typeInSecondReader(form, [['one', '9']]))).toMatchObject({ total: '11' });
    const cleared = engine.context.get(docId).pdf.findPage(1).get('Annots', 2, 'A', 'Fields');
    expect(elements(cleared).map(textOf)).toEqual(['two', 'total', 'clear', 'one']);
  });

  test('what led to replaced pages leads to their replacement', async () => {
    const { call, save } = await open();
    await call('pages.replace', { pageIds: [3, 2], source: { bytes: numberedPages(1) } });
    expect(traces(await save())).toBe('14');
    expect(await summary(await save())).toEqual({
      pages: '1-4',
      labels: 'i ii iii',
      bookmarks: 'One>1 Part: 2/2>2[Three>2 Four>3]',
      links: '1>2 1>2',
      fields: 'Signed Name',
    });
  });

  test("a blank page has the size of the page before it, in the window's points", async () => {
    const { call } = await open(pdfOfPages([{ size: [100, 200], entries: '/UserUnit 2/Rotate 90/CropBox[0 0 50 50]' }]));
    expect((await call('pages.insertBlank', { at: 50 })).pages[1]).toMatchObject({ width: 200, height: 400, rotation: 0 });
    expect(await call('pages.boxes', { pageIds: [1] })).toEqual([
      { id: 1, index: 0, label: '1', rotation: 90, mediaBox: [0, 0, 200, 400], cropBox: [0, 0, 100, 100] },
    ]);
  });

  test.each([
    { pixels: 100, fitTo: [50, 80] as [number, number], size: { width: 50, height: 80 }, picture: [0, 38, 50, 42] },
    { pixels: 595, fitTo: undefined, size: { width: 595, height: 8 }, picture: [0, 0, 595, 8] },
    { pixels: 1190, fitTo: undefined, size: { width: 595, height: 842 }, picture: [0, 419, 595, 423] },
  ])('amid A4, a picture $pixels pixels wide becomes a page of $size', async ({ pixels, fitTo, size, picture }) => {
    const { docId, call } = await open(numberedPages(1));
    const { pages } = await call('pages.insertFrom', { at: 0, sources: [{ bytes: photo(pixels), fitTo }] });
    expect(pages[0]).toMatchObject(size);
    expect(engine.context.reading(docId, 0, PAGE_MODEL).objects.map(object => object.bbox)).toEqual([picture]);
  });

  test('photos keep their size among themselves, and take that of a page which is combined with them', async () => {
    const { call } = await open();
    const sizesOf = async (...files: Uint8Array<ArrayBuffer>[]) => {
      const { bytes } = await call('pages.combine', { sources: files.map(bytes => ({ bytes })) });
      return (await withSecondReader(bytes, factsOf)).pages.map(page => page.size.join(' × '));
    };
    expect(await sizesOf(photo(1190), photo(28_800))).toEqual(['1190 × 8', '14400 × 4']);
    const sheet = pdfOfPages([{ size: [300, 200], entries: '/Rotate 90' }]);
    expect(await sizesOf(photo(1190), sheet, photo(100), photo(900))).toEqual(['200 × 300', '200 × 300', '100 × 8', '200 × 300']);
  });
});

test('labels are set, and removed', async () => {
  const { call, save } = await open();
  await call('pages.setLabels', { ranges: [{ start: 1, style: 'A', prefix: '§ ', first: 26 }] });
  expect((await call('pages.getLabels', {})).labels).toEqual(['1', '§ Z', '§ AA', '§ BB']);
  expect((await withSecondReader(await save(), factsOf)).labels.slice(1)).toEqual(['§ Z', '§ AA', '§ BB']);
  await call('pages.setLabels', { ranges: [] });
  expect((await call('pages.getLabels', {})).ranges).toBeNull();
});

const ALL = [1, 2, 3, 4];
const locked = destroyAfter(openPdf(numberedPages(1)), pdf =>
  pdf.saveToBuffer('encrypt=aes-128,user-password=a').asUint8Array().slice(),
);

// prettier-ignore
test.each<[Method, object, string]>([
  ['pages.delete',      { pageIds: [] },                      'Select at least one page.'],
  ['pages.delete',      { pageIds: [2, 2] },                  'The same page was selected twice.'],
  ['pages.delete',      { pageIds: ALL },                     'A document must keep at least one page.'],
  ['pages.extract',     { pageIds: ALL, deleteAfter: true },  'Extract without deleting, or keep one page.'],
  ['pages.rotate',      { pageIds: [1], delta: 45 },          'Pages rotate in steps of 90 degrees.'],
  ['pages.move',        { pageIds: [1], before: 5 },          'Drop position is outside this document.'],
  ['pages.duplicate',   { pageIds: [1], at: -1 },             'Insert position is outside this document.'],
  ['pages.reorder',     { order: [1, 2] },                    'A reorder must list every page once.'],
  ['pages.interleave',  { splitAt: 4 },                       'Choose where the back sides start.'],
  ['pages.insertBlank', { at: 0, count: 1001 },               'Insert between 1 and 1000 blank pages.'],
  ['pages.insertBlank', { at: 0, size: [2.9, 50] },           'Page size must be between 3 and 14,400 points.'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: numberedPages(1), pages: 'even' }] },  'No pages to insert.'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: numberedPages(1), pages: [1] }] },     'A source page is outside the file.'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: numberedPages(1) }, { bytes: locked, name: 'b.pdf' }] }, 'b.pdf: This PDF is password protected.'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: numberedPages(1), name: 'b.pdf', pages: '4' }] }, 'b.pdf: Page 4 is outside this document (1-1).'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: new TextEncoder().encode('%PDF-1.7 nothing'), name: 'b.pdf' }] }, 'b.pdf is damaged and its pages cannot be read.'],
  ['pages.insertFrom',  { at: 0, sources: [{ bytes: new TextEncoder().encode('Hello') }] }, 'This file is not a PDF.'],
  ['pages.replace',     { pageIds: [1, 3], source: {} },      'Replace works on a continuous run of pages.'],
  ['pages.combine',     { sources: [{ bytes: numberedPages(4), name: 'b.pdf', pages: '4' }, { bytes: numberedPages(1), name: 'b.pdf', pages: '4' }] }, 'b.pdf (file 2): Page 4 is outside this document (1-1).'],
  ['pages.combine',     { sources: [] },                      'Add files to combine.'],
  ['pages.split',       { mode: 'size', maxBytes: 9999 },     'Choose a file size of at least 10 KB.'],
  ['pages.split',       { mode: 'before', before: [1] },      'Choose at least one page to split before'],
])('%s refuses, and changes nothing (%#)', async (method, args, sentence) => {
  const { call } = await open();
  await expect(call(method, args)).rejects.toThrow(sentence);
  expect(await call('core.history', {})).toMatchObject({ dirty: false, pageCount: 4 });
});

describe('of two forms, readers draw the fields of one', () => {
  const form = (more: string, field: string) =>
    pdfOfPages([{ entries: `/Annots[${pageObject(1)} 0 R]` }], {
      catalog: `/AcroForm<<${more}/DA(/Helv 10 Tf 0 g)/Fields[${pageObject(1)} 0 R]>>`,
      objects: [
        `<</Type/Annot/Subtype/Widget/Rect[20 20 90 40]${field}>>`,
        stream('BT /Helv 10 Tf (1,234.50) Tj ET', '/Subtype/Form/BBox[0 0 70 20]'),
      ],
    });
  const drawn = form('', `/FT/Tx/T(price)/V(1234.5)/AP<</N ${pageObject(1) + 1} 0 R>>`);
  const left = form('/NeedAppearances true', '/FT/Ch/Ff 131072/T(land)/Opt[[(fr)(France)]]/V(fr)');

  test.each([
    { why: 'it comes to the other', base: drawn, other: left },
    { why: 'the other comes to it', base: left, other: drawn },
  ])('$why, and all look as before', async ({ base, other }) => {
    const { docId } = await engine.open(base);
    const combined = await engine.call('pages.combine', {
      docId,
      sources: [{ useOpenDocument: true }, { bytes: other.slice() }],
    });
    await engine.call('pages.insertFrom', { docId, at: 1, sources: [{ bytes: other.slice() }] });
    for (const id of [docId, (await engine.open(combined.bytes)).docId]) {
      const { pdf } = engine.context.get(id);
      const shown = [0, 1].map(index => pdf.findPage(index).get('Annots', 0, 'AP', 'N').readStream().asString());
      expect(shown.join()).toContain('1,234.50');
      expect(shown.join()).toContain('France');
      expect(pdf.getTrailer().get('Root', 'AcroForm', 'NeedAppearances').isNull()).toBe(true);
    }
  });

  test('a chosen button that has no drawing stays chosen', async () => {
    const { docId } = await engine.open(form('/NeedAppearances true', '/FT/Btn/Ff 32768/T(pay)/V/cash/AS/cash'));
    await engine.call('pages.insertFrom', { docId, at: 1, sources: [{ bytes: drawn.slice() }] });
    const button = engine.context.get(docId).pdf.findPage(0).get('Annots', 0);
    expect([button.get('AS').asName(), button.get('AP', 'N', 'cash').isStream()]).toEqual(['cash', true]);
  });
});

test('a page whose content breaks off keeps its fonts, for readers that unpack more of it', async () => {
  const damaged = { entries: '/Contents 8 0 R', resources: '/Font<</F1 3 0 R/F2 9 0 R>>' };
  const objects = [streamThatBreaksOff('BT /F2 9 Tf (a) Tj ET'), '<</Type/Font/Subtype/Type1/BaseFont/Courier>>'];
  const { call, save } = await open(
    pdfOfPages([damaged, { content: 'BT /F2 9 Tf (b) Tj ET', resources: damaged.resources }], { objects }),
  );
  const { files } = await call('pages.extract', { pageIds: [1] });
  await call('pages.delete', { pageIds: [2] });
  for (const bytes of [files[0]!.bytes, await save()]) {
    const fontOf = (pdf: PDFDocument) => pdf.findPage(0).get('Resources', 'Font', 'F2', 'BaseFont').asName();
    expect(destroyAfter(openPdf(new Uint8Array(bytes)), fontOf)).toBe('Courier');
  }
});

test('the mask of a picture goes with the last page that draws it, also where all pages list it', async () => {
  const picture = (keys: string) =>
    stream('0'.repeat(9), `/Type/XObject/Subtype/Image/Width 3/Height 3/BitsPerComponent 8/ColorSpace/DeviceGray${keys}`);
  const resources = `/XObject<</Shape ${pageObject(2) + 1} 0 R/Photo ${pageObject(2)} 0 R>>`;
  const objects = [picture(`/SMask ${pageObject(2) + 1} 0 R`), picture('')];
  const { docId, call } = await open(pdfOfPages([{ content: '/Photo Do', resources }, { resources }], { objects }));
  await call('pages.delete', { pageIds: [1] });
  expect(entries(engine.context.get(docId).pdf.findPage(0).get('Resources', 'XObject'))).toEqual([]);
});
