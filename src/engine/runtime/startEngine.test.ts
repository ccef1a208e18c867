import { describe, expect, onTestFinished, test } from 'vitest';
import type { EngineCaller } from '../../../test/support/engineCaller';
import { startEngineThread } from '../../../test/support/engineThread';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import type { OnDocument, RenderArgs } from '../../shared/operations/core';
import { nextTurn } from './nextTurn';

const startedCalls = (engine: EngineCaller) => engine.messages.flatMap(message => (message.type === 'started' ? message.id : []));
const saidOf = (engine: EngineCaller, id: number) => engine.messages.filter(message => 'id' in message && message.id === id);

describe('the queue', () => {
  test('a higher priority overtakes waiting calls but not the running one; equals keep their order', async () => {
    const engine = await startTestEngine({ 'test.nothing': () => {} });
    await Promise.all([0, 1, 1, 9, 0].map(priority => engine.send('test.nothing', {}, { priority }).reply));
    expect(startedCalls(engine)).toEqual([1, 4, 2, 3, 5]);
  });

  test('in a real thread, priorities and cancels reach the calls that were sent during a busy one', async () => {
    const engine = await startEngineThread();
    onTestFinished(() => engine.stop());
    // Opening takes long enough for all of them to be on their way, and never waits.
    const calls = [
      engine.send('core.open', { bytes: numberedPages(3000).buffer, docId: 'a' }, { priority: 9 }),
      ...[1, 1, 5].map(priority => engine.send('example.pageCount', { docId: 'a' }, { priority })),
    ];
    engine.cancel(2);
    const replies = await Promise.all(calls.map(call => call.reply));
    expect(startedCalls(engine)).toEqual([1, 4, 3]);
    expect(replies[1]).toEqual({ id: 2, ok: false, error: 'CANCELLED', revision: 0 });
  });

  test('a cancel is heard at a yield, and counts even when the operation finishes', async () => {
    const engine = await startTestEngine({
      'test.wait': async (_context, _args, request) => {
        while (!request.cancelled()) await request.yield();
        request.progress('heard');
      },
    });
    const { id, reply } = engine.send('test.wait', {});
    engine.cancel(id);
    await reply;
    expect(engine.messages).toEqual([
      { type: 'started', id },
      { type: 'alive', id },
      { type: 'progress', id, data: 'heard' },
      { id, ok: false, error: 'CANCELLED' },
    ]);
  });
});

describe('failures', () => {
  test('an unknown operation never starts; a thrown text is a failure like any other', async () => {
    const engine = await startTestEngine({ 'test.throw': () => Promise.reject('TRYLATER') });
    await Promise.all([engine.send('core.dance', {}).reply, engine.send('test.throw', {}).reply]);
    expect(engine.messages).toEqual([
      { id: 1, ok: false, error: 'Unknown engine operation: core.dance' },
      { type: 'started', id: 2 },
      { id: 2, ok: false, error: 'TRYLATER' },
    ]);
  });

  test("MuPDF's complaints follow the message of their own call only", async () => {
    const engine = await startTestEngine();
    await expect(engine.open(Buffer.from('%PDF-1.7 nothing'))).rejects.toThrow(/^DAMAGED_FILE: .* \(.*startxref.*; .*\)$/);
    await expect(engine.call('core.close', { docId: 'a' })).rejects.toThrow(/^Document is closed or unavailable\.$/);
  });

  test('after a trap nothing is answered, though a search skips pages that merely fail', async () => {
    const engine = await startTestEngine();
    const { docId } = await engine.open(numberedPages(2));
    const { pdf } = engine.context.get(docId);
    pdf.loadPage = index => {
      throw index === 0 ? new Error('cannot load page') : new WebAssembly.RuntimeError('unreachable');
    };
    const search = engine.send('core.search', { docId, query: 'Page' });
    const later = engine.send('example.pageCount', { docId });
    expect(await search.reply).toEqual({ id: search.id, ok: false, error: 'unreachable', fatal: true, untouched: true });
    expect(saidOf(engine, search.id)).toContainEqual({
      type: 'progress',
      id: 2,
      data: { type: 'searchSkipped', pageId: 1, pageIndex: 0 },
    });
    for (let turn = 0; turn < 5; turn++) await nextTurn();
    expect(saidOf(engine, later.id)).toEqual([]);
  });
});

test('a call tells which page it has turned to, and its reply the memory', async () => {
  const engine = await startTestEngine({
    'test.load': (context, { docId }: OnDocument) => [1, 1, 0].forEach(index => context.get(docId).pdf.loadPage(index).destroy()),
  });
  const { docId } = await engine.open(numberedPages(2));
  const { id, reply } = engine.send('test.load', { docId });
  expect(await reply).toEqual({ id, ok: true, result: undefined, memory: engine.context.memory() });
  expect(saidOf(engine, id).flatMap(message => (message.type === 'page' ? message.pageId : []))).toEqual([2, 1]);
});

describe('the render cache', async () => {
  const engine = await startTestEngine();
  const isCached = async (args: RenderArgs) => (await engine.call('core.render', args)).elapsedMs === 0;

  test.each<[Partial<RenderArgs>, boolean]>([
    [{}, true],
    [{ scale: 0.1002, dpr: 1, annots: true, forms: true }, true],
    [{ scale: 0.102 }, false],
    [{ dpr: 2 }, false],
    [{ pageId: 2 }, false],
    [{ annots: false }, false],
    [{ forms: false }, false],
    [{ rect: [0, 0, 50, 50] }, false],
    [{ cache: false }, false],
  ])('asked again with %o: %s', async (difference, expected) => {
    const args = { docId: (await engine.open(numberedPages(2))).docId, pageId: 1, scale: 0.1 };
    await engine.call('core.render', args);
    expect(await isCached({ ...args, ...difference })).toBe(expected);
  });

  test('its pictures survive being sent, and what bypasses it is not kept', async () => {
    const args = { docId: (await engine.open(numberedPages(1))).docId, pageId: 1, scale: 0.2 };
    const { pixels } = await engine.call('core.render', { ...args, cache: false });
    expect(await isCached(args)).toBe(false);
    for (let time = 0; time < 2; time++) expect((await engine.call('core.render', args)).pixels).toEqual(pixels);
  });

  test('never answers a page as it was before a change, inside a transaction, or in an earlier document of the same id', async () => {
    const docId = 'again';
    const width = async () => (await engine.call('core.render', { docId, pageId: 1, scale: 1 })).width;
    const rotate = () => engine.call('example.rotate', { docId, pageId: 1 });
    await engine.open(pdfOfPages([{ size: [10, 20] }]), { docId });
    expect(await width()).toBe(10);
    await rotate();
    expect(await width()).toBe(20);
    await engine.call('core.beginTransaction', { docId, label: 'Turn' });
    await rotate();
    expect(await width()).toBe(10);
    await engine.call('core.close', { docId });
    await engine.open(pdfOfPages([{ size: [30, 20] }]), { docId });
    expect(await width()).toBe(30);
  });
});
