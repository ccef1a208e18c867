// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi, type Mock } from 'vitest';
import { engineAnswers } from '../../../../test/support/fakeEngineClient';
import {
  answerQuestion,
  edit,
  fakeFile,
  holdNextCall,
  main,
  openTab,
  operations,
  resetWindow,
  shownToast,
} from '../../../../test/support/fakeWindow';
import type { OpResult } from '../../../shared/documents';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { holdEdit } from '../../state/openEditors';
import { awaitsSave, followRemovals, noteEarlierRemoval, noteRemoval } from '../../state/removals';
import { saveProtection } from '../../state/saveProtection';
import { tabFor } from '../../state/store';
import { toast, useUI } from '../../state/ui';
import { UNEXPECTED } from '../questions';
import { saveTab } from './saveTab';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);

const save = (docId: string, saveAs = false) => saveTab(tabFor(docId)!, saveAs);
const isDirty = (docId: string) => tabFor(docId)!.info.dirty;
const sent = () => main.saveFile.mock.calls.map(([request]) => request);

test.each([
  { why: 'a plain file is replaced', info: {}, rest: {}, request: { saveAs: false, handle: 'handle of a.pdf' } },
  { why: 'a signed one is not', info: { hasSignatures: true }, rest: {}, request: { saveAs: true, hasSignatures: true } },
  { why: 'nor one that was read in part', info: { incomplete: true }, rest: {}, request: { saveAs: true } },
  { why: 'but its copy is', info: { incomplete: true }, rest: { wasSaved: true }, request: { saveAs: false } },
  { why: 'nor a restored one', info: {}, rest: { recoverySourceId: 'old' }, request: { saveAs: true, copiedAt: 0 } },
  {
    why: 'but the copies of both are',
    info: { hasSignatures: true },
    rest: { recoverySourceId: 'old', wasSaved: true },
    request: { saveAs: false, hasSignatures: false },
  },
  {
    why: 'nor a picture',
    info: {},
    rest: { file: fakeFile('my.scan.jpeg', 'image') },
    request: { saveAs: true, suggestedName: 'my.scan.pdf' },
  },
  {
    why: 'nor one that was restored from a copy',
    info: {},
    rest: { file: fakeFile('scan.TIF'), recoverySourceId: 'old' },
    request: { saveAs: true, suggestedName: 'scan.pdf' },
  },
  {
    why: 'a new one has no place yet',
    info: {},
    rest: { file: { ...fakeFile('New.pdf'), handle: '' } },
    request: { saveAs: true, handle: undefined },
  },
])('$why', async ({ info, rest, request }) => {
  const docId = openTab('a.pdf', info, rest);
  await edit(docId);
  expect([await save(docId), isDirty(docId)]).toEqual([true, false]);
  expect(sent()).toMatchObject([{ ...request, recoveryId: docId, savedRevision: 1, expectedPageCount: 3 }]);
});

test('text in an open editor is saved with the rest', async () => {
  const docId = openTab('a.pdf');
  const release = holdEdit(docId, () => edit(docId).then(release));
  await save(docId);
  expect([sent()[0]!.savedRevision, isDirty(docId)]).toEqual([1, false]);
});

test('an undo step that begins behind the question about the password is in the file as a whole', async () => {
  const docId = openTab('a.pdf', { encrypted: true });
  const saving = save(docId);
  await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
  let goOn = () => {};
  const pause = new Promise<void>(resolve => (goOn = resolve));
  const step = host.ctx.history.run('Two halves', () =>
    edit(docId)
      .then(() => pause)
      .then(() => edit(docId)),
  );
  await answerQuestion('Save encrypted document', 'remove');
  await new Promise(resolve => setTimeout(resolve, 20));
  goOn();
  await Promise.all([step, saving]);
  const methods = engineAnswers.mock.calls.map(([method]) => method);
  expect(methods.slice(methods.indexOf('core.beginTransaction'))).toEqual([
    'core.beginTransaction',
    'example.rotate',
    'example.rotate',
    'core.endTransaction',
    'core.save',
    'core.markSaved',
  ]);
});

test.each([
  [1, 'Saved a.pdf. 1 redaction mark is not applied yet: the words under it can still be read.'],
  [2, 'Saved a.pdf. 2 redaction marks are not applied yet: the words under them can still be read.'],
])('saving says that %i redaction marks have removed nothing', async (marks, told) => {
  const docId = openTab('a.pdf');
  const usual = operations['core.save'].getMockImplementation()!;
  operations['core.save'].mockImplementationOnce(args => ({ ...(usual(args) as object), marks }));
  await save(docId);
  expect(shownToast()).toBe(told);
});

test('nothing is saved when an open editor cannot hand its text over, and each time the window says so', async () => {
  const docId = openTab('a.pdf');
  const refuse = () => {
    toast('No font has “x”.');
    return false;
  };
  onTestFinished(holdEdit(docId, refuse));
  for (const _ of [1, 2])
    expect([await save(docId), sent(), shownToast()]).toEqual([false, [], 'No font has “x”. Nothing was saved.']);
});

