// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { changeResult, pagesWithIds } from '../../../test/support/fakeEngineClient';
import { edit, holdNextCall, openTab, operations, resetWindow, shownToast } from '../../../test/support/fakeWindow';
import type { SearchArgs, SearchHit } from '../../shared/operations/core';
import { engine } from '../state/engine';
import { activeTab, showPage, useApp } from '../state/store';
import { followSearch, showHit, stepHit } from './find';
import { useFrame } from './frameStore';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

const PAGE_IDS = Array.from({ length: 30 }, (_, index) => index + 1);
const search = operations['core.search'];
let docId: string;
let inDocument: SearchHit[];

const hitAt = (pageIndex: number, y = 0): SearchHit => ({
  pageId: pageIndex + 1,
  pageIndex,
  quads: [[0, y, 9, y, 0, y + 9, 9, y + 9]],
});
const pause = () => vi.advanceTimersByTimeAsync(160);
const state = () => ({ count: `${useApp.getState().hitIndex + 1} of ${useApp.getState().hits.length}`, page: activeTab()!.page });

async function find(query: string): Promise<void> {
  useApp.setState({ query });
  await pause();
}

beforeEach(() => {
  resetWindow();
  vi.useFakeTimers();
  docId = openTab('a.pdf', { pages: pagesWithIds(PAGE_IDS), pageCount: PAGE_IDS.length });
  inDocument = [hitAt(2), hitAt(15, 100), hitAt(15, 500), hitAt(28)];
  search.mockImplementation(args => {
    const { from, to } = (args as unknown as SearchArgs).range!;
    return inDocument.filter(hit => hit.pageIndex >= from && hit.pageIndex < to);
  });
  operations['example.rotate'].mockImplementation(() => changeResult(activeTab()!.info.revision + 1, PAGE_IDS));
  return followSearch();
});

test('quick typing makes one search, which shows the first hit; the steps go round', async () => {
  for (const query of ['w', 'wo', 'word']) {
    useApp.setState({ query });
    await vi.advanceTimersByTimeAsync(159);
  }
  await pause();
  expect(new Set(search.mock.calls.map(([args]) => args.query))).toEqual(new Set(['word']));
  expect(state()).toEqual({ count: '1 of 4', page: 2 });
  stepHit(-1);
  expect(state()).toEqual({ count: '4 of 4', page: 28 });
  stepHit(1);
  expect(state()).toEqual({ count: '1 of 4', page: 2 });
});

test('hits come in batches, and later ones do not move a reader who has stepped on', async () => {
  search.mockReturnValueOnce([hitAt(2), hitAt(5)]);
  const secondBatch = holdNextCall(search);
  await find('word');
  stepHit(1);
  expect(state()).toEqual({ count: '2 of 2', page: 5 });
  secondBatch.release();
  await pause();
  expect(state()).toEqual({ count: '2 of 5', page: 5 });
});

test.each([
  { why: 'is still there', after: [hitAt(2), hitAt(15, 100), hitAt(15, 500), hitAt(28)], count: '3 of 4', next: '4 of 4' },
  { why: 'has moved a little', after: [hitAt(15, 100), hitAt(15, 480), hitAt(28)], count: '2 of 3', next: '3 of 3' },
  { why: 'has moved with all on its page', after: [hitAt(15, 80), hitAt(15, 480), hitAt(28)], count: '2 of 3', next: '3 of 3' },
  { why: 'was corrected', after: [hitAt(2), hitAt(15, 100), hitAt(28)], count: '3 of 3', next: '3 of 3' },
  { why: 'was corrected, and the one before it too', after: [hitAt(2), hitAt(28)], count: '2 of 2', next: '2 of 2' },
  { why: 'was corrected as the last one', after: [hitAt(2), hitAt(15, 100)], count: '1 of 2', next: '1 of 2' },
])('after an edit the page stays, and the steps go on from a hit that $why', async ({ after, count, next }) => {
  await find('word');
  showHit(2);
  showPage(docId, 20);
  inDocument = after;
  await edit(docId);
  await pause();
  expect(state()).toEqual({ count, page: 20 });
  stepHit(1);
  expect(state().count).toBe(next);
});

test('whoever corrects one hit after the other meets each once, and the one before on the way back', async () => {
  inDocument = [hitAt(3, 100), hitAt(3, 200), hitAt(3, 300), hitAt(4), hitAt(9)];
  await find('word');
  const met = [];
  while (inDocument.length) {
    const { hits, hitIndex } = useApp.getState();
    met.push(hits[hitIndex]!.quads[0]![1] + 1000 * hits[hitIndex]!.pageIndex);
    inDocument = inDocument.filter(hit => hit !== hits[hitIndex]);
    await edit(docId);
    await edit(docId); // another change, elsewhere
    await pause();
    if (inDocument.length) stepHit(1);
  }
  expect(met).toEqual([3100, 3200, 3300, 4000, 9000]);

  inDocument = [hitAt(3, 100), hitAt(3, 200), hitAt(3, 300)];
  await find('other');
  showHit(1);
  inDocument = [hitAt(3, 100), hitAt(3, 300)];
  await edit(docId);
  await pause();
  stepHit(-1);
  expect(state().count).toBe('1 of 2');
});

