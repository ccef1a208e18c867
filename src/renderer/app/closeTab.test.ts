// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  answerQuestion,
  edit,
  fakeFile,
  holdNextCall,
  main,
  openNames,
  openTab,
  operations,
  resetWindow,
} from '../../../test/support/fakeWindow';
import { PASSWORD_REQUIRED } from '../../shared/errorCodes';
import { holdEdit } from '../state/openEditors';
import { saveProtection } from '../state/saveProtection';
import { tabFor, useApp } from '../state/store';
import { request, useUI } from '../state/ui';
import { answerCloseRequest, closeTab } from './closeTab';
import { openFiles } from './openDocuments';
import { saveTab } from './saving/saveTab';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
vi.mock('../engine-client/windowWorkers', () => ({ prepareWorker() {} }));

beforeEach(resetWindow);

const aMoment = () => new Promise(resolve => setTimeout(resolve));

test('a tab without changes closes unasked, and nothing of it is kept', async () => {
  const docId = openTab('a.pdf');
  saveProtection.set(docId, { mode: 'set', userPassword: 'secret' });
  expect(await Promise.all([closeTab(docId), closeTab(docId)])).toEqual([true, true]);
  expect([openNames(), saveProtection.has(docId)]).toEqual([[], false]);
  expect([operations['core.close'].mock.calls, main.recovery.delete.mock.calls]).toEqual([[[{ docId }]], [[docId]]]);
});

test('text in an open editor counts as a change', async () => {
  const docId = openTab('a.pdf');
  const release = holdEdit(docId, () => edit(docId).then(release));
  const closing = closeTab(docId);
  await answerQuestion('Save changes to a.pdf?', null);
  expect([await closing, openNames()]).toEqual([false, ['a.pdf']]);
});

test('so does a change that the engine is still working on', async () => {
  const docId = openTab('a.pdf');
  const working = holdNextCall(operations['example.rotate']);
  void edit(docId);
  const closing = closeTab(docId);
  await aMoment();
  working.release();
  await answerQuestion('Save changes to a.pdf?', null);
  expect(await closing).toBe(false);
});

test('a second tab that is closed meanwhile is asked about after the first and its save, whose answers are not taken for it', async () => {
  const [slow, other] = [openTab('slow.pdf'), openTab('other.pdf', { dirty: true, encrypted: true })];
  const working = holdNextCall(operations['example.rotate']);
  void edit(slow);
  const closing = [closeTab(slow), closeTab(other)];
  await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
  working.release();
  await aMoment();
  await aMoment();
  const status = holdNextCall(operations['security.status']);
  await answerQuestion('Save changes to other.pdf?', 'save');
  await status.reached;
  await aMoment();
  expect(useUI.getState().request).toBeNull();
  status.release();
  const writing = holdNextCall(main.saveFile);
  await answerQuestion('Save encrypted document', 'remove');
  await answerQuestion('Save changes to slow.pdf?', null);
  writing.release();
  expect([await Promise.all(closing), openNames()]).toEqual([[false, true], ['slow.pdf']]);
});

test('a tab that closes late takes no answer that is meant for another question', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const other = request('encryption', 'Save encrypted document');
  const closing = closeTab(docId);
  await aMoment();
  await answerQuestion('Save encrypted document', 'remove');
  await answerQuestion('Save changes to a.pdf?', null);
  expect([await other, await closing]).toEqual(['remove', false]);
});

test('an editor that cannot hand its text over keeps the tab open', async () => {
  const docId = openTab('a.pdf');
  onTestFinished(holdEdit(docId, () => false));
  expect([await closeTab(docId), openNames()]).toEqual([false, ['a.pdf']]);
});

test('a change made while the closing save runs is asked about again', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const writing = holdNextCall(main.saveFile);
  const closing = closeTab(docId);
  await answerQuestion('Save changes to a.pdf?', 'save');
  await writing.reached;
  await edit(docId);
  writing.release();
  await answerQuestion('Save changes to a.pdf?', 'save');
  expect([await closing, main.saveFile.mock.calls.map(([request]) => request.savedRevision)]).toEqual([true, [0, 1]]);
});

