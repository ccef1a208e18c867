// Each case fails, or destroys the library, with the package as it is published.
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, stream, withPackedObjects } from '../../test/support/fixtures/pdfFile';
import { attempt } from './attempt';
import { destroyAfter } from './destroyAfter';
import { captureDiagnostics, clearDiagnostics } from './diagnostics';
import { draw, recordPage } from './drawing/draw';
import { heapBytes, keySource, mupdf, trapped } from './library';
import { listen } from './drawing/listen';
import { startMuPDFInNode } from './node';
import { readText } from './text/readText';
import { repairWasm } from './repair/repair';
import { save } from './saving/save';

beforeAll(async () => {
  await startMuPDFInNode();
  captureDiagnostics();
});
afterEach(() => vi.restoreAllMocks());

const open = (bytes: Uint8Array) => mupdf.Document.openDocument(bytes, 'application/pdf').asPDF()!;
const firstPageText = (bytes: Uint8Array) => readText(open(bytes).loadPage(0)).map(line => line.text);

test('thousands of reported errors leave the library sound', () => {
  const pdf = open(numberedPages(1));
  for (let count = 0; count < 100_000; count++) attempt(() => pdf.loadPage(7));
  expect(firstPageText(numberedPages(1))).toEqual(['Page 1']);
});

test('fifty nested forms are drawn', () => {
  const first = pageObject(1);
  const form = (content: string, next: number) =>
    stream(content, `/Subtype/Form/BBox[0 0 10 10]/Resources<</XObject<</X ${next} 0 R>>>>`);
  const objects = Array.from({ length: 50 }, (_, depth) => form(depth < 49 ? '/X Do' : '0 0 10 10 re f', first + depth + 1));
  const pdf = open(pdfOfPages([{ size: [10, 10], content: '/X Do', resources: `/XObject<</X ${first} 0 R>>` }], { objects }));
  expect([...draw(pdf.loadPage(0), mupdf.Matrix.identity).pixels.slice(0, 4)]).toEqual([0, 0, 0, 255]);
});

test('a turned text box that keeps its size at every zoom lies where its rectangle is', () => {
  const turned = stream('0 g 0 0 80 10 re f', '/Subtype/Form/BBox[0 0 80 10]/Matrix[0 1 -1 0 10 0]');
  const box = `<</Subtype/FreeText/F 12/Rotate 90/DA(/Helv 9 Tf)/Contents(Up)/Rect[5 10 15 90]/AP<</N ${pageObject(1)} 0 R>>>>`;
  const pdf = open(pdfOfPages([{ size: [100, 100], entries: `/Annots[${box}]` }], { objects: [turned] }));
  const { pixels } = draw(pdf.loadPage(0), mupdf.Matrix.identity);
  const inked = Array.from({ length: 100 * 100 }, (_, at) => at).filter(at => pixels[(at * pixels.length) / 10_000]! < 128);
  expect(inked).toEqual(Array.from({ length: 800 }, (_, at) => 100 * (10 + Math.floor(at / 10)) + 5 + (at % 10)));
});

test('an empty signature field leaves its page as it is, on paper too', () => {
  const field = `${pageObject(1)} 0 R`;
  const page = { size: [100, 50] as [number, number], entries: `/Annots[${field}]` };
  const objects = ['<</Subtype/Widget/FT/Sig/T(signature)/F 4/Rect[10 10 90 40]>>'];
  const pdf = open(pdfOfPages([page], { catalog: `/AcroForm<</Fields[${field}]>>`, objects }));
  expect(draw(pdf.loadPage(0), mupdf.Matrix.identity).pixels.every(value => value === 255)).toBe(true);
});

test('drawing a page writes nothing into its structure tree, even where that is broken', () => {
  const [root, element] = [pageObject(1), pageObject(1) + 1];
  const objects = [
    `<</Type/StructTreeRoot/K[${element} 0 R ${element + 1} 0 R]/ParentTree<</Nums[0[${element} 0 R ${element + 1} 0 R]]>>>>`,
    '<</Type/StructElem/S/P/K 0>>',
    '<</Type/StructElem/S/P/K 1>>',
  ];
  const marked = (id: number) => `/P <</MCID ${id}>> BDC 0 0 9 9 re f EMC `;
  const page = { entries: '/StructParents 0', content: marked(0) + marked(1) };
  const pdf = open(pdfOfPages([page], { catalog: `/StructTreeRoot ${root} 0 R`, objects }));
  recordPage(pdf.loadPage(0), {}).destroy();
  expect(pdf.newIndirect(element).get('P').isNull()).toBe(true);
});

