import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeResult, fakeTab, pagesWithIds } from '../../../test/support/fakeEngineClient';
import type { GuardEvent } from '../engine-client/types';
import type { SelectionItem } from '../host/types';
import { applyChange } from './engine';
import { host } from './host';
import { madeAgainAfterReopen } from './madeAgain';
import { onGuardEvent } from './onGuardEvent';
import { awaitsSave, forgetRemovals, noteRemoval } from './removals';
import { addTab, showPage, tabFor, useApp } from './store';
import { notify, useUI } from './ui';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

const write = vi.fn();
const changed = vi.fn();
host.ctx.documents.subscribe('changed', changed);

const reopened = { docId: 'a', pages: pagesWithIds([4, 5]), pageCount: 2, dirty: true, revision: 8 };
const restarted = { type: 'restarted' as const, ...reopened, identical: false, undoLost: false, notApplied: [] };
const lost = {
  type: 'lost' as const,
  docId: 'a',
  bytes: new ArrayBuffer(4),
  revision: 8,
  dirty: true,
  notApplied: ['a comment'],
  notSaved: ['a comment', 'a comment'],
};

beforeEach(() => {
  vi.resetAllMocks();
  vi.useFakeTimers();
  vi.stubGlobal('pellix', { recovery: { write } });
  useUI.setState({ toast: '', notices: [] });
  useApp.setState(useApp.getInitialState());
  forgetRemovals('a');
  addTab(fakeTab('a'));
  showPage('a', 2);
  host.ctx.selection.set([{ id: 'chosen' } as SelectionItem]);
});
afterEach(() => void vi.useRealTimers());

async function toastAfter(event: GuardEvent): Promise<string> {
  onGuardEvent(event);
  await vi.advanceTimersByTimeAsync(2000);
  return useUI.getState().toast;
}

test.each<{ why: string; event: GuardEvent }>([
  { why: 'an identical restart', event: { ...restarted, identical: true, undoLost: true } },
  { why: 'a document without a tab', event: { ...lost, docId: 'closed' } },
  { why: 'pages that a search skipped', event: { type: 'skipped', docId: 'a', method: 'core.search', pages: [1] } },
  { why: 'a stamp that was not checked', event: { type: 'skipped', docId: 'a', method: 'pages.overprinted', pages: [1] } },
])('$why changes nothing and shows nothing', async ({ event }) => {
  const before = useApp.getState();
  expect(await toastAfter(event)).toBe('');
  expect(useApp.getState()).toBe(before);
});

test('other skipped pages are counted', async () => {
  const event: GuardEvent = { type: 'skipped', docId: 'a', method: 'core.render', pages: [1, 2] };
  expect(await toastAfter(event)).toBe('2 pages were left out: too complex to show.');
});

test('a refreshed document reaches its tab, and the selection is dropped', async () => {
  expect(await toastAfter({ type: 'refreshed', ...reopened })).toBe('');
  expect(tabFor('a')).toMatchObject({ page: 1, info: { ...reopened, repaired: true } });
  expect(changed.mock.calls).toEqual([[{ docId: 'a', name: 'a.pdf', pageId: 5, pageCount: 2 }]]);
  expect(host.selected).toEqual([]);
});

test('a reopen names the changes that were lost and not made again meanwhile', async () => {
  setTimeout(() => madeAgainAfterReopen('a form entry'), 1000);
  expect(await toastAfter({ ...restarted, notApplied: ['a form entry', 'a form entry'] })).toBe(
    'Pellix PDF had to reopen this file. Not applied: a form entry. Please make that change again.',
  );
  expect(tabFor('a')!.info.revision).toBe(8);
});

test.each([
  { lost: [], told: ['First', 'Second'], isPending: true },
  { lost: ['Apply 1 redaction'], told: ['First'], isPending: true },
  { lost: ['Apply 1 redaction', 'Apply 1 redaction'], told: [], isPending: false },
])('a redaction is told and awaits its save unless a reopen has lost it: $lost', ({ lost, told, isPending }) => {
  const steps = ['Apply 1 redaction', 'Apply 1 redaction'];
  for (const [at, text] of ['First', 'Second'].entries()) {
    const journal = { steps: steps.slice(0, at + 1), position: at + 1 };
    noteRemoval('a', journal);
    notify('a', text, journal);
  }
  onGuardEvent({ ...restarted, notApplied: lost });
  applyChange('a', changeResult(9));
  expect([useUI.getState().notices.map(({ text }) => text), awaitsSave('a')]).toEqual([told, isPending]);
});

test('what is left of a lost document is kept under an id of its own', async () => {
  expect(await toastAfter(lost)).toMatch(/^a\.pdf could not be reopened\. What .* is kept: .* Not in it: a comment\.$/);
  expect(write.mock.calls).toEqual([['a-kept', 'a.pdf', undefined, lost.bytes, 8, false, false, false]]);
});

test('nothing is said to be kept when there was nothing to write, or the write failed', async () => {
  const advice = 'a.pdf could not be reopened. Close it and open it again.';
  expect(await toastAfter({ ...lost, dirty: false, notApplied: [], notSaved: [] })).toBe(advice);
  expect(write).not.toHaveBeenCalled();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  write.mockRejectedValue(new Error('The disk is full.'));
  expect(await toastAfter(lost)).toBe(`${advice} Not saved: a comment (2).`);
});
