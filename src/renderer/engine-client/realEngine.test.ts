// The client over the real engine, with files that really hang and trap it.
import { afterEach, expect, test, vi } from 'vitest';
import { createThreadClient, createThreadWorker } from '../../../test/support/engineClient';
import { endlessPage, trappingPage, untouchablePage } from '../../../test/support/fixtures/hostilePages';
import { numberedPages, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import type { RereadResult } from '../../shared/files';
import type { CreateAnnotationRequest } from '../../shared/operations/annots';
import { STOPPED_BY_FAULT, STOPPED_BY_FAULT_ONLY, TOO_COMPLEX_TEXT } from './errors';
import type { EngineClient, GuardEvent } from './types';

const docId = 'doc';
let client: EngineClient;
afterEach(() => {
  client.terminate();
  vi.unstubAllGlobals();
});

/** Limits are shortened only while a worker is known to hang, so that a busy machine stops nothing that is sound. */
const scaleLimits = (scale: number) => vi.stubGlobal('__pellixGuardScale', scale);

async function open(file: Uint8Array<ArrayBuffer>, { large = false } = {}) {
  const session = {
    events: [] as GuardEvent[],
    disk: { bytes: file.slice().buffer, revision: null } as RereadResult,
    /** The next call that starts is the last that its worker does. */
    killAtStart: false,
    /** How often a worker has said that it is at the second page. */
    visitsToPage2: 0,
  };
  client = createThreadClient({ tick: 20, keepBytesUpTo: large ? 0 : undefined, createWorker });
  client.subscribe(event => {
    session.events.push(event);
    scaleLimits(1);
  });
  await client.call('core.open', { docId, bytes: file.buffer, source: async () => structuredClone(session.disk) });
  return session;

  function createWorker() {
    scaleLimits(1);
    const worker = createThreadWorker();
    worker.thread.on('message', message => {
      if (message.type === 'page' && message.pageId === 2) session.visitsToPage2++;
      if (message.type !== 'started' || !session.killAtStart) return;
      session.killAtStart = false;
      worker.thread.removeAllListeners('message');
      void worker.thread.terminate();
    });
    return worker;
  }
}

const rotate = (pageId: number) => client.call('example.rotate', { docId, pageId });
const draw = (pageId: number) => client.call('core.render', { docId, pageId, scale: 0.2 });
const failureOf = (call: Promise<unknown>) => call.then(() => 'no failure', String);
const rotations = async () => (await client.call('core.pageInfo', { docId })).map(page => page.rotation);

test('work goes on beside a page that draws forever, in this document and in others', async () => {
  const session = await open(endlessPage());
  await rotate(1);
  const endless = failureOf(draw(2));
  await expect.poll(() => session.visitsToPage2).toBe(1);
  await client.call('core.open', { docId: 'other', bytes: numberedPages(1).buffer });
  await client.call('core.render', { docId: 'other', pageId: 1, scale: 1 });

  scaleLimits(0.2);
  await Promise.all([rotate(3), draw(1)]);
  scaleLimits(0.0001);
  expect(await endless).toBe(TOO_COMPLEX_TEXT);
  expect(session.events.slice(0, 2)).toMatchObject([{ type: 'restarted', identical: true }, { type: 'blocked' }]);
  expect(await client.call('core.search', { docId, query: 'Page' })).toMatchObject([{ pageId: 1 }, { pageId: 3 }]);
  await client.call('core.undo', { docId });
  expect(await rotations()).toEqual([90, 0, 0]);
});

test('a page that traps costs neither a change nor the history', async () => {
  const { events } = await open(trappingPage());
  await rotate(1);
  await failureOf(client.call('example.rotate', { docId, pageId: 1, degrees: 45 }));
  await rotate(3);
  await client.call('core.undo', { docId });
  const before = await client.call('core.snapshot', { docId });
  const [failure] = await Promise.all([failureOf(draw(2)), draw(3)]);
  expect([failure, events]).toMatchObject([TOO_COMPLEX_TEXT, [{ pages: [2] }, { identical: true }]]);
  expect(Buffer.from((await client.call('core.snapshot', { docId })).bytes)).toEqual(Buffer.from(before.bytes));
  await client.call('core.redo', { docId });
  expect(await rotations()).toEqual([90, 0, 90]);
});

async function redactPage1() {
  await client.call('redact.markAreas', { docId, pageId: 1, rects: [[0, 0, 600, 90]] });
  const options = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
  return client.call('redact.apply', { docId, options });
}
const erase = () => client.call('erase.area', { docId, pageId: 1, rect: [0, 0, 600, 90], scope: 'all' });

test.each([
  { what: 'a redaction', how: 'traps', file: trappingPage, run: redactPage1, report: { applied: true, unseenCopies: [1] } },
  { what: 'a redaction', how: 'hangs', file: endlessPage, run: redactPage1, report: { applied: true, unseenCopies: [1] } },
  { what: 'the eraser', how: 'traps', file: trappingPage, run: erase, report: { blockedPages: [1] } },
  { what: 'the eraser', how: 'hangs', file: endlessPage, run: erase, report: { blockedPages: [1] } },
])('$what leaves out another page that $how, goes on, and outlives its worker', async ({ how, file, run, report }) => {
  const session = await open(file());
  const answer = run();
  if (how === 'hangs') {
    await expect.poll(() => session.visitsToPage2).toBe(1);
    scaleLimits(0.0001);
  }
  expect(await answer).toMatchObject(report);
  expect(session.events).toMatchObject([{ type: 'blocked', pages: [2] }, { identical: true }, { type: 'skipped' }]);
  session.killAtStart = true;
  expect(await failureOf(rotate(3))).toBe(STOPPED_BY_FAULT);
  const { text } = await client.call('core.text', { docId, pageId: 1 });
  expect(text.trim()).toBe('');
});

test.each([
  { how: 'traps', file: trappingPage },
  { how: 'hangs', file: endlessPage },
])('a scout takes the blow of a page that $how when no twin could bring the work back', async ({ how, file }) => {
  const session = await open(file());
  await rotate(1);
  await client.call('core.clearHistory', { docId });
  const failure = failureOf(draw(2));
  if (how === 'hangs') {
    await expect.poll(() => session.visitsToPage2).toBe(1);
    scaleLimits(0.0001);
  }
  expect(await failure).toBe(TOO_COMPLEX_TEXT);
  await draw(3);
  expect([session.events, await rotations()]).toEqual([[{ type: 'blocked', docId, pages: [2] }], [90, 0, 0]]);
});

test('a page that traps even the telling that it is blocked leaves the others readable', async () => {
  await open(untouchablePage());
  expect(await failureOf(draw(2))).toBe(TOO_COMPLEX_TEXT);
  expect(await client.call('core.search', { docId, query: 'Page' })).toMatchObject([{ pageId: 1 }, { pageId: 3 }]);
});

test('a worker killed in a change leaves every answered change', async () => {
  const session = await open(numberedPages(3));
  await rotate(1);
  session.killAtStart = true;
  const [failure] = await Promise.all([failureOf(rotate(2)), rotate(3)]);
  expect([failure, await rotations()]).toEqual([STOPPED_BY_FAULT, [90, 0, 90]]);
});

test('a worker killed after a copy with typed text comes back the same, without that text', async () => {
  const session = await open(numberedPages(1));
  const note = (contents: string): CreateAnnotationRequest => ({
    docId,
    pageId: 1,
    spec: { type: 'Text', rect: [9, 9, 29, 29], contents },
  });
  await rotate(1);
  await client.call('core.snapshot', { docId, unsent: [{ method: 'annots.create', args: note('Half') }] });
  const { annotId } = await client.call('annots.create', note('Whole'));
  session.killAtStart = true;
  await failureOf(rotate(1));
  expect(session.events).toMatchObject([{ identical: true }]);
  const { items } = await client.call('annots.list', { docId });
  expect(items).toMatchObject([{ id: annotId, contents: 'Whole' }]);
});

test('a large, protected file comes back from its snapshot, protected, with a report of the rest', async () => {
  const session = await open(numberedPages(3), { large: true });
  const encryption = { mode: 'set', userPassword: 'user-secret', ownerPassword: 'owner-secret' } as const;
  session.disk = await client.call('core.save', { docId, encryption });
  await client.call('core.markSaved', { docId, revision: 0, encryption });
  await rotate(1);
  await client.call('core.snapshot', { docId });
  await rotate(2);
  session.killAtStart = true;
  expect([await failureOf(rotate(3)), await rotations()]).toEqual([STOPPED_BY_FAULT_ONLY, [90, 0, 0]]);
  expect(session.events).toMatchObject([{ identical: false, undoLost: true, dirty: true, notApplied: ['Rotate page 2'] }]);
  const { bytes } = await client.call('core.save', { docId });
  expect(await failureOf(client.call('core.open', { bytes }))).toContain('PASSWORD_REQUIRED');
});

test('a large file whose bytes the workers share comes back whole after a save, with its undo steps', async () => {
  vi.stubGlobal('crossOriginIsolated', true);
  const session = await open(numberedPages(3), { large: true });
  vi.unstubAllGlobals();
  await rotate(1);
  await client.call('core.save', { docId });
  await client.call('core.markSaved', { docId, revision: 1 });
  await rotate(2);
  session.killAtStart = true;
  await failureOf(rotate(3));
  expect(session.events).toMatchObject([{ identical: true, undoLost: false, notApplied: [] }]);
  await client.call('core.undo', { docId });
  expect(await rotations()).toEqual([90, 0, 0]);
});

test('a file that was repaired in idle time still has a twin', async () => {
  // More objects than are read at opening, the last of which is not where the table says.
  const objects = Array<string>(150_000).fill('<</A[1 2 3]>>');
  const sound = Buffer.from(pdfOfPages([{ text: 'Page 1' }], { objects })).toString('latin1');
  const session = await open(new Uint8Array(Buffer.from(sound.replace(/\d{10}(?= 00000 n \ntrailer)/, '0000000009'), 'latin1')));
  await expect.poll(() => session.events).toMatchObject([{ type: 'refreshed', revision: 1 }]);
  await rotate(1);
  session.killAtStart = true;
  await failureOf(rotate(1));
  expect(session.events[1]).toMatchObject({ type: 'restarted', identical: true, revision: 2 });
  expect(await client.call('core.history', { docId })).toMatchObject({ revision: 2, journal: { position: 1 } });
});
