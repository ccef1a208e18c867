// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import {
  answerQuestion,
  edit,
  holdNextCall,
  main,
  openTab,
  operations,
  resetWindow,
  shownToast,
} from '../../../../test/support/fakeWindow';
import type { EngineCall } from '../../../shared/engineOperations';
import { NO_MEMORY_TO_SAVE } from '../../../shared/errorCodes';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { holdEdit } from '../../state/openEditors';
import { noteEarlierRemoval } from '../../state/removals';
import { tabFor, updateInfo, useApp } from '../../state/store';
import { useUI } from '../../state/ui';
import { hasUncopiedMark, markUnsaved } from '../../state/unsavedWork';
import { closeTab } from '../closeTab';
import { copyOneLastTime, startRecoveryCopies } from './recoveryCopies';
import { saveTab } from './saveTab';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

beforeEach(() => {
  resetWindow();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  return startRecoveryCopies();
});

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);
const tick = () => seconds(60);
const copies = () => main.recovery.write.mock.calls.map(([, name, , , revision]) => `${name} at ${revision}`);

async function discard(docId: string): Promise<void> {
  const closing = closeTab(docId);
  await answerQuestion('Save changes to a.pdf?', 'discard');
  await closing;
}
const save = (docId: string) => saveTab(tabFor(docId)!);

test('each revision of an unsaved document is copied once', async () => {
  openTab('saved.pdf');
  const docId = openTab('a.pdf', { dirty: true, encrypted: true });
  await tick();
  await tick();
  await edit(docId);
  await tick();
  expect(copies()).toEqual(['a.pdf at 0', 'a.pdf at 1']);
  expect(main.recovery.write).toHaveBeenLastCalledWith(
    docId,
    'a.pdf',
    'handle of a.pdf',
    expect.any(ArrayBuffer),
    1,
    true,
    false,
    false,
  );
});

test('while the keyring asks for its password, a protected document can be saved and closed', async () => {
  const answers = [holdNextCall(main.recovery.unlock), holdNextCall(main.recovery.unlock)];
  const docId = openTab('a.pdf', { dirty: true, encrypted: true });
  const closed = openTab('a.pdf', { dirty: true, encrypted: true });
  void tick();
  await answers[0]!.reached;
  void tick();
  await answers[1]!.reached;
  await discard(closed);
  const saving = save(docId);
  await answerQuestion('Save encrypted document', 'remove');
  await saving;
  await edit(docId);
  answers.forEach(({ release }) => release());
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 1']));
  expect(shownToast()).not.toContain('Recovery');
});

test('the first copy follows the first change, and copies of changes that were undone are deleted', async () => {
  const docId = openTab('a.pdf');
  await edit(docId);
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 1']), 10_000);
  updateInfo(docId, { dirty: false });
  await vi.waitFor(() => expect(main.recovery.delete).toHaveBeenCalledExactlyOnceWith(docId), 10_000);
  await tick();
  expect([copies(), main.recovery.delete.mock.calls.length]).toEqual([['a.pdf at 1'], 1]);
});

test('what was restored needs no copy of its own until it is changed, and then gets one at once', async () => {
  const docId = openTab('a.pdf', { dirty: true }, { recoverySourceId: 'source' });
  await tick();
  expect(copies()).toEqual([]);
  await edit(docId);
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 1']), 10_000);
});

