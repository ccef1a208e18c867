import { expect, test } from 'vitest';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { interpretPage } from '../content/interpretPage';
import { contentMark } from './blockedPages';
import { PAGE_MODEL } from './pageModel';

const engine = await startTestEngine();
const { context } = engine;

test.each([false, true])('a blocked page is turned and saved but never run (after a checkpoint: %s)', async checkpoint => {
  const { docId } = await engine.open(numberedPages(3));
  const page = { docId, pageId: 2 };
  const tile = { ...page, scale: 1, rect: [0, 0, 9, 9] };
  await engine.send('core.render', { ...tile, cache: false }).reply;
  await engine.call('core.setBlockedPages', { docId, pageIds: [2] });
  if (checkpoint) await engine.call('core.clearHistory', { docId });

  for (const method of ['core.render', 'core.text', 'core.getLinks']) {
    expect(await engine.send(method, tile).reply).toMatchObject({ error: 'PAGE_TOO_COMPLEX:2' });
  }
  const { pdf } = context.get(docId);
  const runs = [
    () => context.reading(docId, 1, PAGE_MODEL),
    () => interpretPage(pdf, 1),
    () => pdf.loadPage(1).applyRedactions(),
  ];
  for (const run of runs) expect(run).toThrow('PAGE_TOO_COMPLEX:2');
  expect(await engine.send('core.search', { docId, query: 'page' }).reply).toMatchObject({
    result: [{ pageId: 1 }, { pageId: 3 }],
    skipped: [2],
  });

  await engine.call('example.rotate', page);
  await engine.call('core.save', { docId });
  await engine.call('core.setBlockedPages', { docId, pageIds: [] });
  expect(await engine.pageTexts(docId)).toEqual(['Page 1', 'Page 2', 'Page 3']);
});

test('pages with the content of a blocked one are found, even when that one is gone', async () => {
  const { docId } = await engine.open(pdfOfPages(['slow', 'fine', 'slow', 'slow'].map(text => ({ text }))));
  await engine.call('core.setBlockedPages', { docId, pageIds: [3, 99] });
  expect(await engine.call('core.blockedLike', { docId })).toEqual([1, 4]);
  context.mutate(docId, 'Delete', 'all', pdf => pdf.deletePage(2));
  expect(await engine.call('core.blockedLike', { docId })).toEqual([1, 4]);
  await engine.call('core.setBlockedPages', { docId, pageIds: [] });
  expect(await engine.call('core.blockedLike', { docId })).toEqual([]);
});

test('a content mark is the length and two hashes', async () => {
  const record = context.get((await engine.open(pdfOfPages([{ entries: '/Contents null' }, { content: 'a' }]))).docId);
  expect([0, 1, 2].map(index => contentMark(record, index + 1, index))).toEqual([
    '0:811c9dc5:1505',
    '1:e40c292c:2b606',
    'unreadable-3',
  ]);
});
