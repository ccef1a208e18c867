// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { changeResult, engineAnswers, fakeTab } from '../../../../../test/support/fakeEngineClient';
import { windowActions } from '../../../app/windowActions';
import { host } from '../../../state/host';
import { holdEdit } from '../../../state/openEditors';
import { addTab, tabFor, useApp } from '../../../state/store';
import { followNotices, useUI } from '../../../state/ui';
import { connectAnnotStore } from '../../annotations/store/annotationStore';
import { createAnnotation } from '../../annotations/store/changes';
import { setPageContext } from '../pageContext';
import { addListInSight } from '../sight';
import { selectionOf, selectPages } from '../store';
import { copyPagesTo, insertFiles } from './insertFiles';
import { uniqueDocName } from './openAsNewTab';
import { cutPages, pastePages } from './pageClipboard';
import { duplicatePages, insertBlankAt, removePages, rotatePages } from './pageCommands';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));
setPageContext(host.ctx);
connectAnnotStore(host.ctx);

const sent = () => engineAnswers.mock.calls.flatMap(([method]) => (method === 'annots.list' ? [] : method));
const told = () => useUI.getState().toast;

beforeEach(() => {
  engineAnswers.mockReset();
  useApp.setState({ tabs: [], mode: 'View' });
  useUI.setState({ toast: '' });
  addTab(fakeTab('a'));
  selectPages('a', []);
});

test.each([
  { commits: true, calls: ['typed text', 'pages.rotate'] },
  { commits: false, calls: ['typed text'] },
])('text that is being typed goes first; whether it could is $commits', async ({ commits, calls }) => {
  onTestFinished(
    holdEdit('a', () => {
      engineAnswers('typed text', {});
      return commits;
    }),
  );
  await rotatePages(90);
  expect(sent()).toEqual(calls);
});

test('without pages of its own, a command means the selection where that is seen, and else the page in view', async () => {
  selectPages('a', [2, 3]);
  const turned = async () => {
    await rotatePages(90);
    return engineAnswers.mock.lastCall![1].pageIds;
  };
  const seen = new Set([3]);
  const outOfView = await turned();
  const stop = addListInSight({ docId: 'a', sees: pageId => seen.has(pageId), show: pageId => seen.add(pageId) });
  const inStrip = await turned();
  seen.clear();
  const scrolledAway = await turned();
  useApp.setState({ mode: 'Organize' });
  const inGrid = await turned();
  stop();
  expect({ outOfView, inStrip, scrolledAway, inGrid }).toEqual({
    outOfView: [1],
    inStrip: [2, 3],
    scrolledAway: [1],
    inGrid: [2, 3],
  });
  expect(seen).toContain(2);
});

test.each([
  { failure: 'CANCELLED', toast: '' },
  { failure: 'The write was aborted.', toast: 'The write was aborted.' },
])('the failure "$failure" tells "$toast"', async ({ failure, toast }) => {
  engineAnswers.mockRejectedValue(new Error(failure));
  await rotatePages(90);
  expect(told()).toBe(toast);
});

test('a cut deletes nothing that it could not copy', async () => {
  engineAnswers.mockRejectedValue(new Error('No memory.'));
  await cutPages([1]);
  await pastePages();
  expect([sent(), told()]).toEqual([['pages.extract'], 'Copy or cut pages first.']);
});

test('an attached file that went with its pages is told of until Undo, but for a cut, which brings it along', async () => {
  const notices = () => useUI.getState().notices.flatMap(({ text, isUndone }) => (isUndone ? [] : text));
  engineAnswers.mockImplementation(method =>
    method === 'pages.extract'
      ? { files: [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }] }
      : { ...changeResult(1, [1, 2]), removedFiles: ['data.xml'] },
  );
  await cutPages([3]);
  expect(notices()).toEqual([]);
  await removePages(tabFor('a')!, [2]);
  expect(notices()).toEqual([expect.stringContaining('“data.xml”')]);
  followNotices('a', { journal: { position: 0, steps: ['A change'] } }, false);
  expect(notices()).toEqual([]);
});