test('a save that ends behind another document names its own as one in another tab', async () => {
  const docId = openTab('exam.pdf');
  const writing = holdNextCall(main.saveFile);
  const saving = save(docId);
  await writing.reached;
  openTab('page 1.pdf');
  writing.release();
  await saving;
  expect(shownToast()).toBe('Saved exam.pdf, which is in another tab');
});

test.each([
  { why: 'is the same save', meanwhile: () => {}, saveAs: false, revisions: [0] },
  { why: 'follows it when there are newer changes', meanwhile: edit, saveAs: false, revisions: [0, 1] },
  {
    why: 'takes the place of one that waits',
    meanwhile(docId: string) {
      void edit(docId);
      void save(docId);
      void queueOf(docId).change(() => edit(docId));
    },
    saveAs: false,
    revisions: [0, 2],
  },
  { why: 'follows it when it asks for another place', meanwhile: () => {}, saveAs: true, revisions: [0, 0] },
  {
    why: 'follows it when it brings a password',
    meanwhile: (docId: string) => saveProtection.set(docId, { mode: 'set' }),
    saveAs: false,
    revisions: [0, 0],
  },
])('a second save during the first $why, and neither writes what is redacted later', async ({ meanwhile, saveAs, revisions }) => {
  const docId = openTab('a.pdf');
  const writing = holdNextCall(main.saveFile);
  const first = save(docId);
  await writing.reached;
  void meanwhile(docId);
  const second = save(docId, saveAs);
  await queueOf(docId).change(() => edit(docId));
  noteEarlierRemoval(docId);
  await new Promise(resolve => setTimeout(resolve));
  expect(sent()).toHaveLength(1);
  writing.release();
  expect([await first, await second, isDirty(docId), awaitsSave(docId)]).toEqual([true, true, true, true]);
  expect(sent().map(request => request.savedRevision)).toEqual(revisions);
  expect(sent().some(request => request.redactionApplied)).toBe(false);
});

test('cancelling the dialog also ends a save that waited for it, and changes nothing', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  noteEarlierRemoval(docId);
  main.saveFile.mockResolvedValueOnce(null);
  expect(await Promise.all([save(docId, true), save(docId, true)])).toEqual([false, false]);
  expect([sent().length, isDirty(docId), awaitsSave(docId), shownToast()]).toEqual([1, true, true, '']);
});

test.each([
  { why: 'is written, after none', before: false, step: main.saveFile },
  { why: 'is written, after an earlier one', before: true, step: main.saveFile },
  { why: 'is still being made, after none', before: false, step: operations['core.save'] },
  { why: 'is still being made, after an earlier one', before: true, step: operations['core.save'] },
])('a redaction made while a save $why, is left for the next save', async ({ before, step }) => {
  const docId = openTab('a.pdf');
  if (before) noteEarlierRemoval(docId);
  const writing = holdNextCall<unknown[], unknown>(step as Mock);
  const saving = save(docId);
  await writing.reached;
  await edit(docId);
  noteEarlierRemoval(docId);
  writing.release();
  await saving;

  await save(docId);
  expect(shownToast()).toBe('Saved a.pdf. Undo history cleared so the removed content cannot be recovered.');
  await save(docId);
  expect(sent().map(request => request.redactionApplied)).toEqual([before, true, false]);
  expect(operations['core.clearHistory']).toHaveBeenCalledTimes(before ? 2 : 1);
});

test.each([
  { why: 'cancelled', file: null },
  { why: 'written', file: fakeFile('a.pdf') },
])('a redaction that is undone while a save runs, which is then $why, no longer counts', async ({ file }) => {
  const docId = openTab('a.pdf', { dirty: true });
  const step = 'Apply 1 redaction';
  noteRemoval(docId, { steps: [step], position: 1 });
  main.saveFile.mockImplementationOnce(async () => {
    followRemovals(docId, { journal: { steps: [step], position: 0 } } as OpResult);
    return file;
  });
  expect([await save(docId), awaitsSave(docId)]).toEqual([file !== null, false]);
  expect(operations['core.clearHistory']).not.toHaveBeenCalled();
});

test('nor does one whose undo is still under way when the file is written', async () => {
  const docId = openTab('a.pdf', { dirty: true });
  const journal = { steps: ['Apply 1 redaction'], position: 1 };
  noteRemoval(docId, journal);
  const markSaved = operations['core.markSaved'].getMockImplementation()!;
  operations['core.markSaved'].mockImplementationOnce(args => {
    void queueOf(docId).undo(async () => {
      await new Promise(resolve => setTimeout(resolve));
      followRemovals(docId, { journal: { ...journal, position: 0 } } as OpResult);
    });
    return { ...(markSaved(args) as OpResult), journal };
  });
  await save(docId);
  expect([operations['core.clearHistory'].mock.calls, shownToast()]).toEqual([[], 'Saved a.pdf']);
});

