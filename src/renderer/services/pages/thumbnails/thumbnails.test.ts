// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { PluginContext } from '../../../host/types';
import { announcePaint } from '../../../viewer/images/paintEvent';
import { setPageContext } from '../pageContext';
import { useOrganize } from '../store';
import { keepFingerprintsOf, wantFingerprints } from './fingerprints';
import { bucketFor, cachedThumb, keepThumbsOf, renderThumb, thumbBox, thumbKey, watchPaints } from './thumbnails';

let calls: { args: { pageId?: number; pageIds?: number[] }; answer(value: unknown): void; fail(error: unknown): void }[];
let stopWatching: () => void;
const pass = (milliseconds = 5) => vi.advanceTimersByTimeAsync(milliseconds);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('ImageData', class {});
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1, close() {} }));
  calls = [];
  const call = (_: string, args: object) => new Promise((answer, fail) => calls.push({ args, answer, fail }));
  setPageContext({ engine: { call } } as PluginContext);
  stopWatching = watchPaints();
});

afterEach(async () => {
  for (const call of calls) {
    call.fail(new Error('The test is over.'));
    await pass();
  }
  stopWatching();
  for (const keep of [keepThumbsOf, keepFingerprintsOf, useOrganize.getState().keepDocuments]) keep(new Set());
  vi.useRealTimers();
});

function ask(pageId: number, signal = new AbortController().signal) {
  return renderThumb(
    { docId: 'doc', pageId, size: { width: 600, height: 500 }, bucket: 192, fingerprint: `print${pageId}` },
    signal,
  ).catch((error: Error) => error.message);
}

test('sizes go in steps', () => {
  expect([bucketFor(148, 1), bucketFor(282, 2), bucketFor(900, 2), thumbBox(192)]).toEqual([
    192,
    576,
    1280,
    { width: 192, height: 250 },
  ]);
});

test.each([
  { why: 'shortly after the first paint of their document', painted: 'doc', waits: 30 },
  { why: 'without that paint after a while', painted: 'other', waits: 1500 },
])('renders start $why', async ({ painted, waits }) => {
  void ask(1);
  announcePaint({ docId: painted, pageId: 1 });
  await pass(waits - 1);
  expect(calls).toEqual([]);
  await pass(2);
  expect(calls.map(call => call.args)).toEqual([{ docId: 'doc', pageId: 1, scale: 0.32, annots: true, forms: true }]);
});

describe('once the document is painted', () => {
  beforeEach(() => announcePaint({ docId: 'doc', pageId: 1 }));

  test('four renders run at once; a failure frees a place, and a cancelled one leaves the queue', async () => {
    const fifth = new AbortController();
    const results = [1, 2, 3, 4, 5, 6, 7].map(pageId => ask(pageId, pageId === 5 ? fifth.signal : undefined));
    await pass();
    fifth.abort();
    calls[1]!.fail(new Error('No.'));
    await pass();
    expect(calls.map(call => call.args.pageId)).toEqual([1, 2, 3, 4, 6]);
    expect([await results[1], await results[4]]).toEqual(['No.', 'Aborted']);
  });

  test('a page that has changed meanwhile is kept under its new fingerprint, until its document closes', async () => {
    const result = ask(1);
    await pass();
    calls[0]!.answer({ fingerprint: 'newer' });
    expect([await result, useOrganize.getState().fingerprints]).toEqual([undefined, { doc: { 1: 'newer' } }]);
    expect(cachedThumb(thumbKey('doc', 'newer', 192))).toBeDefined();
    keepThumbsOf(new Set(['other']));
    expect(cachedThumb(thumbKey('doc', 'newer', 192))).toBeUndefined();
  });
});

describe('fingerprints', () => {
  test('are asked for once a revision, and again after a failure', async () => {
    wantFingerprints('doc', 0, [1, 2]);
    wantFingerprints('doc', 0, [2, 3]);
    calls[0]!.answer({ 1: 'a' });
    calls[1]!.fail(new Error('No.'));
    await pass();
    wantFingerprints('doc', 0, [1, 2, 3]);
    wantFingerprints('doc', 1, [1]);
    expect(calls.map(call => call.args.pageIds)).toEqual([[1, 2], [3], [3], [1]]);
  });

  test('of a document that has closed meanwhile are dropped', async () => {
    wantFingerprints('doc', 0, [1]);
    keepFingerprintsOf(new Set());
    calls[0]!.answer({ 1: 'a' });
    await pass();
    expect(useOrganize.getState().fingerprints).toEqual({});
  });
});