test('closing waits for a save that is running, and then has nothing to ask', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const writing = holdNextCall(main.saveFile);
  void saveTab(tabFor(docId)!);
  await writing.reached;
  const closing = closeTab(docId);
  await aMoment();
  expect([openNames(), useUI.getState().request]).toEqual([['a.pdf'], null]);
  writing.release();
  expect([await closing, openNames()]).toEqual([true, []]);
});

test('a save that fails keeps the tab and the window open', async () => {
  openTab('a.pdf', { dirty: true });
  main.saveFile.mockRejectedValueOnce(new Error('The disk is full.'));
  const closing = answerCloseRequest();
  await answerQuestion('Save changes to a.pdf?', 'save');
  await expect(closing).rejects.toThrow('The disk is full.');
  expect([openNames(), main.window.answerClose.mock.calls]).toEqual([['a.pdf'], []]);
});

test('the window asks about each tab in turn, and stays when one is kept, with all that had no changes', async () => {
  openTab('unchanged.pdf');
  openTab('a.pdf', { dirty: true }, { recoverySourceId: 'old' });
  openTab('b.pdf', { dirty: true });
  const closing = answerCloseRequest();
  await answerQuestion('Save changes to a.pdf?', 'discard');
  await answerQuestion('Save changes to b.pdf?', null);
  await closing;
  expect([openNames(), main.window.answerClose.mock.calls]).toEqual([['unchanged.pdf', 'b.pdf'], []]);
  expect(main.recovery.delete).not.toHaveBeenCalledWith('old');
});

test('a file that is opened while the window asks stays, and the window with it', async () => {
  openTab('a.pdf', { dirty: true });
  const closing = answerCloseRequest();
  await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
  await openFiles([fakeFile('late.pdf')]);
  await answerQuestion('Save changes to a.pdf?', 'discard');
  await closing;
  expect([openNames(), main.window.answerClose.mock.calls]).toEqual([['late.pdf'], []]);
});

test('the document that the closing window asks about is in front', async () => {
  const [first, second] = [openTab('a.pdf', { dirty: true }), openTab('a.pdf', { dirty: true })];
  const closing = answerCloseRequest();
  for (const docId of [first, second]) {
    await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
    expect(useApp.getState().activeId).toBe(docId);
    await answerQuestion('Save changes to a.pdf?', 'discard');
  }
  await closing;
});

test('what is open when the window is closed does not stay over another document', async () => {
  openTab('a.pdf', { dirty: true });
  const front = openTab('b.pdf');
  const printing = request('print', 'Print document', '3');
  const sanitizing = document.body.appendChild(document.createElement('div'));
  sanitizing.role = 'dialog';
  onTestFinished(() => sanitizing.remove());
  const closing = answerCloseRequest();
  await answerQuestion('Save changes to a.pdf?', null);
  expect([await printing, await closing, useApp.getState().activeId]).toEqual([null, undefined, front]);
});

test('files behind one that waits for its password keep no window open that has nothing to save', async () => {
  openTab('a.pdf');
  operations['core.open'].mockRejectedValueOnce(new Error(PASSWORD_REQUIRED));
  const opening = openFiles([fakeFile('locked.pdf'), fakeFile('next.pdf')]);
  await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
  const deleting = holdNextCall(main.recovery.delete);
  const closing = answerCloseRequest();
  await deleting.reached;
  await aMoment();
  deleting.release();
  await closing;
  expect(main.window.answerClose).toHaveBeenCalledOnce();
  await answerQuestion('Enter document password', null);
  await opening;
});

test('the window closes only when the recovery copies of its last tab are deleted', async () => {
  const deleting = holdNextCall(main.recovery.delete);
  void closeTab(openTab('a.pdf'));
  await deleting.reached;
  const closing = answerCloseRequest();
  await aMoment();
  expect(main.window.answerClose).not.toHaveBeenCalled();
  deleting.release();
  await closing;
  expect(main.window.answerClose).toHaveBeenCalledOnce();
});

test('a document that the engine fails to close leaves no tab and no recovery copy', async () => {
  const docId = openTab('a.pdf');
  operations['core.close'].mockRejectedValueOnce(new Error('PDF engine failed.'));
  await expect(closeTab(docId)).rejects.toThrow('PDF engine failed.');
  expect([openNames(), main.recovery.delete.mock.calls]).toEqual([[], [[docId]]]);
});
