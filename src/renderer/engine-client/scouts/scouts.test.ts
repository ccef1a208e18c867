import { describe, expect, test, vi } from 'vitest';
import { ClientRig, pass, SECOND } from '../../../../test/support/ClientRig';
import type { Cost } from '../../../../test/support/modelEngine';
import { TOO_COMPLEX_TEXT } from '../errors';

/** A document with unsaved work that no twin can bring back. Its pages have one megapixel at scale 1. */
async function risky(pages: Cost[]) {
  const rig = await ClientRig.with({ pages });
  await rig.mark('work');
  await rig.value('core.clearHistory');
  return rig;
}

const scoutJobs = (rig: ClientRig) => rig.scouts.flatMap(scout => scout.calls.slice(1));

test('a document that a twin could bring back needs no scout', async () => {
  const rig = await ClientRig.with({ pages: [0] });
  await rig.mark('work');
  await rig.value('core.render', { pageId: 1 });
  expect(rig.workers.length).toBe(1);
});

describe('a large document that was saved', () => {
  async function saved(pages: Cost[]) {
    const rig = await ClientRig.with({ pages }, { large: true });
    await rig.mark('work');
    await rig.save();
    return rig;
  }

  test('needs no scout while it is clean: a page that breaks the engine costs the history, and no work', async () => {
    const rig = await saved([0, 0, 'trap']);
    await rig.value('core.render', { pageId: 2 });
    await rig.value('core.text', { pageId: 2 });
    expect(rig.workers.length).toBe(1);
    expect((await rig.run('core.render', { pageId: 3 })).error).toBe(TOO_COMPLEX_TEXT);
    expect(rig.eventsOf('restarted')).toMatchObject([{ dirty: false, undoLost: true, notApplied: [] }]);
    expect(await rig.marks()).toEqual(['work']);
  });

  test('still needs one when the client has no way to its file', async () => {
    const rig = new ClientRig();
    await rig.finish(rig.open({ pages: [0, 'trap'] }, { source: undefined }));
    await rig.value('annots.create', { mark: 'work', dropsHistory: true });
    await rig.save();
    await rig.run('core.render', { pageId: 2 });
    expect([rig.eventsOf('restarted'), await rig.marks()]).toEqual([[], ['work']]);
  });

  test('gets a scout at its next change, which is kept for the pages to come without being watched', async () => {
    const rig = await saved([0, 0, 0, 0]);
    rig.behaviour.startsIn = () => 2 * SECOND;
    await rig.mark('more');
    await pass(SECOND);
    expect(rig.scouts.length + rig.living.length).toBe(2); // it hasn't been told to open anything yet
    await rig.value('core.render', { pageId: 2 });
    await pass(100 * SECOND);
    expect(vi.getTimerCount()).toBe(0);
    await rig.value('core.render', { pageId: 3 });
    expect([rig.scouts.length, rig.living.length, scoutJobs(rig).length]).toEqual([1, 2, 2]);
    await rig.save();
    await pass(31 * SECOND);
    expect([rig.living.length, vi.getTimerCount()]).toEqual([1, 0]);
  });

  test('has no scout started again and again for a page that breaks it', async () => {
    const rig = await saved([0, 'trap', 0]);
    await rig.mark('more');
    await rig.run('core.render', { pageId: 2 });
    for (const mark of ['b', 'c', 'd']) await rig.mark(mark);
    expect([rig.scouts.length, rig.living.length]).toEqual([1, 1]);
  });
});

test.each<{ method: string; cost: Cost }>([
  { method: 'core.render', cost: 'hang' },
  { method: 'core.render', cost: 'trap' },
  { method: 'core.text', cost: 'hang' },
])('a $cost in $method costs only a scout', async ({ method, cost }) => {
  const rig = await risky([0, cost]);
  const answers = [rig.send(method, { pageId: 2 }), rig.send(method, { pageId: 2 })];
  await rig.mark('meanwhile');
  await rig.finish(answers[1]!);
  answers.push(await rig.run(method, { pageId: 2 }));
  expect(answers.map(answer => answer.error)).toEqual(Array(3).fill(TOO_COMPLEX_TEXT));
  expect(rig.events).toEqual([{ type: 'blocked', docId: 'doc', pages: [2] }]);
  expect([scoutJobs(rig).length, rig.living, rig.workers[0]!.methods.includes(method)]).toEqual([1, [rig.workers[0]], false]);
});

test.each([
  { cost: 10, sizes: [0.05] },
  { cost: 100, sizes: [0.05, 2] },
])('after a probe of $cost ms the scout has drawn $sizes megapixels, once', async ({ cost, sizes }) => {
  const rig = await risky([cost, 0]);
  for (const _ of [1, 2]) await rig.value('core.render', { pageId: 1, scale: Math.SQRT2 });
  expect(scoutJobs(rig).map(({ args }) => Number(((args.scale as number) ** 2).toFixed(3)))).toEqual(sizes);
  await pass(31 * SECOND);
  expect([rig.living.length, vi.getTimerCount()]).toEqual([1, 0]);
});

test.each(['core.search', 'pages.findBlank'])('%s has each page tried, and leaves out the one that hangs', async method => {
  const rig = await risky([0, 'hang', 0]);
  for (const _ of [1, 2]) await rig.value(method);
  expect(scoutJobs(rig).map(({ args }) => args.pageId)).toEqual([1, 2, 3]);
  expect(rig.eventsOf('skipped')[0]).toEqual({ type: 'skipped', docId: 'doc', method, pages: [2] });
});

