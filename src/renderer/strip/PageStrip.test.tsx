// @vitest-environment happy-dom
import { cleanup, fireEvent, render, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { changeResult, engineAnswers, fakeTab } from '../../../test/support/fakeEngineClient';
import { windowActions } from '../app/windowActions';
import organize from '../plugins/organize';
import { pastePages } from '../services/pages/commands/pageClipboard';
import { deletePages, rotatePages } from '../services/pages/commands/pageCommands';
import { answerQuestion, useQuestion } from '../services/pages/questions';
import { selectionOf, selectPages } from '../services/pages/store';
import { queueOf } from '../state/engine';
import { host } from '../state/host';
import { activateTab, addTab, showPage } from '../state/store';
import { announcePaint } from '../viewer/images/paintEvent';
import { PageStrip } from './PageStrip';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
const setThumbnail = vi.fn(async () => {});
vi.stubGlobal('pellix', { recent: { setThumbnail } });
vi.stubGlobal('ImageData', class {});
vi.stubGlobal('createImageBitmap', async () => ({ width: 6, height: 8, close() {} }));
vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(600);
const toBlob = vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation(take => take(new Blob(['png'])));
engineAnswers.mockImplementation(method => (method === 'pages.fingerprints' ? { 1: 'a', 2: 'b' } : { fingerprint: 'a' }));
host.activate(organize);
afterEach(cleanup);

test.each([
  { docId: 'a file', handle: 'plain', encrypted: false, sent: ['plain'] },
  { docId: 'a protected file', handle: 'secret', encrypted: true, sent: [] },
  { docId: 'a document without a file', handle: '', encrypted: false, sent: [] },
])(
  'the first page of $docId goes to the recent files of $sent, however often it is shown',
  async ({ docId, handle, encrypted, sent }) => {
    setThumbnail.mockClear();
    toBlob.mockClear();
    const { info, file, ...view } = fakeTab(docId, [1, 2]);
    announcePaint({ docId, pageId: 1 });
    for (let shown = 0; shown < 2; shown++) {
      const { container } = render(<PageStrip tab={{ ...view, info: { ...info, encrypted }, file: { ...file, handle } }} />);
      await waitFor(() => expect(container.querySelector('canvas:not([hidden])')).not.toBeNull(), { timeout: 20_000 });
      cleanup();
    }
    expect(toBlob).toHaveBeenCalledTimes(sent.length);
    await expect.poll(() => setThumbnail.mock.calls).toEqual(sent.map(to => [to, expect.anything()]));
  },
);

test('a key that waits for a command means the pages that were selected before a later click', async () => {
  const tab = fakeTab('busy', [1, 2]);
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  const [first, second] = container.querySelectorAll<HTMLElement>('[role="option"]');
  selectPages('busy', [1]);
  let end = () => {};
  const command = queueOf('busy').change(() => new Promise<void>(resolve => (end = resolve)));
  first!.focus();
  fireEvent.keyDown(first!, { key: 'x', ctrlKey: true });
  fireEvent.click(second!);
  end();
  await command;
  await expect.poll(() => selectionOf('busy').ids).toEqual([2]);
  expect(engineAnswers).toHaveBeenCalledWith('pages.extract', expect.objectContaining({ pageIds: [1] }));
});

test('a command behind a click that waits means the page that was clicked', async () => {
  const tab = fakeTab('quick', [1, 2]);
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  let end = () => {};
  void queueOf('quick').change(() => new Promise<void>(resolve => (end = resolve)));
  void rotatePages(90);
  fireEvent.click(container.querySelectorAll('[role="option"]')[1]!);
  engineAnswers.mockClear();
  const last = rotatePages(90);
  end();
  await last;
  const turned = engineAnswers.mock.calls.filter(([method]) => method === 'pages.rotate');
  expect(turned.map(([, { pageIds }]) => pageIds)).toEqual([[1], [2]]);
});

test('a command behind a dialog or a copy that waits means the page that was in view when it was asked', async () => {
  const tab = fakeTab('calm', [1, 2]);
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  let end = () => {};
  void queueOf('calm').change(() => new Promise<void>(resolve => (end = resolve)));
  void queueOf('calm').ask(() => true);
  fireEvent.keyDown(container.querySelector('[role="option"]')!, { key: 'c', ctrlKey: true });
  engineAnswers.mockClear();
  const turning = rotatePages(90);
  showPage('calm', 1);
  end();
  await turning;
  expect(engineAnswers).toHaveBeenCalledWith('pages.rotate', expect.objectContaining({ pageIds: [1] }));
});

test('a cut that waits as a key is made where it was asked, and a paste into another document waits for it', async () => {
  const tab = fakeTab('source', [1, 2]);
  addTab(fakeTab('target', [1, 2, 3]));
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  const [, second] = container.querySelectorAll<HTMLElement>('[role="option"]');
  selectPages('source', [2]);
  let end = () => {};
  void queueOf('source').change(() => new Promise<void>(resolve => (end = resolve)));
  second!.focus();
  fireEvent.keyDown(second!, { key: 'x', ctrlKey: true });
  cleanup();
  activateTab('target');
  engineAnswers.mockClear();
  engineAnswers.mockImplementation((method, { docId }) => ({
    ...changeResult(1, [1]),
    renamedFields: [],
    files: method === 'pages.extract' && [{ name: `of ${String(docId)}`, bytes: new ArrayBuffer(1), pageCount: 1 }],
  }));
  const pasted = pastePages(0);
  end();
  await pasted;
  const asked = engineAnswers.mock.calls.filter(([method]) => method.startsWith('pages.'));
  expect(asked.map(([method, { docId }]) => `${method} ${String(docId)}`)).toEqual([
    'pages.extract source',
    'pages.delete source',
    'pages.insertFrom target',
  ]);
  expect(asked[2]![1].sources).toMatchObject([{ name: 'of source' }]);
});

test('keys that wait act on their own document and selection, whatever is in front by then', async () => {
  const tab = fakeTab('waiting', [1, 2, 3]);
  addTab(fakeTab('asking', [1, 2]));
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  const first = container.querySelector<HTMLElement>('[role="option"]')!;
  selectPages('waiting', [2]);
  let end = () => {};
  void queueOf('waiting').change(() => new Promise<void>(resolve => (end = resolve)));
  first.focus();
  for (const key of ['c', 'v']) fireEvent.keyDown(first, { key, ctrlKey: true });
  const deletion = deletePages([3]);
  cleanup();
  activateTab('asking');
  void deletePages([1]);
  await waitFor(() => expect(document.querySelector('[role="dialog"]')).not.toBeNull());
  engineAnswers.mockClear();
  engineAnswers.mockImplementation(method => ({
    ...changeResult(1, [1, 2, 4, 3]),
    renamedFields: [],
    files: method === 'pages.extract' && [{ name: 'copied.pdf', bytes: new ArrayBuffer(1), pageCount: 1 }],
  }));
  end();
  await expect.poll(() => engineAnswers.mock.calls.find(([method]) => method === 'pages.insertFrom')?.[1].at).toBe(2);
  await deletion;
  expect(useQuestion.getState().question?.docId).toBe('asking');
  answerQuestion(false);
});

test('an Undo behind a key that waits for a command is dropped with it when the list is left', async () => {
  const tab = fakeTab('left', [1, 2]);
  addTab(tab);
  const { container } = render(<PageStrip tab={tab} />);
  const first = container.querySelector<HTMLElement>('[role="option"]')!;
  let end = () => {};
  void queueOf('left').change(() => new Promise<void>(resolve => (end = resolve)));
  first.focus();
  fireEvent.keyDown(first, { key: 'Delete' });
  const undone = windowActions.undo();
  cleanup();
  end();
  await undone;
  expect(engineAnswers).not.toHaveBeenCalledWith('core.undo', expect.anything());
  await windowActions.undo();
  expect(engineAnswers).toHaveBeenCalledWith('core.undo', expect.anything());
});
