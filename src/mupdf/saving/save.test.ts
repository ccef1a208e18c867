/*
 * Builds small PDFs as bytes, opens them, and checks what `save`, the copier or `openPdf` makes of
 * them. What has been saved is judged by opening the new bytes again or by searching them as text.
 * A catalog entry leads to the object under test, since saving frees what neither the catalog nor
 * Info reaches. Failures that real files would seldom bring about are forced by spies on a single
 * call or document. MuPDF has to be started before a test opens anything.
 */
import type { PDFDocument } from 'mupdf';
import { deflateSync } from 'node:zlib';
import { beforeAll, expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { copier } from '../objects/copier';
import { captureDiagnostics } from '../diagnostics';
import { heapBytes, lib, mupdf, usedBytes } from '../library';
import { outline } from '../objects/navigation';
import { startMuPDFInNode } from '../node';
import { save } from './save';
import { openPdf } from './wholeFiles';

beforeAll(async () => {
  await startMuPDFInNode();
  captureDiagnostics();
});

/**
 * The objects that a test adds to a file of one page are numbered from here on: the first is
 * `EXTRA`, the second `EXTRA + 1`.
 */
const EXTRA = pageObject(1);
const open = (bytes: Uint8Array) => mupdf.Document.openDocument(bytes, 'application/pdf').asPDF()!;
const withExtra = (object: string) => open(pdfOfPages([{ text: 'Kept' }], { catalog: `/Extra ${EXTRA} 0 R`, objects: [object] }));
const extraOf = (pdf: PDFDocument) => pdf.getTrailer().get('Root', 'Extra');
/**
 * The `>` marks the end of the data for ASCIIHexDecode.
 */
const hex = (bytes: Uint8Array) => `${Buffer.from(bytes).toString('hex')}>`;

/** Each bookmark refers to the next. */
function withBookmarks(count: number): PDFDocument {
  const last = EXTRA + count;
  // Leaves out references past either end. With a count of 3 the bookmarks are `EXTRA + 1` to
  // `EXTRA + 3`: the first gets no Prev, since `EXTRA` is their parent, and the last no Next.
  const link = (key: string, number: number) => (number > EXTRA && number <= last ? `/${key} ${number} 0 R` : '');
  const items = Array.from({ length: count }, (_, index) => {
    const number = EXTRA + 1 + index;
    return `<</Title(${index})/Parent ${EXTRA} 0 R${link('Prev', number - 1)}${link('Next', number + 1)}>>`;
  });
  const root = `<</Type/Outlines/First ${EXTRA + 1} 0 R/Last ${last} 0 R>>`;
  return open(pdfOfPages([{}], { catalog: `/Outlines ${EXTRA} 0 R`, objects: [root, ...items] }));
}

test('a long chain of references is saved whole', () => {
  // Reaching the last bookmark takes 20,000 steps from one to the next, so a walk that calls
  // itself for each reference would run out of stack.
  expect(outline(open(save(withBookmarks(20_000))))).toHaveLength(20_000);
});

test('a long chain of references is copied whole', () => {
  const source = withBookmarks(2000);
  const target = new mupdf.PDFDocument();
  const bookmarks = copier(source, target).copy(source.getTrailer().get('Root', 'Outlines'));
  target.getTrailer().get('Root').put('Outlines', bookmarks);
  expect(outline(target)).toHaveLength(2000);
});

test('what nothing refers to is left out, and every other object keeps its number', () => {
  // The trailer's own entry Odd is all that leads to the secret. `tidy` drops that entry first,
  // and the sweep then finds the object unreached.
  const pdf = open(
    pdfOfPages([{}], { catalog: `/Extra ${EXTRA + 1} 0 R`, objects: ['(secret)', '(kept)'], trailer: `/Odd ${EXTRA} 0 R` }),
  );
  // Without compression and object streams the objects stand in the file as readable text.
  const text = Buffer.from(save(pdf, { compress: false, objstms: false })).toString('latin1');
  expect(text).toContain(`${EXTRA + 1} 0 obj\n(kept)`);
  expect(text).not.toMatch(/secret|Odd/);
});

test('a form loses the signed rights that a new file breaks, and keeps what certifies it', () => {
  const pdf = open(pdfOfPages([{}], { catalog: '/Perms<</UR3<</ByteRange[0 9 20 9]>>/DocMDP<</Name(Ann)>>>>' }));
  const permissions = open(save(pdf)).getTrailer().get('Root', 'Perms');
  expect([permissions.get('UR3').isNull(), permissions.get('DocMDP').isNull()]).toEqual([true, false]);
  // The rights are removed from the copy that is written, not from the open document.
  expect(pdf.getTrailer().get('Root', 'Perms', 'UR3').isNull()).toBe(false);
});

test('an empty stream that another program has packed is as long as it says in a protected file', () => {
  const pdf = withExtra(stream('', '/Filter/FlateDecode'));
  const options = { encrypt: 'aes-256', 'user-password': 'a', 'owner-password': 'b', objstms: false } as const;
  // In latin1 a byte is one character, so the length of a matched text is its length in bytes.
  const text = Buffer.from(save(pdf, options)).toString('latin1');
  const streams = [...text.matchAll(/\/Length (\d+)[^]*?stream\n([^]*?)\nendstream/g)];
  // Keeps the comparison below from passing because the pattern found next to nothing.
  expect(streams.length).toBeGreaterThan(1);
  expect(streams.map(([, , data]) => data!.length)).toEqual(streams.map(([, length]) => Number(length)));
});

test('saving twice gives the same bytes: the first save has not spoilt hexadecimal streams', () => {
  const pdf = withExtra(stream(hex(Buffer.from('data')), '/Filter/ASCIIHexDecode'));
  const first = save(pdf);
  expect(save(pdf)).toEqual(first);
  expect(extraOf(open(first)).readStream().asString()).toBe('data');
});

test.each(['[]', '[null]'])(
  'two filters with the decode parameters %s are saved, and the document stays as it is',
  parameters => {
    // Filters are undone in the order of their names, hexadecimal first, so the packed data is
    // what gets written in digits. `[]` lacks two parameters and `[null]` one; the second attempt
    // of `save` adds them to a fresh copy.
    const pdf = withExtra(stream(hex(deflateSync('data')), `/Filter[/ASCIIHexDecode/FlateDecode]/DecodeParms${parameters}`));
    expect(
      extraOf(open(save(pdf)))
        .readStream()
        .asString(),
    ).toBe('data');
    expect(extraOf(pdf).get('DecodeParms').toString()).toBe(parameters);
  },
);

test('a document that MuPDF cannot write is copied object by object, with the same numbers', () => {
  const pdf = open(numberedPages(3));
  pdf.deletePage(0);
  pdf.setMetaData('info:Title', 'Three less one');
  // Replaces the method of this document alone: the copy made object by object is still written by
  // the real one.
  vi.spyOn(pdf, 'saveToBuffer').mockImplementation(() => {
    throw new Error('cannot load object');
  });
  const saved = open(save(pdf));
  expect([saved.wasRepaired(), saved.countPages(), saved.getMetaData('info:Title')]).toEqual([false, 2, 'Three less one']);
  // Once the first page is deleted, page index 1 is the third page of the source, which still has
  // its old object number.
  expect(saved.findPage(1).asIndirect()).toBe(pageObject(2));
  expect(saved.loadPage(1).toStructuredText('').asText().trim()).toBe('Page 3');
});

test('a save that runs out of memory on its way says so, and the next one is whole', () => {
  const pdf = open(numberedPages(3));
  vi.spyOn(Uint8Array.prototype, 'set').mockImplementationOnce(() => {
    throw new RangeError('Array buffer allocation failed');
  });
  // `copyDocument` must pass this error on: falling back to the copy by objects would take still
  // more memory.
  expect(() => save(pdf)).toThrow('Array buffer allocation failed');
  expect(open(save(pdf)).countPages()).toBe(3);
});

// It takes the time of 100 MB, on a busy machine a minute.
test('a stream whose length times 200 overflows 32 bits is saved whole', { timeout: 240_000 }, () => {
  // Gives 107,374,183. Times 200 that is 5 · 2^32 + 120, so a product cut to 32 bits would be a
  // mere 120.
  const length = Math.ceil((5 * 2 ** 32) / 200);
  // Named as a picture, so that saving does not compress it.
  const saved = open(save(withExtra(stream('x'.repeat(length), '/Filter/DCTDecode'))));
  expect(extraOf(saved).get('Length').toString()).toBe(String(length));
});

test('a large file is read, copied and written outside of the heap', () => {
  const picture = stream('x'.repeat(1e6), '/Filter/DCTDecode');
  const objects = Array.from({ length: 60 }, () => picture);
  const references = objects.map((_, index) => `${EXTRA + index} 0 R`).join(' ');
  const file = pdfOfPages([{}], { catalog: `/Extra[${references}]`, objects });
  // Taken before opening, so that the limit of 20 MB covers reading as well as copying and writing
  // 60 MB of pictures.
  const before = heapBytes();
  const pdf = openPdf(file).asPDF()!;
  const used = usedBytes();
  pdf.findPage(0).put('Rotate', 90);
  const saved = openPdf(save(pdf)).asPDF()!;
  expect(heapBytes() - before).toBeLessThan(20e6);
  expect(usedBytes() - used).toBeLessThan(1e6);
  expect(saved.findPage(0).get('Rotate').asNumber()).toBe(90);
  expect(extraOf(saved).get(59).readRawStream().getLength()).toBe(1e6);
});

test('a stream that does not fit into memory fails a tolerant copy, instead of arriving empty', () => {
  const pdf = withExtra(stream('data'));
  vi.spyOn(lib, '_wasm_pdf_load_raw_stream').mockImplementationOnce(() => {
    throw new Error('malloc (400000000 bytes) failed');
  });
  // `copyObjectByObject` copies tolerantly too, so a stream lost here without an error would be
  // missing from a saved file unnoticed.
  expect(() => copier(pdf, new mupdf.PDFDocument(), { tolerant: true }).copy(extraOf(pdf))).toThrow('malloc');
});

// Run together, the empty name and 44 would read as the one name `/44`. The empty name is a value
// in the array and a key in the dictionary, and `tidy` looks for both.
test.each(['[/ 44/a]', '<</ 44/b 1>>'])('the empty name in %s stays apart from what follows it', value => {
  const pdf = withExtra(value);
  expect(
    extraOf(open(save(pdf)))
      .resolve()
      .toString(false),
  ).toBe(extraOf(pdf).resolve().toString(false));
});

test('plain values that are objects of their own stand in place, since they would run together in an object stream', () => {
  const values = ['null', 'true', 'false', '595.5', '841.5', '/Name'];
  const references = values.map((_, index) => `${EXTRA + 1 + index} 0 R`);
  const file = pdfOfPages([{}], { catalog: `/Extra ${EXTRA} 0 R`, objects: [`[${references.join(' ')}]`, ...values] });
  // The sweep puts the values where the references were, after which nothing reaches their own
  // objects and they are freed.
  expect(
    extraOf(open(save(open(file))))
      .resolve()
      .toString(),
  ).toBe('[null true false 595.5 841.5/Name]');
});

// The part may be given as an element or as an attribute, and `claimedPdfA` reads 1 from both.
// Part 1 turns object streams off, part 2 leaves them on.
test.each([
  { claim: '<pdfaid:part>1</pdfaid:part>', objectStreams: false },
  { claim: '<rdf:Description pdfaid:part="1"/>', objectStreams: false },
  { claim: '<pdfaid:part>2</pdfaid:part>', objectStreams: true },
])('a file that says $claim keeps its id; object streams: $objectStreams', ({ claim, objectStreams }) => {
  const objects = [stream(claim, '/Type/Metadata/Subtype/XML')];
  const bytes = save(open(pdfOfPages([{}], { catalog: `/Metadata ${EXTRA} 0 R`, objects, trailer: '/ID[(first)(second)]' })));
  expect(open(bytes).getTrailer().get('ID').toString()).toBe('[(first)(second)]');
  expect(Buffer.from(bytes).includes('/ObjStm')).toBe(objectStreams);
  // The claim must be found as plain text, so the metadata has to stay uncompressed although
  // `save` compresses by default.
  expect(Buffer.from(bytes).includes(claim)).toBe(true);
});
