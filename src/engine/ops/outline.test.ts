import { expect, test } from 'vitest';
import { bookmarkedPdf, numberedBookmarks, type BookmarkSketch } from '../../../test/support/fixtures/bookmarkedPdf';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import type { OutlineEntry } from '../../shared/documents';
import type { OutlineNode } from '../../shared/operations/outline';
import { catalogOf } from '../base/pdfObjects';

const engine = await startTestEngine();

async function open(bytes: Uint8Array | ArrayBuffer) {
  const { docId } = await engine.open(bytes);
  return {
    docId,
    get: () => engine.call('outline.get', { docId }),
    set: (tree: OutlineNode[]) => engine.call('outline.set', { docId, tree }),
    root: (...path: string[]) => catalogOf(engine.context.get(docId).pdf).get('Outlines', ...path),
    /** As MuPDF itself reads the saved file. */
    saved: async () => (await engine.open((await engine.call('core.save', { docId })).bytes)).outline,
  };
}

function added(title: string, rest: Partial<OutlineNode> = {}): OutlineNode {
  return { id: 'new-bookmark', title, pageIndex: 0, pageId: 1, open: false, children: [], ...rest };
}
const titles = (tree: { title: string }[]) => tree.map(node => node.title);
const outlineOf = (...objects: string[]) => pdfOfPages([{}, {}], { catalog: '/Outlines 8 0 R', objects });

test.each([
  { why: 'a page', entries: '/Dest[6 0 R/Fit]', target: { pageIndex: 1 } },
  { why: 'a page by its number', entries: '/Dest[2/Fit]', target: { pageIndex: 2 } },
  { why: 'a page that is not there', entries: '/Dest[3/Fit]', target: { pageIndex: null } },
  { why: 'an object that is no page', entries: '/Dest[3 0 R/Fit]', target: { pageIndex: null } },
  { why: 'an empty destination', entries: '/Dest[]', target: { pageIndex: null } },
  { why: 'a page that is null', entries: '/Dest[null/Fit]', target: { pageIndex: null } },
  { why: 'a named place', entries: '/Dest(a b&c)', target: { pageIndex: 2 } },
  { why: 'a name that is not there', entries: '/Dest(gone)', target: { pageIndex: null } },
  { why: 'an action', entries: '/A<</S/GoTo/D(a b&c)>>', target: { pageIndex: 2 } },
  { why: 'the last page', entries: '/A<</S/Named/N/LastPage>>', target: { pageIndex: 2 } },
  { why: 'a web page', entries: '/A<</S/URI/URI(https://a.example)>>', target: { pageIndex: null, uri: 'https://a.example' } },
  { why: 'an address in this file', entries: '/A<</S/URI/URI(#page=2)>>', target: { pageIndex: 1 } },
  { why: 'another file', entries: '/A<</S/GoToR/F(b.pdf)/D[1/Fit]>>', target: { pageIndex: null, uri: 'file:b.pdf' } },
  { why: 'nothing', entries: '', target: { pageIndex: null } },
])('a bookmark leads to $why', async ({ entries, target }) => {
  const catalog = '/Names<</Dests<</Names[(a b&c)<</D[8 0 R/Fit]>>]>>>>';
  const document = await open(bookmarkedPdf([{ title: 'A', entries }], { catalog }));
  expect(await document.get()).toStrictEqual([{ key: 11, id: 'o11', title: 'A', open: false, children: [], ...target }]);
});

test('the first bookmark makes an outline, in one undo step', async () => {
  const document = await open(numberedPages(2));
  expect(await document.get()).toEqual([]);
  const result = await document.set([added('(Erste) Seite 😀', { pageId: 2 })]);
  expect(result).toMatchObject({ journal: { steps: ['Edit bookmarks'] }, changedPages: [], dirty: true });
  const item = `${document.root('First').asIndirect()} 0 R`;
  expect(document.root().resolve().asJS()).toEqual({ Type: 'Outlines', First: item, Last: item, Count: 1 });
  expect(await document.saved()).toMatchObject([{ title: '(Erste) Seite 😀', page: 1 }]);
  await engine.call('core.undo', { docId: document.docId });
  expect(await document.get()).toEqual([]);
});