test('text that is being typed is copied while its editor stays open, and a crash then loses only what follows', async () => {
  const docId = openTab('a.pdf');
  let text = 'one';
  const unsent = (): EngineCall[] => [{ method: 'metadata.set', args: { docId, info: { Title: text } } as never }];
  onTestFinished(holdEdit(docId, () => {}, { unsent }));
  onTestFinished(markUnsaved(docId));
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 0']), 10_000);
  expect(operations['core.snapshot']).toHaveBeenLastCalledWith({ docId, unsent: unsent() });
  await vi.waitFor(() => expect(hasUncopiedMark(docId)).toBe(false));
  await tick();
  text = 'one two';
  window.dispatchEvent(new Event('input'));
  expect(hasUncopiedMark(docId)).toBe(true);
  await tick();
  expect(copies()).toEqual(['a.pdf at 0', 'a.pdf at 0']);
  // A save of revision 0 must leave them alone.
  expect(main.recovery.write.mock.lastCall!.at(-1)).toBe(true);
  window.dispatchEvent(new Event('pointerdown'));
  expect(hasUncopiedMark(docId)).toBe(true);
  await tick();
  expect([hasUncopiedMark(docId), copies().length]).toEqual([false, 2]);
});

test('no copy is taken in the middle of an undo step', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  await seconds(55);
  await host.ctx.history.run('Two halves', async () => {
    await edit(docId);
    await seconds(5);
    expect(copies()).toEqual([]);
    await edit(docId);
  });
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 1']));
});

test('a new interval counts from its change, and is at least 15 seconds', async () => {
  openTab('a.pdf', { dirty: true });
  await seconds(50);
  useApp.setState(({ settings }) => ({ settings: { ...settings, recoveryIntervalSeconds: 10 } }));
  await seconds(14);
  expect(copies()).toEqual([]);
  await seconds(1);
  expect(copies()).toEqual(['a.pdf at 0']);
});

test('a copy that fails is told once and tried again, and the next tab gets its own', async () => {
  openTab('a.pdf', { dirty: true });
  openTab('b.pdf', { dirty: true });
  main.recovery.write.mockImplementation(async (_id, name) => {
    if (name === 'a.pdf') throw new Error('No keyring.');
  });
  await tick();
  expect(shownToast()).toBe('Recovery snapshot: No keyring.');
  useUI.setState({ toast: '' });
  await tick();
  expect([copies(), shownToast()]).toEqual([['a.pdf at 0', 'b.pdf at 0', 'a.pdf at 0'], '']);
});

test.each([
  { when: '200 seconds later', wait: tick },
  { when: 'as the window closes', wait: copyOneLastTime },
])('after a copy that took ten seconds the next one is taken $when', async ({ wait }) => {
  const docId = openTab('a.pdf', { dirty: true });
  const taking = holdNextCall(operations['core.snapshot']);
  await tick();
  await seconds(10);
  taking.release();
  await edit(docId);
  await seconds(190);
  expect(copies()).toEqual(['a.pdf at 0']);
  await wait();
  expect(copies()).toEqual(['a.pdf at 0', 'a.pdf at 1']);
});

test.each([false, true])('the last copy is taken also while a save waits for its dialog (redacted: %s)', async isRedacted => {
  const docId = openTab('a.pdf', { dirty: true });
  if (isRedacted) noteEarlierRemoval(docId);
  const dialog = holdNextCall(main.saveFile);
  const saving = save(docId);
  await dialog.reached;
  await copyOneLastTime();
  expect(copies()).toEqual(['a.pdf at 0']);
  const [, , , , , , redacted] = main.recovery.write.mock.lastCall!;
  expect(redacted).toBe(isRedacted);
  dialog.release();
  await saving;
});

test.each([
  { what: 'a command', begin: (docId: string) => queueOf(docId).change(() => new Promise(() => {})) },
  { what: 'an undo step', begin: () => host.ctx.history.run('Waits', () => new Promise(() => {})) },
])(
  'the last copies are taken also while $what waits for an answer, such as the password of a dropped file',
  async ({ begin }) => {
    openTab('b.pdf', { dirty: true });
    void begin(openTab('a.pdf', { dirty: true }));
    await copyOneLastTime();
    expect(copies()).toEqual(['b.pdf at 0', 'a.pdf at 0']);
  },
);

test('after a save that took as long, the first copy of later changes waits no longer than the save took', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const writing = holdNextCall(operations['core.save']);
  const saving = save(docId);
  await writing.reached;
  await seconds(55);
  writing.release();
  await saving;
  await edit(docId);
  await seconds(10);
  expect(copies()).toEqual([]);
  await tick();
  expect(copies()).toEqual(['a.pdf at 1']);
});

