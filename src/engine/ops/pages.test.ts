import { expect, test } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { hashBytes, hashString } from '../pages/hash';

async function opened(bytes: Uint8Array) {
  const engine = await startTestEngine();
  const { docId, pages } = await engine.open(bytes);
  const read = () => engine.call('pages.fingerprints', { docId, pageIds: pages.map(page => page.id) });
  return { engine, docId, read };
}

test('hashes are FNV-1a, and chain through their seed', () => {
  const bytesOf = (text: string) => new TextEncoder().encode(text);
  expect([hashString(''), hashString('foobar'), hashBytes(bytesOf('bar'), hashString('foo'))]).toEqual([
    2166136261, 0xbf9cf968, 0xbf9cf968,
  ]);
  expect(hashString('é')).toBe(hashBytes(Uint8Array.of(233)));
});

test('a change alters the fingerprint of its page alone, and undoing it brings the old one back', async () => {
  const { engine, docId, read } = await opened(numberedPages(3));
  const before = await read();
  expect(new Set(Object.values(before)).size).toBe(3);
  await engine.call('example.rotate', { docId, pageId: 2, degrees: 90 });
  const after = await read();
  expect(after[2]).not.toBe(before[2]);
  expect({ ...after, 2: before[2] }).toEqual(before);
  await engine.call('core.undo', { docId });
  expect(await read()).toEqual(before);
});

const first = pageObject(1);
const withCheckBox = pdfOfPages([{ text: 'Form', entries: `/Annots[${first} 0 R null 7]` }], {
  objects: [
    `<</Subtype/Widget/FT/Btn/Rect[0 0 9 9]/AS/On/AP<</N<</On ${first + 1} 0 R/Off ${first + 2} 0 R>>>>>>`,
    stream('0 0 9 9 re f', '/BBox[0 0 9 9]'),
    stream('', '/BBox[0 0 9 9]'),
  ],
});

test.each([
  { why: 'its content', object: pageObject(0) + 1, changes: true },
  { why: 'the appearance that an annotation shows', object: first + 1, changes: true },
  { why: 'an appearance that is not shown', object: first + 2, changes: false },
])('rewriting $why: a new fingerprint is $changes', async ({ object, changes }) => {
  const { engine, docId, read } = await opened(withCheckBox);
  const before = await read();
  engine.context.mutate(docId, 'Rewrite', [1], pdf => pdf.newIndirect(object).writeStream('1 1 2 2 re f'));
  expect((await read())[1] !== before[1]).toBe(changes);
});

test('hiding a layer changes the fingerprints', async () => {
  const catalog = `/OCProperties<</OCGs[${first} 0 R]/D<<>>>>`;
  const { engine, docId, read } = await opened(
    pdfOfPages([{ text: 'Map' }], { catalog, objects: ['<</Type/OCG/Name(Roads)>>'] }),
  );
  const before = await read();
  engine.context.get(docId).pdf.setLayerVisible(0, false);
  expect(await read()).not.toEqual(before);
});

test('a page that is gone is left out, and a thumbnail comes with the fingerprint of its page', async () => {
  const { engine, docId } = await opened(numberedPages(2));
  const known = await engine.call('pages.fingerprints', { docId, pageIds: [9, 2] });
  const { pixels, ...rest } = await engine.call('pages.thumbnail', { docId, pageId: 2, scale: 0.5, annots: true, forms: true });
  expect(known).toEqual({ 2: rest.fingerprint });
  expect([rest.width, rest.height, pixels.length]).toEqual([298, 421, 298 * 421 * 4]);
  expect(pixels.some(value => value < 128)).toBe(true);
});