test.each([
  { entries: '/CropBox[10 20 500.126 800.126]', top: 100, place: '10 700.13' },
  { entries: '/Rotate 90', top: 100, place: '100 0' },
  { entries: '', top: -5, place: '0 842' },
])('a new bookmark $top points down a page with "$entries" leads to $place', async ({ entries, top, place }) => {
  const document = await open(pdfOfPages([{ entries }]));
  await document.set([added('A', { top })]);
  expect(document.root('First', 'Dest').toString()).toBe(`[4 0 R/XYZ ${place} null]`);
});

test('a bookmark for a page that is gone changes nothing', async () => {
  const document = await open(bookmarkedPdf([{ title: 'A' }]));
  const [first] = await document.get();
  const tree = [{ ...first!, title: 'B' }, added('C', { pageId: 9 })];
  await expect(document.set(tree)).rejects.toThrow('Page 9 is no longer in this document.');
  expect(await document.get()).toEqual([first]);
});

test.each([
  { mode: 'UseOutlines', left: null },
  { mode: 'UseThumbs', left: 'UseThumbs' },
])('deleting the last bookmark leaves $left of the page mode $mode', async ({ mode, left }) => {
  const document = await open(bookmarkedPdf([{ title: 'A' }], { catalog: `/PageMode/${mode}` }));
  await document.set([]);
  expect(document.root().isNull()).toBe(true);
  expect(catalogOf(engine.context.get(document.docId).pdf).get('PageMode').valueOf()).toBe(left);
});

test.each([
  { isOpen: true, counts: [7, 5, 3] },
  { isOpen: false, counts: [2, -5, 3] },
])('the counts are $counts', async ({ isOpen, counts }) => {
  const document = await open(numberedPages(1));
  const inner = added('inner', { open: true, children: [added('1'), added('2'), added('3')] });
  await document.set([added('outer', { open: isOpen, children: [inner, added('leaf')] }), added('last')]);
  const paths = [[], ['First'], ['First', 'First']];
  expect(paths.map(path => document.root(...path, 'Count').valueOf())).toEqual(counts);
  expect(document.root('Last', 'Count').isNull()).toBe(true);
});

test('a moved bookmark keeps its object, target and style, and loses its old links', async () => {
  const styled = { title: 'B', page: 2, entries: '/C[1 0 0]/F 2' };
  const document = await open(bookmarkedPdf([{ title: 'A', children: [styled, { title: 'C' }] }]));
  const [a] = await document.get();
  const [b, c] = a!.children;
  await document.set([{ ...b!, children: [{ ...a!, children: [] }] }, c!]);
  expect(await document.get()).toEqual([{ ...b, children: [{ ...a, open: false, children: [] }] }, c]);
  expect(document.root('First').resolve().asJS()).toMatchObject({ C: [1, 0, 0], F: 2, Parent: '10 0 R' });
  expect(document.root('First', 'First').resolve().asJS()).toEqual({ Title: 'A', Parent: `${b!.key} 0 R` });
});

test('a long title is cut only when it is changed, and never within a character', async () => {
  const long = 'x'.repeat(600);
  const document = await open(bookmarkedPdf([{ title: long }, { title: 'B' }]));
  const [a, b] = await document.get();
  await document.set([{ ...b!, title: `y${'😀'.repeat(600)}` }, a!]);
  expect(titles(await document.get())).toEqual([`y${'😀'.repeat(499)}`, long]);
});