test('a meaningless word costs neither the objects that are packed with it nor anything else', () => {
  const packed = pageObject(1) + 1;
  const page = { entries: `/A ${packed} 0 R/B ${packed + 1} 0 R` };
  const pdf = open(withPackedObjects(pdfOfPages([page]), ['nil', '(kept)']));
  const values = ['A', 'B'].map(key => pdf.findPage(0).get(key).resolve().toString());
  expect([values, pdf.wasRepaired()]).toEqual([['null', '(kept)'], false]);
});

test('an empty appearance that is written into its comment does not cost the page', () => {
  const note = '<</Subtype/FileAttachment/Rect[9 9 29 29]/AP<</N<</Subtype/Form/Length 0>>\nstream\nendstream>>/Contents(Look)>>';
  const pdf = open(pdfOfPages([{ text: 'Here', entries: `/Annots[${note}]` }]));
  expect(readText(pdf.loadPage(0)).map(line => line.text)).toEqual(['Here']);
  expect(pdf.findPage(0).get('Annots', 0, 'Contents').asString()).toBe('Look');
});

test('encryption draws all its chance from the key source', () => {
  const pdf = open(numberedPages(1));
  const encrypted = () => save(pdf, { encrypt: 'aes-256', 'user-password': 'u', 'owner-password': 'o' });
  expect(encrypted()).not.toEqual(encrypted());
  vi.spyOn(keySource, 'fill').mockImplementation(bytes => void bytes.fill(7));
  expect(encrypted()).toEqual(encrypted());
});

test('a binary that differs from the known one in a single byte of its data is refused', async () => {
  const binary = await readFile(
    createRequire(import.meta.url)
      .resolve('mupdf')
      .replace(/[^/]+$/, 'mupdf-wasm.wasm'),
  );
  binary[binary.length - 100]! ^= 1;
  expect(() => repairWasm(binary)).toThrow('Unknown build');
});

test('destroyed objects give their memory back', () => {
  const pdf = new mupdf.PDFDocument();
  const before = heapBytes();
  const text = 'x'.repeat(100_000);
  for (let count = 0; count < 1000; count++) pdf.newString(text).destroy();
  expect(heapBytes()).toBe(before);
});

test('a missing entry can be asked for more', () => {
  const missing = open(numberedPages(1)).getTrailer().get('Nothing');
  expect([missing.get('More'), missing.resolve(), missing.getInheritable('More')].map(value => value.isNull())).toEqual([
    true,
    true,
    true,
  ]);
});

test('failures of a listener come out of finish, and harm nothing', () => {
  const page = open(numberedPages(1)).loadPage(0);
  for (let count = 0; count < 300; count++) {
    const listener = listen({
      fillText() {
        throw new Error('Enough.');
      },
    });
    page.run(listener.device, mupdf.Matrix.identity);
    expect(() => listener.finish()).toThrow('Enough.');
  }
  expect(firstPageText(numberedPages(1))).toEqual(['Page 1']);
});

test('characters above U+FFFF stay whole', () => {
  const toUnicode = stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <D83DDE00> endbfchar');
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode ${pageObject(1)} 0 R>>`;
  const page = { content: 'BT /F2 10 Tf 50 50 Td (A) Tj ET', entries: `/Resources<</Font<</F2 ${font}>>>>` };
  expect(firstPageText(pdfOfPages([page], { objects: [toUnicode] }))).toEqual(['😀']);
});

test('a warning is heard again in the next call', () => {
  const log = captureDiagnostics();
  const heard = [1, 2].map(() => {
    clearDiagnostics();
    destroyAfter(open(pdfOfPages([{ content: '/Nowhere gs' }])).loadPage(0), page => draw(page, mupdf.Matrix.scale(0.1, 0.1)));
    return [...log];
  });
  expect(heard[0]).not.toEqual([]);
  expect(heard[1]).toEqual(heard[0]);
});

test.each([
  { error: new WebAssembly.RuntimeError('memory access out of bounds'), isTrap: true },
  { error: new RangeError('Maximum call stack size exceeded'), isTrap: true },
  { error: { name: 'ExitStatus' }, isTrap: true },
  { error: new Error('DAMAGED_FILE: unreachable', { cause: new WebAssembly.RuntimeError('unreachable') }), isTrap: true },
  { error: new RangeError('Invalid array length'), isTrap: false },
  { error: new Error('malloc failed'), isTrap: false },
  { error: undefined, isTrap: false },
])('$error is a trap: $isTrap', ({ error, isTrap }) => {
  expect(trapped(error)).toBe(isTrap);
  const tried = () =>
    attempt(() => {
      throw error;
    });
  if (isTrap) expect(tried).toThrow();
  else expect(tried()).toBeUndefined();
});