test('what is changed during a slow save is copied when that has ended', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const writing = holdNextCall(operations['core.save']);
  const saving = save(docId);
  await writing.reached;
  await edit(docId);
  await new Promise(resolve => setTimeout(resolve, 6000));
  expect(copies()).toEqual([]);
  operations['core.markSaved'].mockResolvedValueOnce({ ...tabFor(docId)!.info, dirty: true });
  writing.release();
  await saving;
  await vi.waitFor(() => expect(copies()).toEqual(['a.pdf at 1']));
});

test('a document that is too large to be copied is left in peace until it changes', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  engineAnswers.mockRejectedValueOnce(new Error(NO_MEMORY_TO_SAVE));
  await tick();
  await tick();
  await edit(docId);
  await tick();
  expect(copies()).toEqual(['a.pdf at 1']);
});

test.each([
  { what: 'closed', act: discard },
  { what: 'saved', act: save },
])('a copy taken before the document was $what is not written after it', async ({ act }) => {
  const docId = openTab('a.pdf', { dirty: true });
  const taking = holdNextCall(operations['core.snapshot']);
  await tick();
  await act(docId);
  taking.release();
  await tick();
  expect([operations['core.snapshot'].mock.calls.length, copies()]).toEqual([1, []]);
});

test.each([
  { what: 'closing', act: discard, deletion: main.recovery.delete },
  { what: 'saving', act: save, deletion: main.saveFile },
])('$what deletes the copies only when the one on its way has arrived', async ({ act, deletion }) => {
  const docId = openTab('a.pdf', { dirty: true });
  const writing = holdNextCall(main.recovery.write);
  await tick();
  const acting = act(docId);
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(deletion).not.toHaveBeenCalled();
  writing.release();
  await acting;
  expect(deletion).toHaveBeenCalledOnce();
});

test.each([
  { why: 'a save that hangs holds copies back for seconds only', redacted: false, while: ['a.pdf at 0'] },
  { why: 'one that is to make a redaction permanent holds them back to its end', redacted: true, while: [] },
])('$why', async ({ redacted, while: expected }) => {
  const docId = openTab('a.pdf', { dirty: true });
  if (redacted) noteEarlierRemoval(docId);
  const hanging = holdNextCall(main.saveFile);
  const saving = save(docId);
  await new Promise(resolve => setTimeout(resolve, 6000));
  await tick();
  expect(copies()).toEqual(expected);
  hanging.release();
  expect(await saving).toBe(true);
});

test('no copy is taken while a save runs, and again after a cancelled one', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  main.saveFile.mockResolvedValue(null);
  const choosing = holdNextCall(main.saveFile);
  const saving = save(docId);
  await choosing.reached;
  await tick();
  expect(copies()).toEqual([]);
  choosing.release();
  await saving;
  await tick();
  expect(copies()).toEqual(['a.pdf at 0']);
  // The one that was there may have gone.
  await save(docId);
  await tick();
  expect(copies()).toEqual(['a.pdf at 0', 'a.pdf at 0']);
});

test.each([
  { what: 'a slow save that fails', redacted: false, outcome: () => Promise.reject(new Error('The disk is full.')) },
  { what: 'a slow save with a redaction that is cancelled', redacted: true, outcome: async () => null },
])('$what is followed by a copy', async ({ redacted, outcome }) => {
  const docId = openTab('a.pdf', { dirty: true });
  if (redacted) noteEarlierRemoval(docId);
  main.saveFile.mockImplementationOnce(outcome);
  const writing = holdNextCall(operations['core.save']);
  const saving = save(docId).catch(() => {});
  await writing.reached;
  await seconds(50);
  writing.release();
  await saving;
  await tick();
  await tick();
  expect(copies()).toEqual(['a.pdf at 0']);
});