test('a circle ends at the first repeated bookmark, and an edit opens it', async () => {
  const document = await open(
    outlineOf(
      '<</First 9 0 R>>',
      '<</Title(A)/Dest[6 0 R/Fit]/First 8 0 R/Next 10 0 R>>',
      '<</Title(B)/Dest[4 0 R/Fit]/First 9 0 R/Next 9 0 R>>',
    ),
  );
  const tree = await document.get();
  expect(tree).toMatchObject([
    { title: 'A', pageIndex: 1, children: [] },
    { title: 'B', pageIndex: 0, children: [] },
  ]);
  await document.set(tree.reverse());
  expect(titles(await document.saved())).toEqual(['B', 'A']);
});

test('bookmarks that are not objects of their own keep their targets, also through undo and redo', async () => {
  const document = await open(
    outlineOf('<</First<</Title(A)/Dest[6 0 R/Fit]/F 1/Next<</Title(B)/A<</S/GoTo/D[4 0 R/Fit]>>>>>>>>'),
  );
  const { docId } = document;
  const tree = await document.get();
  expect(tree.map(({ key, id }) => [key, id])).toEqual([
    [undefined, 'n0-0-0'],
    [undefined, 'n0-1-1'],
  ]);
  await document.set(tree.toReversed());
  await engine.call('core.undo', { docId });
  expect(await document.get()).toEqual(tree);
  await engine.call('core.redo', { docId });
  expect(document.root('Last', 'F').valueOf()).toBe(1);
  expect(await document.saved()).toMatchObject([
    { title: 'B', page: 0 },
    { title: 'A', page: 1 },
  ]);
});

test('bookmarks beyond the 10,000th are not read, and outlast every edit', async () => {
  const sketches = numberedBookmarks(10_002);
  sketches.at(-1)!.children = [{ title: 'Below the last' }];
  const document = await open(bookmarkedPdf(sketches));
  const tree = await document.get();
  expect(tree).toHaveLength(10_000);
  await document.set(tree.reverse());
  expect(document.root('Count').valueOf()).toBe(10_003);
  expect(titles((await document.saved()).slice(-3))).toEqual(['Bookmark 1', 'Bookmark 10001', 'Bookmark 10002']);
  await document.set([]);
  expect(await document.get()).toMatchObject([{ title: 'Bookmark 10001' }, { children: [{ title: 'Below the last' }] }]);
});

test('bookmarks below the 64th level are not read, and outlast an edit', async () => {
  const nested = (level: number): BookmarkSketch[] => (level > 70 ? [] : [{ title: `${level}`, children: nested(level + 1) }]);
  const depth = ([first]: (OutlineNode | OutlineEntry)[] = []): number => (first ? 1 + depth(first.children) : 0);
  const document = await open(bookmarkedPdf(nested(1)));
  const tree = await document.get();
  expect(depth(tree)).toBe(64);
  await document.set([...tree, added('Last')]);
  expect(depth(await document.saved())).toBe(70);
  expect(document.root('Count').valueOf()).toBe(71);
});

test('5,000 bookmarks come through every operation of the panels, undo, a cleared history and saving', async () => {
  const sketches = numberedBookmarks(5000);
  const document = await open(
    bookmarkedPdf(sketches, { catalog: '/OCProperties<</OCGs[10 0 R]/D<<>>>>', objects: ['<</Type/OCG>>'] }),
  );
  const { docId } = document;
  await document.set((await document.get()).reverse());
  await engine.call('core.undo', { docId });
  await engine.call('core.redo', { docId });
  await engine.call('attachments.add', { docId, name: 'a', bytes: new ArrayBuffer(1) });
  await engine.call('attachments.remove', { docId, id: 'doc:a' });
  await engine.call('metadata.set', { docId, fields: { title: 'T', author: '', subject: '', keywords: '' } });
  await engine.call('layers.setVisible', { docId, index: 0, visible: false });
  await engine.call('core.clearHistory', { docId });
  await document.set((await document.get()).reverse());
  expect((await document.saved()).map(({ title, page }) => ({ title, page }))).toEqual(sketches);
});
