import { describe, expect, test } from 'vitest';
import { ClientRig, pass, SECOND } from '../../../../test/support/ClientRig';
import { decodeFile, type Cost } from '../../../../test/support/modelEngine';
import type { SnapshotResult } from '../../../shared/operations/core';
import {
  LOST_TEXT,
  RETRY_TEXT,
  STOPPED_BY_FAULT,
  STOPPED_BY_FAULT_ONLY,
  STOPPED_TEXT,
  TOO_COMPLEX_TEXT,
  TOO_COMPLEX_TO_EDIT_TEXT,
} from '../errors';
import { MiB } from '../limits';

describe('the call that ended its worker', () => {
  test.each<{ method: string; cost: Cost; pageId?: number; error: string; blocks: boolean }>([
    { method: 'core.render', cost: 'hang', pageId: 2, error: TOO_COMPLEX_TEXT, blocks: true },
    { method: 'core.render', cost: 'trap', pageId: 2, error: TOO_COMPLEX_TEXT, blocks: true },
    { method: 'annots.create', cost: 'hang', pageId: 2, error: TOO_COMPLEX_TEXT, blocks: true },
    { method: 'annots.create', cost: 'trap', pageId: 2, error: STOPPED_BY_FAULT, blocks: false },
    { method: 'metadata.get', cost: 'hang', error: STOPPED_TEXT, blocks: false },
    { method: 'metadata.get', cost: 'trap', error: STOPPED_BY_FAULT, blocks: false },
  ])('$method, $cost: $error', async ({ method, cost, pageId, error, blocks }) => {
    const rig = await ClientRig.with({ pages: [0, 0] });
    await rig.mark('a', 'b');
    expect((await rig.run(method, { cost, pageId })).error).toBe(error);
    expect(rig.events.at(-1)).toMatchObject({ type: 'restarted', identical: true, undoLost: false, revision: 2, method });
    expect(rig.living.map(worker => worker.engine.blocked)).toEqual([blocks ? [2] : []]);
    await rig.value('core.undo');
    expect(await rig.marks()).toEqual(['a']);
  });

  test.each([
    { bad: 8, error: undefined },
    { bad: 9, error: TOO_COMPLEX_TEXT },
  ])('a search through $bad pages that hang fails with $error', async ({ bad, error }) => {
    const rig = await ClientRig.with({ pages: [0, ...Array<Cost>(bad).fill('hang')] });
    expect((await rig.run('core.search')).error).toBe(error);
    expect(rig.eventsOf('skipped').map(event => event.pages.length)).toEqual(error ? [] : [bad]);
  });

  test.each<Cost>(['hang', 'trap'])(
    'a page that was drawn before is lost to Edit mode alone by a reading for it (%s)',
    async cost => {
      const rig = await ClientRig.with({ pages: [0, 0] });
      await rig.value('core.render', { pageId: 2 });
      expect((await rig.run('text.paragraphs', { pageId: 2, cost })).error).toBe(TOO_COMPLEX_TO_EDIT_TEXT);
      await rig.value('core.render', { pageId: 2 });
      for (const method of ['objects.inspect', 'objects.edit'])
        expect((await rig.run(method, { pageId: 2 })).error).toBe(TOO_COMPLEX_TO_EDIT_TEXT);
      await rig.value('objects.edit', { pageId: 1 });
      expect([rig.eventsOf('blocked'), rig.eventsOf('restarted').length]).toEqual([[], 1]);
    },
  );

  test('a typed pattern that hangs blames no page and is not sent again', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    expect((await rig.run('redact.find', { spec: { kind: 'regex' }, cost: 'hang' })).error).toBe(STOPPED_TEXT);
    expect([rig.eventsOf('blocked'), rig.workers[1]!.methods]).toEqual([[], ['core.open']]);
  });
});

