import { expect, test, vi } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import type { PageModel } from '../content/model';

const engine = await startTestEngine();
const { context } = engine;

test('four models stay, until one is taken or the document changes', async () => {
  const { docId } = await engine.open(numberedPages(5));
  const models = [0, 1, 2, 3, 0, 4].map(index => context.pageModel(docId, index));
  expect(context.pageModel(docId, 0)).toBe(models[0]);
  expect(context.pageModel(docId, 4, true)).toBe(models[5]);
  expect(context.pageModel(docId, 4, true)).not.toBe(models[5]);
  expect(context.pageModel(docId, 1)).not.toBe(models[1]);
  await engine.call('example.rotate', { docId, pageId: 5 });
  expect(context.pageModel(docId, 0)).not.toBe(models[0]);
});

test("a huge model stays alone, forms' children counted; one of another page is not kept", async () => {
  const { docId } = await engine.open(numberedPages(2));
  const small = context.pageModel(docId, 0);
  const huge = { pageIndex: 1, objects: [{ kind: 'form', children: Array(60_000).fill(small.objects[0]) }] } as PageModel;
  context.keepPageModel(docId, 0, huge);
  expect(context.pageModel(docId, 0)).toBe(small);
  context.keepPageModel(docId, 1, huge);
  expect(context.pageModel(docId, 1) === huge).toBe(true);
  expect(context.pageModel(docId, 0)).not.toBe(small);
});

test("a page's text is read once for all searches, and anew after a change and after Undo", async () => {
  const { docId } = await engine.open(numberedPages(2));
  const { pdf } = context.get(docId);
  const loadPage = vi.spyOn(pdf, 'loadPage');
  const search = () => engine.call('core.search', { docId, query: '2' });
  const first = await search();
  expect(first).toMatchObject([{ pageIndex: 1 }]);
  loadPage.mockClear();
  expect(await search()).toEqual(first);
  expect(loadPage).not.toHaveBeenCalled();
  await engine.call('pages.reverse', { docId });
  expect(await search()).toMatchObject([{ pageIndex: 0 }]);
  await engine.call('core.undo', { docId });
  expect(await search()).toEqual(first);
});