test('while a search is repeated after a change, the steps go on through the former hits', async () => {
  await find('word');
  showHit(2);
  const repeated = holdNextCall(search);
  await edit(docId);
  await pause();
  expect(state()).toEqual({ count: '3 of 4', page: 15 });
  stepHit(1);
  expect(state()).toEqual({ count: '4 of 4', page: 28 });
  repeated.release();
  await pause();
  expect(state()).toEqual({ count: '4 of 4', page: 28 });
});

test('an edit before the first answer does not keep a new query from showing its hit', async () => {
  await find('old');
  showHit(3);
  useApp.setState({ query: 'new' });
  await edit(docId);
  await pause();
  expect(state()).toEqual({ count: '1 of 4', page: 2 });
});

test('a letter that is typed and taken back before the first hit does not keep that from being shown', async () => {
  const first = holdNextCall(search);
  await find('word');
  useApp.setState({ query: 'words' });
  await find('word');
  first.release();
  await pause();
  expect(state()).toEqual({ count: '1 of 4', page: 2 });
});

test('the late answer of a replaced search is dropped', async () => {
  const late = holdNextCall(search);
  await find('old');
  inDocument = [hitAt(7)];
  await find('new');
  late.release();
  await pause();
  expect([useApp.getState().hits, shownToast()]).toEqual([[hitAt(7)], '']);
});

test('another document never shows the hits of this one', async () => {
  await find('word');
  openTab('b.pdf');
  expect(useApp.getState().hits).toEqual([]);
});

// The error would have no caller, and fail the whole run.
test('who leaves a recognised page in the middle of a search hears of no error', async () => {
  operations['core.text'].mockImplementation(() => ({
    lines: [{ text: 'word', bbox: [0, 0, 9, 9], chars: [{ isInvisible: true }] }],
  }));
  const stated = search.getMockImplementation()!;
  let endLook = () => {};
  const look = new Promise<void>(resolve => (endLook = resolve));
  search.mockImplementation(args => (args.onInk ? look.then(() => []) : stated(args)));
  await find('word');
  expect(search).toHaveBeenLastCalledWith(expect.objectContaining({ onInk: true }));
  inDocument = [];
  openTab('b.pdf');
  endLook();
  await pause();
  expect(useApp.getState().hits).toEqual([]);
});

test('on a recognised page the hits move to the ink of their words, and the steps go on', async () => {
  const unseen = { text: 'word', bbox: [0, 0, 9, 9], chars: [{ isInvisible: true }] };
  operations['core.text'].mockImplementation(({ pageId }) => ({ lines: pageId === 16 ? [unseen] : [] }));
  const stated = search.getMockImplementation()!;
  search.mockImplementation(args =>
    args.onInk ? [hitAt(15, 130), hitAt(15, 530)] : (stated as (asked: typeof args) => SearchHit[])(args),
  );
  await find('word');
  stepHit(1);
  await pause();
  expect(useApp.getState().hits).toEqual([hitAt(2), hitAt(15, 130), hitAt(15, 530), hitAt(28)]);
  stepHit(1);
  await edit(docId);
  await pause();
  expect(state()).toEqual({ count: '3 of 4', page: 15 });
});

test('pages that cannot be searched are counted, each once and only for their own search', async () => {
  vi.spyOn(engine, 'call').mockImplementationOnce(async (_method, _args, options) => {
    for (const pageId of [4, 5, 4]) options!.onProgress!({ type: 'searchSkipped', pageId });
    return [];
  });
  await find('word');
  expect(useFrame.getState().unsearched).toBe(2);
  await find('other');
  expect(useFrame.getState().unsearched).toBe(0);
});

test('other spellings are told with their pages, each once and only for their own search', async () => {
  vi.spyOn(engine, 'call').mockImplementationOnce(async (_method, _args, options) => {
    for (const pageIndex of [3, 12, 3]) options!.onProgress!({ type: 'searchOtherwise', pageIndex, words: ['Dvořák'] });
    return [];
  });
  await find('dvorak');
  expect(useFrame.getState().otherwise).toEqual({ Dvořák: [4, 13] });
  await find('other');
  expect(useFrame.getState().otherwise).toEqual({});
});
