/*
 * Runs the attachment operations through a test engine on small PDFs built in memory, and checks
 * what is listed, read, added and removed. Each test opens its own document, though the engine is
 * shared, and works through the helpers that open returns. Many tests save and open the result
 * again, so that they judge the written file and not the state in memory. The later tests cover
 * files that state no size, which have to be unpacked to be measured, and the last one calls that
 * measuring code directly.
 */
import { deflateSync } from 'node:zlib';
import { expect, test, vi } from 'vitest';
import { numberedPages, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { heapBytes, mupdf } from '../../mupdf/library';
import { MAX_ATTACHMENT } from '../attachments/fileSpec';
import { unpackedLength } from '../attachments/unpackedLength';
import { catalogOf, latin } from '../base/pdfObjects';

const engine = await startTestEngine();
const GONE = 'This attachment is no longer in the document.';

/**
 * The helpers ask the engine anew at each call, so they show the document as it is after an edit
 * or an undo, not as it was when opened.
 */
async function open(bytes: Uint8Array | ArrayBuffer) {
  const { docId } = await engine.open(bytes);
  const list = () => engine.call('attachments.list', { docId });
  return {
    docId,
    list,
    names: async () => (await list()).map(item => item.name),
    // The two bytes spell "hi", so a file added this way has a size of 2.
    add: (name: string, mime?: string) =>
      engine.call('attachments.add', { docId, name, mime, bytes: Uint8Array.of(104, 105).buffer }),
    text: async (id: string) => Buffer.from((await engine.call('attachments.read', { docId, id })).bytes).toString(),
    remove: (id: string) => engine.call('attachments.remove', { docId, id }),
    // A path may mix keys and array positions. A Names array alternates name and value, so
    // position 1 is the value of the first entry.
    tree: (...path: (string | number)[]) => catalogOf(engine.context.get(docId).pdf).get('Names', 'EmbeddedFiles', ...path),
    // Gives a second, independent document with the same helpers, read from the saved bytes.
    saved: async () => open((await engine.call('core.save', { docId })).bytes),
    /** The data of every stream that the document holds, whether anything lists it or not. */
    streams() {
      const { pdf } = engine.context.get(docId);
      // Object 0 is never a real object but is counted, so the numbers run from 1 to one less than
      // the count: a count of 8 gives objects 1 to 7.
      return Array.from({ length: pdf.countObjects() - 1 }, (_, index) => latin(pdf.newIndirect(index + 1)));
    },
  };
}

/** The objects are numbered from 6. */
const withTree = (tree: string, objects: string[], more = '') =>
  pdfOfPages([{}], { catalog: `/Names<</EmbeddedFiles${tree}>>${more}`, objects });
/**
 * The stream is the first extra object, hence number 6 in the reference. The entries go into its
 * dictionary, where the tests put the filters.
 */
const withStream = (data: Buffer, entries: string) =>
  withTree('<</Names[(a)<</EF<</F 6 0 R>>>>]>>', [stream(data.toString('latin1'), entries)]);

test('an added file is one closed undo step, and is in the saved file', async () => {
  const document = await open(numberedPages(1));
  const { docId } = document;
  // A fixed time makes the dates predictable. Months count from 0 in Date.UTC, so 2 is March and
  // the stored date begins with 20240305.
  const chance = { time: Date.UTC(2024, 2, 5, 14, 15), seed: 1 };
  const args = { docId, name: 'größe.txt', mime: 'text/plain', bytes: Uint8Array.of(104, 105).buffer };
  expect(await engine.call('attachments.add', args, { chance })).toMatchObject({
    name: 'größe.txt',
    journal: { position: 1, steps: ['Attach größe.txt'] },
  });
  expect(document.tree('Names', 1, 'EF', 'UF').resolve().asJS()).toMatchObject({
    Type: 'EmbeddedFile',
    Subtype: 'text/plain',
    Params: { Size: 2, CreationDate: 'D:20240305141500Z' },
  });
  const saved = await document.saved();
  expect(await saved.list()).toEqual([
    { id: 'doc:größe.txt', name: 'größe.txt', description: '', size: 2, modified: 'D:20240305141500Z', pageIndex: null },
  ]);
  expect(await saved.text('doc:größe.txt')).toBe('hi');

  await engine.call('core.undo', { docId });
  // Undo takes the entry away, and the old id must then fail for reading and for removing alike.
  await expect(document.text('doc:größe.txt')).rejects.toThrow(GONE);
  await expect(document.remove('doc:größe.txt')).rejects.toThrow(GONE);
  // A string that is no media type must not stop the file from being added; the Subtype is just
  // left out.
  await document.add('again', 'no media type');
  expect(document.tree('Names', 1, 'EF', 'F', 'Subtype').isNull()).toBe(true);
});

// The stored names are in sorted order, not in the order given. A number goes before the last
// extension only, so a second "a.tar.gz" becomes "a.tar (2).gz", and it sorts first because a
// space comes before a full stop. Slashes turn into spaces, outer white space goes, and 201
// characters are cut to 200.
test.each([
  { given: ['a/b\\c.txt', '\u0001\n', ' (x) '], stored: ['(x)', 'Attachment', 'a b c.txt'] },
  { given: ['r.pdf', 'r.pdf', 'r.pdf'], stored: ['r (2).pdf', 'r (3).pdf', 'r.pdf'] },
  { given: ['a.tar.gz', 'a.tar.gz', 'notes', 'notes'], stored: ['a.tar (2).gz', 'a.tar.gz', 'notes', 'notes (2)'] },
  { given: ['x'.repeat(201)], stored: ['x'.repeat(200)] },
])('names are cleaned, numbered and sorted: $stored', async ({ given, stored }) => {
  const document = await open(numberedPages(1));
  for (const name of given) await document.add(name);
  expect(await document.names()).toEqual(stored);
});

test('marks that nobody sees turn no name round, and a name of nothing else is "Attachment"', async () => {
  // The first name has a direction mark between its two letters and the second consists of that
  // mark alone.
  const document = await open(withTree('<</Names[(a)<</UF<FEFF0061202E0066>>>(b)<</UF<FEFF202E>>>]>>', []));
  expect(await document.names()).toEqual(['af', 'Attachment']);
});

test('a file of more than 512 MiB is refused', async () => {
  const { docId } = await open(numberedPages(1));
  // One byte over the limit, the smallest size that is refused.
  const adding = engine.call('attachments.add', { docId, name: 'a', bytes: new ArrayBuffer(MAX_ATTACHMENT + 1) });
  await expect(adding).rejects.toThrow('Attachments are limited to 512 MB.');
});

test('the tree is read through its kids, circles and broken entries', async () => {
  // Object 6 lists itself as a kid and object 7 points back to it, so a walk that did not remember
  // where it had been would never end. The value of "c" is a number and still gives an entry,
  // while "odd" has no value and gives none. The name of "a" comes from F because its UF is empty.
  const document = await open(
    withTree(' 6 0 R', [
      '<</Kids[7 0 R 6 0 R <</Names[(c) 5 (odd)]>>]>>',
      '<</Names[(a)<</UF()/F(x.txt)/Desc(Notes)/EF<</F 8 0 R>>>>(b)<</Type/Filespec>>]/Kids[6 0 R]>>',
      stream('abc', '/Params<</Size 123456789>>'),
    ]),
  );
  // The size stated in Params is reported as it stands, although the stream holds only three
  // bytes.
  expect(await document.list()).toMatchObject([
    { id: 'doc:a', name: 'x.txt', description: 'Notes', size: 123456789 },
    { id: 'doc:b', name: 'b', size: 0, modified: null },
    { id: 'doc:c', name: 'c', size: 0 },
  ]);
  // An entry without data can be listed, so the failure comes only when it is read.
  await expect(document.text('doc:b')).rejects.toThrow('This attachment has no file data.');
  await expect(document.text('other')).rejects.toThrow(GONE);
});

test('of two files with one name the later shows, and the first is never lost', async () => {
  const tree = '<</Names[(a)<</EF<</F 6 0 R>>>>(a)<</EF<</F 7 0 R>>>>(b)<<>>]>>';
  const document = await open(withTree(tree, [stream('first'), stream('second')]));
  // Adding and removing other files changes the tree around the doubled name, which must leave
  // both entries of "a" in place.
  await document.add('c');
  await document.remove('doc:b');
  const saved = await document.saved();
  expect([await saved.names(), await saved.text('doc:a')]).toEqual([['a', 'c'], 'second']);
  expect((await saved.remove('doc:a')).journal.steps).toEqual(['Delete attachment a']);
  // Removing "a" took away only the entry that was showing, which uncovers the earlier one.
  expect(await saved.text('doc:a')).toBe('first');
});

test('a deleted file that is also an associated one is not in the saved document', async () => {
  const objects = ['<</EF<</F 7 0 R>>>>', stream('secret'), '<</EF<</F 9 0 R>>>>', stream('kept')];
  // The AF array refers to the same file specifications as the tree. If only the tree entry went,
  // object 6 would still be reachable and its data would be saved along with it.
  const document = await open(withTree('<</Names[(a) 6 0 R (b) 8 0 R]>>', objects, '/AF[6 0 R 8 0 R]'));
  await document.remove('doc:a');
  const streams = (await document.saved()).streams();
  // Finding the other file first proves that streams can see attached data, so the absence of
  // "secret" means something.
  expect(streams).toContain('kept');
  expect(streams).not.toContain('secret');
});

test('a file on a page goes with its pop-up, also when a reply refers to it, and comes back with undo', async () => {
  const annotation = (entries: string) => `<</Type/Annot/Rect[0 0 9 9]${entries}>>`;
  // With two pages the extra objects start at 8: the file annotation, its pop-up, a reply to it
  // and the data.
  const document = await open(
    pdfOfPages([{}, { entries: '/Annots[8 0 R 9 0 R 10 0 R]' }], {
      objects: [
        annotation('/Subtype/FileAttachment/FS<</EF<</F 11 0 R>>>>/Popup 9 0 R'),
        annotation('/Subtype/Popup/Parent 8 0 R'),
        annotation('/Subtype/Text/IRT 8 0 R'),
        stream('secret'),
      ],
    }),
  );
  const { docId } = document;
  expect(await document.list()).toMatchObject([{ id: 'annot:8', name: 'Attachment', size: 6, pageIndex: 1 }]);
  // The changed page is named by its id, here 2, while the list above gives its position, 1.
  expect(await document.remove('annot:8')).toMatchObject({ changedPages: [2], journal: { steps: ['Delete attached file'] } });
  expect(engine.context.get(docId).pdf.findPage(1).get('Annots').asJS()).toEqual(['10 0 R']);
  // The reply still has its IRT reference to object 8, and even so the file data must not be
  // saved.
  expect((await document.saved()).streams()).not.toContain('secret');
  await engine.call('core.undo', { docId });
  expect(await document.text('annot:8')).toBe('secret');
});

/**
 * The closing ">" is the end mark of hexadecimal stream data.
 */
const hex = (data: Buffer) => Buffer.from(`${data.toString('hex')}>`);

// Filters are undone in the order listed, so the third case is hexadecimal first and then deflated
// twice. With a predictor each row has one extra byte: 50 bytes make 10 rows of 5, which leave 10
// × 4 = 40. In the run-length case, 1 copies the next two bytes, 250 repeats the next one 257 −
// 250 = 7 times and 128 ends the data, which gives 9.
test.each([
  { entries: '', data: Buffer.from('abc'), size: 3 },
  { entries: '/Filter/FlateDecode', data: deflateSync(Buffer.alloc(3_000_000)), size: 3_000_000 },
  { entries: '/Filter[/AHx/Fl/Fl]', data: hex(deflateSync(deflateSync(Buffer.alloc(999)))), size: 999 },
  { entries: '/Filter/FlateDecode/DecodeParms<</Predictor 12/Columns 4>>', data: deflateSync(Buffer.alloc(50)), size: 40 },
  { entries: '/Filter/LZWDecode', data: Buffer.from('800b6050220c0c8501', 'hex'), size: 10 },
  { entries: '/Filter/RunLengthDecode', data: Buffer.of(1, 65, 66, 250, 67, 128), size: 9 },
  { entries: '/Filter/FlateDecode', data: Buffer.from('broken'), size: 0 },
])('a file without a stated size is measured: "$entries"', async ({ entries, data, size }) => {
  const document = await open(withStream(data, entries));
  expect(await document.list()).toMatchObject([{ size }]);
  // The measured size has to agree with what reading really delivers, also for broken data, where
  // both are 0.
  expect(await document.text('doc:a')).toHaveLength(size);
});

test('a file that unpacks to 1 GiB is measured once, no further than 512 MiB and without being held', async () => {
  // As a run-length code, two such bytes stand for 128 of them.
  const runs = deflateSync(Buffer.alloc(2 ** 18, 129));
  // The 2^18 bytes are 2^17 pairs of 128 bytes each, so the first run-length pass gives 2^24 bytes
  // and the second 2^30.
  const document = await open(withStream(runs, '/Filter[/FlateDecode/RunLengthDecode/RunLengthDecode]'));
  // The spy still calls the real method and only counts how often raw stream data is fetched.
  const reads = vi.spyOn(mupdf.PDFObject.prototype, 'readRawStream');
  expect(await document.list()).toMatchObject([{ size: MAX_ATTACHMENT }]);
  await document.add('b');
  // The second listing follows a change to the document, yet the count below stays at one, so the
  // measured size has to outlive that change.
  expect(await document.list()).toMatchObject([{ size: MAX_ATTACHMENT }, { size: 2 }]);
  expect(reads).toHaveBeenCalledOnce();
  expect(heapBytes()).toBeLessThan(MAX_ATTACHMENT);
});

test('counting what is deflated stops when there is enough', () => {
  const length = unpackedLength(deflateSync(Buffer.alloc(20_000_000)), 'FlateDecode', mupdf.PDFObject.Null, 2_000_000);
  // The count is 2,097,152, slightly above the 2,000,000 asked for and far below the full
  // 20,000,000. The limit says when to stop and does not cap the result.
  expect(length).toBe(2 * 2 ** 20);
});
