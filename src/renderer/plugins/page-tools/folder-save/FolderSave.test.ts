// Against the main process's own requests, on a real folder.
import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { bufferOf, startFileRequests } from '../../../../../test/support/fileRequests';
import { numberedPages } from '../../../../../test/support/fixtures/pdfFile';
import { putFiles, textIn } from '../../../../../test/support/folderContent';
import { temporaryFolder } from '../../../../../test/support/temporaryFolder';
import type { Payload } from '../../../../shared/requests';
import { FolderSave, type FolderJob, type PlanStep } from './FolderSave';
import { keptLines } from './folderTexts';

// Runs the folder saving against real file requests on a temporary folder, so the tests check the
// folder's content as well as the store. Each test gets a reviewed plan from `reviewIn`, then
// disturbs the folder, the bytes or the making before it calls `write`. The report of open
// documents is replaced by one that does nothing, and the stubbed bridge is taken away after each
// test.
vi.mock('../../../services/pages/reportOpenDocuments', () => ({ reportOpenDocuments: async () => {} }));
afterEach(() => vi.unstubAllGlobals());

const NAMES = ['a.pdf', 'b.pdf', 'c.pdf', 'd.pdf', 'e.pdf'];

/**
 * Stops at the review, with one answer ready for the folder dialog. `step` is a function because
 * each `write` puts a new step into the store.
 */
async function reviewIn(existing: Record<string, string>) {
  const folder = temporaryFolder();
  putFiles(folder, existing);
  const { ask, dialogs } = startFileRequests(temporaryFolder());
  vi.stubGlobal('pellix', {
    chooseSaveFolder: (payload: Payload<'save-folder'>) => ask('save-folder', payload),
    saveFiles: (payload: Payload<'save-files'>) => ask('save-files', payload),
  });
  const files = NAMES.map(name => ({ name, bytes: bufferOf(numberedPages(1)), pageCount: 1 }));
  const job = {
    title: 'Where?',
    nearHandle: '',
    names: NAMES,
    produce: vi.fn<FolderJob['produce']>(async () => files),
    afterSave: vi.fn(async () => {}),
  };
  const save = new FolderSave();
  dialogs.answers.folder.push(folder);
  await save.review(job);
  const state = save.store.getState;
  const step = () => state().step as PlanStep;
  return { folder, dialogs, files, job, save, state, step };
}

test('after a failure on the way the rest is planned again, and written without being made again', async () => {
  const { folder, files, job, save, state, step } = await reviewIn({ 'a.pdf': 'old' });
  // A view on the bytes that `produce` hands out. Zeros make c.pdf fail its check, and setting the
  // pages again later repairs the very file that still waits.
  const third = new Uint8Array(files[2]!.bytes).fill(0);
  // Comes after the first plan, so only the second one can know of it.
  mkdirSync(join(folder, 'd.pdf'));
  await save.write(step(), false);
  expect(state().error).toMatch(/^2 of 5 files were saved\. c\.pdf did not pass its check/);
  expect(step().plan.files.map(file => file.numbered)).toEqual(['c.pdf', 'd (2).pdf', 'e.pdf']);
  expect(keptLines(step().plan.files)).toEqual([
    'd.pdf is the name of a folder here, so it will not be replaced. The new file will be saved as d (2).pdf.',
  ]);
  expect(job.afterSave).not.toHaveBeenCalled();

  third.set(numberedPages(1));
  await save.write(step(), true);
  expect(state()).toMatchObject({ step: { kind: 'done' }, replaced: 1, error: '' });
  expect(state().saved.map(file => file.name)).toEqual(['a.pdf', 'b.pdf', 'c.pdf', 'd (2).pdf', 'e.pdf']);
  // The second attempt wrote the three files that waited, and `afterSave` ran only once nothing
  // was left.
  expect([job.produce.mock.calls.length, job.afterSave.mock.calls.length]).toEqual([1, 1]);
});

test('"Replace" spares a file that has come since the list was shown', async () => {
  const { folder, save, step } = await reviewIn({ 'a.pdf': 'old' });
  putFiles(folder, { 'b.pdf': 'new' });
  await save.write(step(), false);
  // The plan knew b.pdf as a free name, so it was not among the names to replace, and the new file
  // got a number.
  expect([textIn(folder, 'a.pdf'), textIn(folder, 'b.pdf'), textIn(folder, 'b (2).pdf')].map(text => text.slice(0, 4))).toEqual([
    '%PDF',
    'new',
    '%PDF',
  ]);
});

test('files that are ready just after a stop are not written, and going back keeps the folder', async () => {
  const { folder, dialogs, files, job, save, state, step } = await reviewIn({});
  // The stop comes while `produce` is running, so its files are dropped although it still answers
  // them.
  job.produce.mockImplementation(async () => {
    save.stop();
    return files;
  });
  await save.write(step(), true);
  expect(state()).toMatchObject({ step: { kind: 'review' }, error: '', saved: [] });
  expect(readdirSync(folder)).toEqual([]);

  save.back();
  await save.review({ ...job, names: ['z.pdf'] });
  expect(step().plan.files.map(file => file.name)).toEqual(['z.pdf']);
  // Going back clears the step but not the folder, so the second review asks without a dialog.
  expect(dialogs.shown.folder).toHaveLength(1);
});
