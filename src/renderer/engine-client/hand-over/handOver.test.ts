import { describe, expect, test } from 'vitest';
import { ClientRig, pass, SECOND } from '../../../../test/support/ClientRig';
import type { Cost } from '../../../../test/support/modelEngine';
import { STOPPED_BY_FAULT, STOPPED_TEXT, TOO_COMPLEX_TEXT } from '../errors';

/** A changed document whose second page is being drawn, and has been for long enough that a waiting read has moved it. */
async function handedOver(cost: Cost) {
  const rig = await ClientRig.with({ pages: [0, cost] });
  await rig.mark('a');
  const controller = new AbortController();
  const slow = rig.send('core.render', { pageId: 2 }, controller);
  await rig.value('core.render', { pageId: 1 });
  return { rig, slow, controller };
}

test('calls behind a slow read go on in a twin after four seconds, changes in their order', async () => {
  const rig = await ClientRig.with({ pages: [0, 60 * SECOND] });
  await rig.value('text.registerFonts');
  await rig.mark('seed');
  const [seed] = await rig.marks();
  const slow = rig.send('core.render', { pageId: 2 });
  const changes = [rig.send('annots.create', { mark: 'a' }), rig.send('annots.create', { mark: 'b' }, { priority: 200 })];
  rig.client.subscribe(() => rig.send('annots.create', { mark: 'c' }, { priority: 300 }));
  await pass(4.5 * SECOND);
  expect([slow, ...changes].map(answer => answer.state)).toEqual(['pending', 'done', 'done']);
  expect(rig.events).toMatchObject([{ type: 'restarted', identical: true, notApplied: [], method: 'core.render', pageId: 2 }]);
  expect(await rig.value('metadata.get')).toEqual({ marks: [seed, 'a', 'b', 'c'], fonts: 1 });
});

test('a twin is sent fonts at their place among the changes', async () => {
  const rig = await ClientRig.with({ pages: [0, 60 * SECOND] });
  await rig.mark('before');
  await rig.value('text.registerFonts');
  await rig.mark('after');
  rig.send('core.render', { pageId: 2 });
  rig.send('metadata.get');
  await pass(4.5 * SECOND);
  expect(rig.workers[1]!.methods.slice(1, 4)).toEqual(['annots.create', 'text.registerFonts', 'annots.create']);
});

test.each([
  { why: 'only reads of the same page wait', slow: 'core.render', behind: 'core.text', moves: false },
  { why: 'the slow call is a change', slow: 'annots.create', behind: 'metadata.get', moves: false },
  { why: 'pages are extracted and deleted', slow: 'pages.extract', deleteAfter: true, behind: 'metadata.get', moves: false },
  { why: 'pages are only extracted', slow: 'pages.extract', behind: 'metadata.get', moves: true },
])('when $why, a hand-over is $moves', async ({ slow, deleteAfter, behind, moves }) => {
  const rig = await ClientRig.with({ pages: [0] });
  rig.send(slow, { pageId: 1, cost: 20 * SECOND, deleteAfter });
  await rig.value(behind, behind === 'core.text' ? { pageId: 1 } : {});
  expect(rig.workers.length).toBe(moves ? 2 : 1);
});

test('a twin that comes out different is not tried again', async () => {
  const rig = await ClientRig.with({ pages: [0, 20 * SECOND] });
  await rig.mark('a');
  rig.behaviour.before = ({ method }) => void (method === 'annots.create' && rig.workers[1]!.engine.revision++);
  rig.send('core.render', { pageId: 2 });
  expect(await rig.marks()).toEqual(['a']);
  expect([rig.workers.length, rig.living, rig.events]).toEqual([2, [rig.workers[0]], []]);
});