test('whatever a replaced worker still says does nothing', async () => {
  const rig = await ClientRig.with({ pages: [0] });
  await rig.run('metadata.get', { cost: 'hang' });
  const change = rig.send('annots.create', { mark: 'a', cost: 100 });
  const [old, present] = rig.workers;
  old!.say({ type: 'ready' });
  old!.say({ type: 'refresh', docId: 'doc' });
  old!.say({ id: present!.calls.at(-1)!.id, ok: false, error: 'late', fatal: true });
  old!.crash();
  expect([(await rig.finish(change)).state, rig.events.length, rig.living]).toEqual(['done', 1, [present]]);
});

describe('a twin', () => {
  test('gets the waiting changes before any that a listener sends, and arguments as they were', async () => {
    const rig = await ClientRig.with({ pages: ['trap'] });
    const mark = ['a'];
    await rig.value('annots.create', { mark });
    mark[0] = 'changed by the caller';
    rig.send('core.render', { pageId: 1 });
    rig.send('annots.delete', { mark: 'b' });
    rig.client.subscribe(event => event.type === 'restarted' && rig.send('annots.create', { mark: 'c' }));
    await pass(SECOND);
    expect(await rig.marks()).toEqual(['a', 'b', 'c']);
  });

  test('is told only the owner password that was right', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    for (const password of ['guess', 'owner']) await rig.value('security.checkOwnerPassword', { password });
    await rig.crash();
    expect(rig.workers[1]!.calls.slice(1).map(call => call.args.password)).toEqual(['owner']);
  });

  test.each([
    { why: 'failed', args: { fails: 'No.' }, cancelAt: undefined, marks: ['a', 'c'] },
    { why: 'was cancelled before it began', args: {}, cancelAt: 0, marks: ['a', 'c'] },
    { why: 'stopped at a cancel', args: { yields: true }, cancelAt: 150, marks: ['a', 'c'] },
    { why: 'was cancelled too late', args: {}, cancelAt: 150, marks: ['a', 'b', 'c'] },
  ])('equals the document after a change that $why', async ({ args, cancelAt, marks }) => {
    for (const nextIsQueued of [false, true]) {
      const rig = await ClientRig.with({ pages: [0] });
      const controller = new AbortController();
      rig.send('annots.create', { mark: 'a', cost: 100 });
      const change = rig.send('annots.create', { mark: 'b', cost: 100, ...args }, controller);
      if (nextIsQueued) rig.send('annots.create', { mark: 'c' });
      if (cancelAt !== undefined) setTimeout(() => controller.abort(), cancelAt);
      expect((await rig.finish(change)).state).toBe('failed');
      if (!nextIsQueued) await rig.mark('c');
      expect(await rig.marks()).toEqual(marks);
      await rig.crash();
      expect([rig.events, await rig.marks()]).toMatchObject([[{ identical: true }], marks]);
    }
  });

  test('in which a failed change succeeds is thrown away', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    rig.behaviour.before = ({ args }) => {
      if (args.mark && rig.workers.length === 1) throw new Error('malloc failed');
    };
    await rig.run('annots.create', { mark: 'failed' });
    await rig.crash();
    expect([rig.events, await rig.marks()]).toMatchObject([[{ identical: false, notApplied: [] }], []]);
  });

  test('knows which of two cancelled changes was applied all the same', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    await rig.mark('a');
    const controller = new AbortController();
    const answers = [
      rig.send('annots.create', { mark: 'in time', cost: 700, yields: true }, { signal: controller.signal }),
      rig.send('annots.create', { mark: 'too late', cost: 50, missesCancel: true }, { signal: controller.signal }),
    ];
    await pass(100);
    controller.abort();
    for (const answer of answers) expect((await rig.finish(answer)).error).toBe('CANCELLED');
    await rig.mark('b');
    await rig.crash();
    expect([await rig.marks(), rig.events]).toMatchObject([['a', 'too late', 'b'], [{ identical: true, notApplied: [] }]]);
  });

  test('follows a file that was repaired in idle time', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    rig.workers[0]!.engine.revision++;
    rig.workers[0]!.say({ type: 'refresh', docId: 'doc' });
    await rig.mark('a');
    await rig.crash();
    expect(rig.events).toMatchObject([{ type: 'refreshed' }, { type: 'restarted', identical: true, revision: 2 }]);
  });

  test.each([
    { where: 'goes on', crashesIn: undefined, marks: ['a', 'b', 'c'] },
    { where: 'is dropped when its abort crashed', crashesIn: 'core.abortTransaction', marks: ['a', 'c'] },
  ])('has an open transaction that $where', async ({ crashesIn, marks }) => {
    const rig = await ClientRig.with({ pages: [0] });
    await rig.mark('a');
    await rig.value('core.beginTransaction');
    await rig.mark('b');
    await (crashesIn ? rig.run(crashesIn, { cost: 'trap' }) : rig.crash());
    if (crashesIn) await rig.value('core.beginTransaction');
    await rig.mark('c');
    await rig.value('core.endTransaction');
    expect(await rig.marks()).toEqual(marks);
  });

  test('is impossible beyond 64 MiB of arguments, so that change waits for the drawings before it', async () => {
    const rig = await ClientRig.with({ pages: [100] });
    await rig.value('attachments.add', { file: { bytes: new Uint8Array(40 * MiB) } });
    rig.send('core.render', { pageId: 1 }, { priority: 1 });
    await rig.finish(rig.send('attachments.add', { files: [new ArrayBuffer(30 * MiB)] }, { priority: 200 }));
    const sent = rig.workers[0]!.calls.map(({ priority, checkpoint }) => [priority, checkpoint]);
    expect(sent.slice(2)).toEqual([
      [1, false],
      [1, true],
    ]);
    await rig.crash();
    expect(rig.events).toMatchObject([{ identical: false, notApplied: { length: 2 } }]);
  });
});

