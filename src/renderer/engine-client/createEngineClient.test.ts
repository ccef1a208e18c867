import { describe, expect, test, vi } from 'vitest';
import { ClientRig, pass, SECOND } from '../../../test/support/ClientRig';
import { encodeFile, type Cost } from '../../../test/support/modelEngine';
import { CLOSED, OPEN_STUCK_TEXT } from './errors';

describe('opening', () => {
  test('every document gets its own worker and id, its bytes are moved, and an idle client keeps no timer', async () => {
    const rig = await ClientRig.with({ pages: ['hang'] });
    const bytes = encodeFile({ pages: [0] });
    await rig.finish(rig.send('core.open', { docId: undefined, bytes }));
    const { docId } = rig.workers[1]!.calls[0]!.args;
    expect(docId).toMatch(/^doc-[\da-f-]{36}$/);
    expect([bytes.byteLength, vi.getTimerCount()]).toEqual([0, 0]);

    const stuck = rig.send('core.render', { pageId: 1 });
    await rig.value('core.render', { docId, pageId: 1 });
    expect(stuck.state).toBe('pending');
  });

  test('an id that is taken leaves its document alone', async () => {
    const rig = await ClientRig.with({ pages: [0], marks: ['first'] });
    expect((await rig.finish(rig.open({ pages: [0] }))).error).toBe('Document ID already exists.');
    expect(await rig.marks()).toEqual(['first']);
  });

  test.each<{ why: string; opening?: Cost; password?: string; startsIn?: number; dies?: true; error: string }>([
    { why: 'a wrong password', password: 'secret', error: 'PASSWORD_INCORRECT' },
    { why: 'a trap', opening: 'trap', error: 'memory access out of bounds' },
    { why: 'a hang', opening: 'hang', error: OPEN_STUCK_TEXT },
    { why: 'a worker that never starts', startsIn: Infinity, error: 'PDF engine did not start within a minute.' },
    { why: 'a worker that dies while starting', dies: true, error: 'PDF engine worker failed.' },
  ])('$why leaves nothing behind', async ({ opening, password, startsIn = 10, dies, error }) => {
    const rig = new ClientRig();
    rig.behaviour.startsIn = () => startsIn;
    const opened = rig.open({ pages: [0], opening, password }, { password: 'wrong' });
    if (dies) rig.workers[0]!.crash('');
    expect((await rig.finish(opened)).error).toBe(error);
    expect((await rig.run('core.history')).error).toBe(CLOSED);
    expect(rig.living).toEqual([]);
  });
});

describe('calls', () => {
  test('a worker that keeps reporting is never stopped, and its progress reaches the caller', async () => {
    const rig = await ClientRig.with({ pages: [20 * SECOND, 20 * SECOND, 20 * SECOND] });
    const onProgress = vi.fn();
    expect((await rig.finish(rig.send('core.search', {}, { onProgress }))).state).toBe('done');
    expect(onProgress.mock.calls).toEqual([[1], [2], [3]]);
  });

  test('reads overtake by priority, changes overtake neither each other nor a save', async () => {
    const rig = await ClientRig.with({ pages: [100] });
    rig.send('core.render', { pageId: 1 });
    const saved = rig.send('core.save');
    const last = ['a', 'b', 'c'].map((mark, index) => rig.send('annots.create', { mark }, { priority: 100 + index })).at(-1)!;
    const read = rig.send('metadata.get', {}, { priority: 50 });
    await rig.finish(last);
    expect([saved.value, read.value]).toMatchObject([{ revision: 0 }, { marks: [] }]);
    expect(await rig.marks()).toEqual(['a', 'b', 'c']);
  });

  test('a cancel stops a call wherever it is', async () => {
    const rig = new ClientRig();
    const [early, queued] = [new AbortController(), new AbortController()];
    const opened = rig.open({ pages: [100] });
    const answers = [rig.send('core.text', {}, { signal: AbortSignal.abort() }), rig.send('core.text', {}, early)];
    early.abort();
    await rig.finish(opened);
    rig.send('core.render', { pageId: 1 });
    answers.push(rig.send('annots.create', {}, queued));
    queued.abort();
    await pass(SECOND);
    expect(answers.map(answer => answer.error)).toEqual(['CANCELLED', 'CANCELLED', 'CANCELLED']);
    expect(rig.workers[0]!.methods).toEqual(['core.open', 'core.render', 'annots.create']);
    expect(await rig.marks()).toEqual([]);
  });

  test('arguments that cannot be posted fail their call alone', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    for (const method of ['core.text', 'annots.create']) expect((await rig.run(method, { bad() {} })).state).toBe('failed');
    expect(await rig.marks()).toEqual([]);
  });

  test('a listener that throws keeps the event from nobody', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    const [heard, gone] = [vi.fn(), vi.fn()];
    rig.client.subscribe(() => expect.unreachable());
    rig.client.subscribe(heard);
    rig.client.subscribe(gone)();
    await rig.crash();
    expect([heard.mock.calls.length, gone.mock.calls.length]).toEqual([1, 0]);
  });
});

describe('closing', () => {
  test.each<{ why: string; cost: Cost; takes: number; error?: string }>([
    { why: 'waits for a posted call', cost: 300, takes: 300 },
    { why: 'gives up on a silent one', cost: 'hang', takes: 1500, error: 'CANCELLED' },
    { why: 'needs no reopen after a trap', cost: 'trap', takes: 0, error: 'CANCELLED' },
  ])('$why', async ({ cost, takes, error }) => {
    const rig = await ClientRig.with({ pages: [cost] });
    const from = Date.now();
    const drawing = rig.send('core.render', { pageId: 1 });
    const closed = rig.send('core.close');
    expect((await rig.run('core.history')).error).toBe(CLOSED);
    expect((await rig.finish(closed)).state).toBe('done');
    expect(Date.now() - from).toBeCloseTo(takes, -1);
    expect([drawing.error, rig.workers.length, rig.living.length]).toEqual([error, 1, 0]);
  });

  test('terminating answers every caller, and the client can be used again', async () => {
    const rig = await ClientRig.with({ pages: ['hang'] });
    const answers = [rig.send('core.render', { pageId: 1 }), rig.send('core.close')];
    rig.client.terminate();
    await pass(SECOND);
    expect(answers).toEqual([{ state: 'failed', error: 'CANCELLED' }, { state: 'done' }]);
    expect([rig.living.length, vi.getTimerCount()]).toEqual([0, 0]);
    expect((await rig.finish(rig.open({ pages: [0] }))).state).toBe('done');
  });
});