test.each([
  { command: 'duplicate', run: () => duplicatePages([1]) },
  { command: 'cut', run: () => cutPages([1]) },
  { command: 'copy from another document', run: () => copyPagesTo('b', [1], 'a', () => 0) },
])('pages that are selected while a $command is at work stay selected', async ({ run }) => {
  const files = [{ name: 'pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  const answer = { ...changeResult(1, [4, 2, 3]), files, inserted: [4], renamedFields: [] };
  engineAnswers.mockReturnValue(answer).mockImplementationOnce(async () => {
    await Promise.resolve();
    selectPages('a', [3]);
    return answer;
  });
  await run();
  expect(selectionOf('a').ids).toEqual([3]);
});

test('a cut stays with its document when another tab comes to the front', async () => {
  engineAnswers.mockImplementation(method => {
    if (method !== 'pages.extract') return changeResult(1, [1, 2]);
    addTab(fakeTab('b'));
    return { files: [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }] };
  });
  await cutPages([3]);
  expect([engineAnswers.mock.lastCall, selectionOf('a').ids]).toEqual([['pages.delete', { docId: 'a', pageIds: [3] }], [2]]);
});

test.each([
  { between: 'nothing', edits: [], brings: ['core.history', 'core.undo', 'pages.move'] },
  { between: 'a change', edits: [1], brings: ['pages.rotate', 'core.history', 'pages.insertFrom'] },
])('with $between between, a cut and a paste send $brings', async ({ edits, brings }) => {
  const files = [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  let revision = 1;
  engineAnswers.mockImplementation(method => {
    if (method === 'pages.extract') return { files };
    if (method !== 'core.history') revision++;
    return { ...changeResult(revision, method === 'core.undo' ? [1, 2, 3] : [2, 3]), renamedFields: [] };
  });
  await cutPages([1]);
  engineAnswers.mockClear();
  for (const _ of edits) await rotatePages(90, [2]);
  await pastePages(2);
  expect(sent()).toEqual(brings);
  if (!edits.length) expect(engineAnswers.mock.lastCall![1]).toEqual({ docId: 'a', pageIds: [1], before: 3 });
});

test('cut pages still return to their places after a paste that failed', async () => {
  const files = [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  let revision = 1;
  engineAnswers.mockImplementation(method =>
    method === 'pages.extract' ? { files } : { ...changeResult(revision++, [2, 3]), renamedFields: [] },
  );
  await cutPages([1]);
  const returning: unknown[] = [];
  engineAnswers.mockImplementation((method, args) => {
    if (method !== 'pages.insertFrom') return changeResult(revision, [2, 3]);
    returning.push(args.returning);
    throw new Error('No memory.');
  });
  await pastePages();
  await pastePages();
  expect(returning).toEqual([true, true]);
});

test.each([
  { keys: [() => cutPages([1]), windowActions.undo], sends: ['pages.extract', 'pages.delete', 'core.undo'] },
  { keys: [duplicatePages, () => rotatePages(90), windowActions.undo], sends: ['pages.duplicate', 'pages.rotate', 'core.undo'] },
  {
    keys: [() => cutPages([1]), windowActions.undo, () => rotatePages(90, [2])],
    sends: ['pages.extract', 'pages.delete', 'core.undo', 'pages.rotate'],
  },
])('Undo at once takes back the last command: $sends', async ({ keys, sends }) => {
  const files = [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  engineAnswers.mockImplementation(async method => {
    await new Promise(resolve => setTimeout(resolve, 5));
    return method === 'pages.extract' ? { files } : changeResult(1);
  });
  await Promise.all(
    keys.map(async (press, position) => {
      await new Promise(resolve => setTimeout(resolve, position));
      await press();
    }),
  );
  expect(sent()).toEqual(sends);
});

test('Undo behind a command that fails takes back nothing, and what is drawn while it waits comes after it', async () => {
  const answer = (method: string) => (method === 'pages.rotate' ? Promise.reject(new Error('No memory.')) : changeResult(1));
  engineAnswers.mockImplementation(answer);
  await Promise.all([rotatePages(90), windowActions.undo()]);
  expect(sent()).toEqual(['pages.rotate']);
  await Promise.all([duplicatePages(), windowActions.undo(), createAnnotation({ docId: 'a', pageId: 1 }, { type: 'Square' })]);
  expect(sent().slice(1)).toEqual(['pages.duplicate', 'core.undo', 'annots.create']);
});

test('a comment that is made while an undo step is open is none of its parts, and outlasts its failure', async () => {
  engineAnswers.mockImplementation(() => changeResult(1));
  const failing = host.ctx.history.run('Fails', () => new Promise((_, reject) => setTimeout(() => reject(new Error('No.')), 20)));
  const made = createAnnotation({ docId: 'a', pageId: 1 }, { type: 'Square' });
  await expect(failing).rejects.toThrow('No.');
  await made;
  expect(sent()).toEqual(['core.beginTransaction', 'core.abortTransaction', 'annots.create']);
});

test('keys that follow a cut at once act on the pages that it leaves', async () => {
  const files = [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  engineAnswers.mockImplementation(method =>
    method === 'pages.extract' ? { files } : { ...changeResult(1, [2, 3]), renamedFields: [] },
  );
  useApp.setState({ mode: 'Organize' });
  selectPages('a', [3]);
  await Promise.all([cutPages([1]), cutPages([1]), pastePages()]);
  // The fake engine doesn't bring the page back, so a copy comes.
  const calls = ['pages.extract', 'pages.delete', 'core.history', 'core.undo', 'pages.insertFrom'];
  expect([sent(), engineAnswers.mock.lastCall![1].at]).toEqual([calls, 2]);
});

test('a place that is chosen while pages are being cut stays before the same page', async () => {
  const files = [{ name: 'a - pages.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }];
  engineAnswers.mockImplementation(method =>
    method === 'pages.extract' ? { files } : { ...changeResult(1, [2, 3]), renamedFields: [] },
  );
  const cut = cutPages([1]);
  await Promise.all([cut, insertBlankAt(2), pastePages(2)]);
  const gaps = engineAnswers.mock.calls.flatMap(([method, { at }]) => (at === undefined ? [] : `${method} ${at}`));
  expect(gaps).toEqual(['pages.insertBlank 1', 'pages.insertFrom 1']);
});

test('only pictures are fitted to a size, and renamed fields are told', async () => {
  engineAnswers.mockReturnValue({ ...changeResult(1, [4, 5, 1, 2, 3]), inserted: [4, 5], renamedFields: [['a', 'a 2']] });
  const files = ['a.PDF', 'scan.JPG'].map(name => ({ name, bytes: new ArrayBuffer(1) }));
  await insertFiles('a', 0, files, { fitTo: [595, 842] });
  expect(engineAnswers.mock.lastCall![1].sources).toEqual([files[0], { ...files[1], fitTo: [595, 842] }]);
  expect([selectionOf('a'), told()]).toEqual([
    { ids: [4, 5], anchor: 4, focus: 5 },
    '1 form field was renamed to keep names unique.',
  ]);
});

test('a new document gets a name that no tab has', () => {
  addTab(fakeTab('A (2)'));
  expect(['b', 'A.PDF'].map(uniqueDocName)).toEqual(['b.pdf', 'A (3).pdf']);
});