describe('a document that cannot be replayed', () => {
  async function savedLarge() {
    const rig = await ClientRig.with({ pages: [0, 0] }, { large: true });
    await rig.value('text.registerFonts');
    await rig.mark('saved');
    await rig.save();
    return rig;
  }

  test('comes back from its file and names what is missing', async () => {
    const rig = await savedLarge();
    await rig.mark('a');
    const culprit = rig.send('annots.create', { cost: 'trap' });
    const behind = ['pages.rotate', 'forms.set', 'core.history'].map(method => rig.send(method, { mark: 'again' }));
    await pass(SECOND);
    expect([culprit, ...behind].map(answer => answer.error)).toEqual([STOPPED_BY_FAULT_ONLY, undefined, RETRY_TEXT, undefined]);
    const notApplied = ['Add a', 'a form entry'];
    expect(rig.events).toMatchObject([{ identical: false, undoLost: true, dirty: true, revision: 3, notApplied }]);
    expect(await rig.value('metadata.get')).toEqual({ marks: ['saved', 'again'], fonts: 1 });
  });

  test('takes no waiting change when its pages differ', async () => {
    const rig = await savedLarge();
    await rig.value('pages.delete', { pageId: 2, mark: 'delete' });
    rig.send('annots.create', { cost: 'trap' });
    expect((await rig.run('pages.rotate')).error).toBe(RETRY_TEXT);
    expect(rig.events).toMatchObject([{ notApplied: ['Add delete', 'a change to the pages'] }]);
  });

  test('comes back from the last snapshot, again and again, but never from one with half a change', async () => {
    const rig = await savedLarge();
    await rig.mark('a');
    const { bytes } = await rig.value<SnapshotResult>('core.snapshot');
    structuredClone(bytes, { transfer: [bytes] });
    for (const pageId of [1, 2]) await rig.value('core.render', { pageId });
    await rig.value('core.beginTransaction');
    await rig.mark('half');
    await rig.value('core.snapshot');
    for (const _ of [1, 2]) await rig.crash();
    expect([rig.events, await rig.marks()]).toMatchObject([
      [{ notApplied: [] }, { notApplied: [] }],
      ['saved', 'a'],
    ]);
  });

  test('never goes back behind a redaction, even when its file is gone', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    await rig.mark('redacted');
    await rig.save();
    await rig.value('core.clearHistory');
    await pass(SECOND);
    rig.disk = undefined;
    await rig.crash();
    expect(await rig.marks()).toEqual(['redacted']);
  });

  test('brings a large document back from its file after a redaction, for which no copy was written', async () => {
    const rig = await ClientRig.with({ pages: [0, 0] }, { large: true });
    await rig.value('pages.delete', { pageId: 1 });
    await rig.save();
    await rig.value('core.clearHistory');
    await rig.crash();
    expect(rig.events).toMatchObject([{ type: 'restarted', dirty: false, notApplied: [], pages: [{ id: 2 }] }]);
    expect(rig.workers.flatMap(worker => worker.methods)).not.toContain('core.snapshot');
  });

  test('names changes from before an earlier reopen when it has to go back further', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    await rig.value('annots.create', { mark: 'a', dropsHistory: true });
    await rig.save();
    await rig.crash();
    rig.disk = undefined;
    await rig.crash();
    expect(rig.events).toMatchObject([
      { notApplied: [], dirty: false },
      { notApplied: ['Add a'], dirty: true },
    ]);
  });

  test.each(['before', 'after'])('refuses changes until a lost transaction is aborted, %s the reopen', async when => {
    const rig = await savedLarge();
    await rig.value('core.beginTransaction');
    const culprit = rig.send('annots.create', { cost: 'trap' });
    if (when === 'after') {
      await rig.finish(culprit);
      for (const method of ['annots.create', 'core.endTransaction']) expect((await rig.run(method)).error).toBe(RETRY_TEXT);
    }
    expect(await rig.value('core.abortTransaction')).toMatchObject({ revision: 2 });
    await rig.mark('a');
    expect(await rig.marks()).toEqual(['saved', 'a']);
  });

  test.each([
    { pageId: 2, expected: 3 },
    { pageId: 1, expected: 2 },
  ])('an edit of page $pageId begun before the reopen then expects revision $expected', async ({ pageId, expected }) => {
    const rig = await savedLarge();
    await rig.mark('on page 1');
    await rig.crash();
    await rig.value('text.commit', { pageId, expectedRevision: 2 });
    expect(rig.worker.calls.at(-1)!.args.expectedRevision).toBe(expected);
  });

  test('keeps a password that was set after its snapshot, and tells it to nobody', async () => {
    const rig = await ClientRig.with({ pages: [0], password: 'secret-1' }, { large: true });
    await rig.mark('a');
    await rig.value('core.snapshot');
    await rig.save({ mode: 'set', userPassword: 'secret-2' });
    const answers = [await rig.run('annots.create', { cost: 'trap' })];
    expect(rig.living[0]!.calls[0]!.args).toMatchObject({ password: 'secret-2', recoveryPoint: false });
    rig.behaviour.before = () => expect.unreachable();
    await rig.crash();
    answers.push(await rig.run('core.history'));
    expect(rig.events.map(event => event.type)).toEqual(['restarted', 'lost']);
    expect(JSON.stringify([answers, rig.events])).not.toContain('secret');
  });

  test('is lost when its file has changed, and can only be closed', async () => {
    const rig = await savedLarge();
    rig.disk = undefined;
    const answers = [rig.send('annots.create', { cost: 'trap' }), rig.send('forms.set')];
    await pass(SECOND);
    answers.push(await rig.run('core.history'), await rig.run('core.close'));
    expect(answers.map(answer => answer.error)).toEqual([LOST_TEXT, LOST_TEXT, LOST_TEXT, undefined]);
    const changes = { notApplied: ['a form entry'], notSaved: ['a form entry'] };
    expect(rig.events).toEqual([{ type: 'lost', docId: 'doc', bytes: undefined, revision: 1, dirty: true, ...changes }]);
    expect(rig.living).toEqual([]);
  });

  test('is lost with its snapshot when no worker starts any more', async () => {
    const rig = await savedLarge();
    await rig.mark('a');
    await rig.value('core.snapshot');
    await rig.mark('b');
    rig.behaviour.startsIn = () => Infinity;
    expect((await rig.run('metadata.get', { cost: 'trap' })).error).toBe(LOST_TEXT);
    expect(decodeFile(rig.eventsOf('lost')[0]!.bytes!).marks).toEqual(['saved', 'a']);
    expect(rig.events).toMatchObject([{ notApplied: ['Add b'], notSaved: ['Add a', 'Add b'] }]);
  });

  test.each([
    { why: 'are older than its file', password: undefined, saves: true, dirty: false },
    { why: 'need a password', password: 'secret', saves: false, dirty: true },
  ])('is lost without the bytes that it was opened from when they $why', async ({ password, saves, dirty }) => {
    const rig = await ClientRig.with({ pages: [0], password });
    await rig.mark('redacted');
    if (saves) await rig.save();
    rig.behaviour.startsIn = () => Infinity;
    await rig.run('metadata.get', { cost: 'trap' });
    expect(rig.events).toMatchObject([{ type: 'lost', bytes: undefined, dirty }]);
  });

  test('never gives the id of a page that it has lost to another', async () => {
    const rig = await savedLarge();
    await rig.value('pages.duplicate', { pageId: 1 });
    await rig.crash();
    expect(await rig.value('pages.duplicate', { pageId: 2 })).toMatchObject({ pages: [{ id: 1 }, { id: 2 }, { id: 4 }] });
  });

  describe('is not reopened for ever', () => {
    async function trappingIn(method: string) {
      const rig = await savedLarge();
      await rig.mark('a');
      rig.behaviour.before = call => {
        if (call.method === method) throw new WebAssembly.RuntimeError('unreachable');
      };
      return rig;
    }

    test.each([
      {
        why: 'a read that the window repeats after each reopen',
        traps: 'pages.fingerprints',
        asks: 'pages.fingerprints',
        args: { pageIds: [1] },
      },
      { why: 'the snapshot for a scout', traps: 'core.snapshot', asks: 'core.render', args: { pageId: 1 } },
    ])('by $why', async ({ traps, asks, args }) => {
      const rig = await trappingIn(traps);
      const ask = () => rig.send(asks, args);
      rig.client.subscribe(ask);
      ask();
      await pass(5 * SECOND);
      await rig.mark('b');
      await rig.finish(ask());
      expect([rig.eventsOf('restarted').length, await rig.marks()]).toEqual([2, ['saved', 'b']]);
    });

    test('by the list of its blocked pages', async () => {
      const rig = await trappingIn('core.setBlockedPages');
      rig.send('core.getLinks', { pageId: 2, cost: 'trap' });
      await pass(5 * SECOND);
      expect([rig.eventsOf('restarted').length, rig.worker.engine.blocked]).toEqual([2, [2]]);
    });

    test('by what its worker reads in idle time', async () => {
      const rig = await savedLarge();
      rig.behaviour.before = ({ method, args }) => {
        if (method === 'core.open' && !args.helper) setTimeout(() => rig.workers.at(-1)!.crash(), 100);
      };
      await rig.crash();
      await pass(5 * SECOND);
      expect(rig.events).toMatchObject([{ type: 'restarted' }]);
    });

    test('but a save is tried as often as the user asks', async () => {
      const rig = await trappingIn('core.save');
      for (const _ of [1, 2]) await rig.run('core.save');
      rig.behaviour.before = () => {};
      await rig.save();
    });
  });
});