test('a search of some pages has only those tried, and vouches for no others', async () => {
  const rig = await risky([0, 0, 0]);
  const tried = () => scoutJobs(rig).map(({ args }) => args.pageId);
  await rig.value('core.search', { range: { from: 0, to: 1 } });
  expect(tried()).toEqual([1]);
  await rig.value('core.search', { range: { from: 1, to: 11 } });
  expect(tried()).toEqual([1, 2, 3]);
});

test('a screenful of changed pages shares one snapshot and one scout, which knows the pages by position', async () => {
  const rig = await risky([0, 5, 5, 5, 'trap']);
  await rig.value('pages.delete', { pageId: 1 });
  await rig.value('core.clearHistory');
  await rig.mark('raises the revision');
  await rig.value('core.undo');
  const callsBefore = rig.workers[0]!.methods.length;
  const answers = [2, 3, 4, 5].map(pageId => rig.send('core.render', { pageId }));
  await pass(SECOND);
  expect(answers.map(answer => answer.error)).toEqual([undefined, undefined, undefined, TOO_COMPLEX_TEXT]);
  expect(rig.workers[0]!.methods.slice(callsBefore).filter(method => method === 'core.snapshot').length).toBe(1);
  expect([rig.scouts.filter(({ calls }) => calls.length > 1).length, rig.living.length]).toEqual([1, 1]);
});

test('a page that hangs in a scout keeps the next ones waiting for seconds only', async () => {
  const rig = await risky([0, 'hang', 0, 0]);
  const hanging = rig.send('core.render', { pageId: 2 });
  const others = [3, 4].map(pageId => rig.send('core.render', { pageId }));
  await pass(6 * SECOND);
  expect([hanging, ...others].map(answer => answer.state)).toEqual(['pending', 'done', 'done']);
  expect(rig.scouts.length).toBe(2);
});

test('a page that waited in a scout which another page took down gets a scout of its own', async () => {
  const rig = await risky(['trap', 'trap', 'trap', 'hang', 0]);
  const answers = [1, 2, 3, 4, 5].map(pageId => rig.send('core.render', { pageId }));
  for (const answer of answers) await rig.finish(answer);
  expect(answers.map(answer => answer.error)).toEqual([...Array(4).fill(TOO_COMPLEX_TEXT), undefined]);
  expect([rig.eventsOf('restarted'), await rig.marks()]).toEqual([[], ['work']]);
});

test('pages that were blocked from the start stay so when another one is', async () => {
  const rig = new ClientRig();
  await rig.finish(rig.open({ pages: ['hang', 'trap', 0] }, { restore: { blocked: [1] } }));
  await rig.value('core.search');
  expect(rig.events).toMatchObject([{ pages: [1, 2] }, { type: 'restarted' }, { type: 'skipped', pages: [1, 2] }]);
});

test.each(['core.open', 'core.render'])('a scout that merely fails in %s gives no verdict', async failing => {
  const rig = await risky([0]);
  rig.behaviour.before = ({ method, args }) => {
    if (method === failing && args.docId !== 'doc') throw new Error('No.');
  };
  await rig.value('core.render', { pageId: 1 });
  expect([rig.events, rig.scouts.length]).toEqual([[], 1]);
});

test('a page changed in an open transaction is not tried on half a change', async () => {
  const rig = await risky([0]);
  await rig.value('core.beginTransaction');
  await rig.mark('half');
  await rig.value('core.render', { pageId: 1 });
  expect(rig.scouts).toEqual([]);
});

test('the copy of a blocked page is blocked before anybody can draw it', async () => {
  const rig = await ClientRig.with({ pages: ['hang'] });
  await rig.run('core.render', { pageId: 1 });
  rig.behaviour.latency = () => 10;
  await rig.value('pages.duplicate', { pageId: 1 });
  expect((await rig.run('core.render', { pageId: 2 })).error).toBe(TOO_COMPLEX_TEXT);
  expect(rig.events).toMatchObject([{ pages: [1] }, { type: 'restarted' }, { type: 'blocked', pages: [1, 2] }]);
});

test('each retry is tried in a scout, twice as patiently, up to eight times', async () => {
  const rig = await ClientRig.with({ pages: ['hang'] });
  const seconds = [];
  for (const _ of [1, 2, 3, 4, 5]) {
    const from = Date.now();
    await rig.run('core.text', { pageId: 1 });
    seconds.push(Math.round((Date.now() - from) / SECOND));
    void rig.client.retryPage('doc', 1);
    await pass(100);
    expect(rig.events.at(-1)).toEqual({ type: 'blocked', docId: 'doc', pages: [] });
  }
  expect([seconds, rig.eventsOf('restarted').length]).toEqual([[30, 60, 120, 240, 240], 1]);
});

test('a retry waits for the reopen that is under way', async () => {
  const rig = await ClientRig.with({ pages: [0] });
  rig.client.subscribe(event => event.type === 'blocked' && rig.client.retryPage('doc', 1));
  await rig.run('core.render', { pageId: 1, cost: 'trap' });
  await rig.value('core.render', { pageId: 1 });
  expect(rig.events).toMatchObject([{ pages: [1] }, { type: 'restarted' }, { pages: [] }]);
});