test.each([
  { answer: 'yes', deleted: ['left'] },
  { answer: null, deleted: [] },
])('what an earlier session left of a redacted file is deleted when the user says so: $answer', async ({ answer, deleted }) => {
  const entry = { name: 'a.pdf', createdAt: 0, revision: 1, encrypted: false };
  const ids = { left: 'handle of a.pdf', source: 'handle of a.pdf', other: 'handle of b.pdf' };
  main.recovery.list.mockResolvedValue(Object.entries(ids).map(([id, originalHandle]) => ({ ...entry, id, originalHandle })));
  openTab('restored.pdf', {}, { recoverySourceId: 'source' });
  const docId = openTab('a.pdf', { dirty: true });
  await save(docId);
  noteEarlierRemoval(docId);
  const saving = save(docId);
  await vi.waitFor(() => expect(useUI.getState().request?.title).toContain('that an earlier session left unsaved'));
  expect(useUI.getState().request!.initial).toBe(UNEXPECTED);
  useUI.getState().request!.resolve(answer);
  expect([await saving, main.recovery.delete.mock.calls.flat()]).toEqual([true, deleted]);
  expect(shownToast().endsWith('are still kept.')).toBe(!answer);
});

test('a failed clean-up leaves a good save a good one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const docId = openTab('a.pdf', { dirty: true }, { recoverySourceId: 'old' });
  noteEarlierRemoval(docId);
  main.saveFile.mockResolvedValueOnce(fakeFile('copy.pdf'));
  main.recovery.delete.mockRejectedValueOnce(new Error('The folder is read-only.'));
  operations['core.clearHistory'].mockRejectedValueOnce(new Error('Not now.'));
  expect([await save(docId), isDirty(docId), tabFor(docId)!.file.name]).toEqual([true, false, 'copy.pdf']);
  expect(shownToast()).toBe('Saved copy.pdf. The undo history still holds the removed content: Not now.');
  expect(awaitsSave(docId)).toBe(true);
});

test('a new password counts once it was given twice, is offered as the owner password too, and later saves ask nothing', async () => {
  const docId = openTab('a.pdf', { encrypted: true });
  const saving = save(docId);
  await answerQuestion('Save encrypted document', 'set');
  await answerQuestion('New password for opening the saved copy', 'opne');
  await answerQuestion('Repeat the new password for opening the saved copy', 'open');
  await answerQuestion('New password for opening the saved copy', 'open');
  expect(shownToast()).toBe('The passwords do not match. Enter them again.');
  await answerQuestion('Repeat the new password for opening the saved copy', 'open');
  await vi.waitFor(() => expect(useUI.getState().request?.initial).toBe('open'));
  await answerQuestion('New owner password', 'owner');
  await answerQuestion('Repeat the new owner password', 'owner');
  await saving;
  await save(docId);
  const encryption = { mode: 'set', userPassword: 'open', ownerPassword: 'owner' };
  expect(operations['core.save'].mock.calls).toEqual([[{ docId, encryption }], [{ docId, encryption }]]);
  expect(sent().map(request => request.verificationPassword)).toEqual(['open', 'open']);
});

test('a file with one password keeps it without a question for another', async () => {
  const docId = openTab('a.pdf', { encrypted: true });
  const saving = save(docId);
  await answerQuestion('Save encrypted document', 'keep');
  await answerQuestion('Current password for opening the document', 'only');
  expect(await saving).toBe(true);
  const encryption = { mode: 'keep', userPassword: 'only', ownerPassword: 'only' };
  expect(operations['core.save']).toHaveBeenCalledWith({ docId, encryption });
});

test('a file that is only restricted asks for the one password that it has', async () => {
  const docId = openTab('a.pdf', { encrypted: true });
  operations['security.status'].mockResolvedValue({ opensWithoutPassword: true });
  operations['security.checkOwnerPassword'].mockResolvedValue(false);
  const saving = save(docId);
  await answerQuestion('Save encrypted document', 'keep');
  await answerQuestion('Current owner password', 'owner');
  expect(await saving).toBe(true);
  const encryption = { mode: 'keep', userPassword: '', ownerPassword: 'owner' };
  expect(operations['core.save']).toHaveBeenCalledWith({ docId, encryption });
});

test('an empty owner password saves nothing, and removing the protection is noted in the tab', async () => {
  const docId = openTab('a.pdf', { encrypted: true });
  const refused = save(docId);
  await answerQuestion('Save encrypted document', 'keep');
  await answerQuestion('Current password for opening the document', 'open');
  await answerQuestion('Current owner password', '');
  expect([await refused, shownToast(), sent()]).toEqual([false, 'Enter an owner password or cancel the save.', []]);

  const saving = save(docId);
  await answerQuestion('Save encrypted document', 'remove');
  expect([await saving, tabFor(docId)!.info.encrypted]).toEqual([true, false]);
});