describe('the old worker', () => {
  test('takes the document back when nothing has changed', async () => {
    const { rig, slow } = await handedOver(10 * SECOND);
    const samePage = rig.send('core.render', { pageId: 2 });
    expect((await rig.finish(slow)).state).toBe('done');
    expect((await rig.finish(samePage)).state).toBe('done');
    expect([rig.workers.length, rig.living]).toEqual([2, [rig.workers[0]]]);
  });

  test('only gives its answer when the twin is busy', async () => {
    const { rig, slow } = await handedOver(10 * SECOND);
    rig.send('metadata.get', { cost: 20 * SECOND });
    expect((await rig.finish(slow)).state).toBe('done');
    expect([rig.living, rig.workers[1]!.methods.at(-1)]).toEqual([[rig.workers[1]], 'metadata.get']);
  });

  test('is not believed after a change: the read runs again', async () => {
    const { rig, slow } = await handedOver(10 * SECOND);
    await rig.mark('b');
    expect((await rig.finish(slow)).value).toMatchObject({ marks: ['a', 'b'] });
  });

  test('never brings back a change that was cancelled while it waited there', async () => {
    const rig = await ClientRig.with({ pages: [0, 10 * SECOND] });
    const controller = new AbortController();
    const slow = rig.send('core.render', { pageId: 2 });
    const change = rig.send('annots.create', { mark: 'unwanted', missesCancel: true }, controller);
    controller.abort();
    await rig.finish(slow);
    expect([change.error, await rig.marks()]).toEqual(['CANCELLED', []]);
  });

  test.each([
    { when: 'its call is cancelled', error: 'CANCELLED', blocked: [] },
    { when: 'it dies', error: STOPPED_BY_FAULT, blocked: [] },
    { when: 'its limit is reached', error: TOO_COMPLEX_TEXT, blocked: [2] },
  ])('ends when $when', async ({ error, blocked }) => {
    const { rig, slow, controller } = await handedOver('hang');
    if (error === 'CANCELLED') controller.abort();
    if (error === STOPPED_BY_FAULT) rig.workers[0]!.crash();
    expect((await rig.finish(slow)).error).toBe(error);
    expect([rig.living, await rig.marks(), rig.workers[1]!.engine.blocked]).toEqual([[rig.workers[1]], ['a'], blocked]);
  });

  test.each([
    { kind: 'literal', error: undefined, events: ['restarted', 'blocked', 'skipped'] },
    { kind: 'regex', error: STOPPED_TEXT, events: ['restarted'] },
  ])('that hangs in a $kind search leads to $events', async ({ kind, error, events }) => {
    const rig = await ClientRig.with({ pages: [0, 'hang'] });
    const search = rig.send('redact.find', { spec: { kind } });
    await rig.marks();
    expect((await rig.finish(search)).error).toBe(error);
    expect(rig.events.map(event => event.type)).toEqual(events);
  });

  test('that finishes a save answers what was to be saved, although a change came meanwhile', async () => {
    const rig = await ClientRig.with({ pages: [0] });
    await rig.mark('a');
    const save = rig.send('core.save', { cost: 10 * SECOND });
    const change = rig.send('annots.create', { mark: 'b' });
    await pass(2 * SECOND);
    expect([change.state, save.state]).toEqual(['done', 'pending']);
    expect((await rig.finish(save)).value).toMatchObject({ revision: 1 });
    expect(rig.workers.flatMap(worker => worker.methods).filter(method => method === 'core.save')).toEqual(['core.save']);
  });

  test.each([
    { meanwhile: 'only read', method: 'metadata.get', notApplied: [] },
    { meanwhile: 'changed', method: 'annots.create', notApplied: ['Add b'] },
  ])('that finishes a save leaves the client able to reopen that file, when the document was $meanwhile', async row => {
    const rig = await ClientRig.with({ pages: [0, 0] }, { large: true });
    await rig.value('pages.delete', { pageId: 1 });
    const save = rig.send('core.save', { cost: 10 * SECOND });
    rig.send(row.method, { mark: 'b', cost: 7 * SECOND });
    rig.disk = (await rig.finish(save)).value as typeof rig.disk;
    await rig.value('core.markSaved', { revision: 1 });
    await rig.crash();
    expect(rig.events.at(-1)).toMatchObject({
      type: 'restarted',
      identical: false,
      pages: [{ id: 2 }],
      notApplied: row.notApplied,
    });
  });
});
