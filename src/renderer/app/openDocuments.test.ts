// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  answerQuestion,
  fakeFile,
  holdNextCall,
  main,
  openNames,
  operations,
  resetWindow,
  shownToast,
} from '../../../test/support/fakeWindow';
import type { DocumentInfo } from '../../shared/documents';
import { host } from '../state/host';
import { useLongWork } from '../state/longWork';
import { activeTab, updateInfo, updateTab, useApp } from '../state/store';
import { request, useUI } from '../state/ui';
import { onWindowDrop, readDropped } from './fileDrops';
import { useFrame } from './frameStore';
import { filesShown, openBytes, openFiles } from './openDocuments';
import { countSignsOfWork } from './typing';
import { windowActions } from './windowActions';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
vi.mock('../engine-client/windowWorkers', () => ({ prepareWorker() {} }));

beforeEach(resetWindow);

const [a, b, c] = [fakeFile('a.pdf'), fakeFile('b.pdf'), fakeFile('c.pdf')];
const open = operations['core.open'];
const opensAsUsual = open.getMockImplementation()!;

function protectWith(secret: string): void {
  open.mockImplementation(args => {
    if (args.password !== secret) throw new Error(args.password ? 'PASSWORD_INCORRECT' : 'PASSWORD_REQUIRED');
    return opensAsUsual(args);
  });
}

test('a file that is opened twice at once gets one tab, and is announced once', async () => {
  const opened = vi.fn();
  onTestFinished(host.ctx.documents.subscribe('opened', opened));
  await Promise.all([openFiles([a, b]), openFiles([a])]);
  expect([openNames(), activeTab()?.file.name, opened.mock.calls.length]).toEqual([['a.pdf', 'b.pdf'], 'a.pdf', 2]);
});

test('a file on a slow drive holds up no other, and comes behind those that were chosen after it, which is said', async () => {
  const slow = holdNextCall(main.readFile);
  const opening = openFiles([a, b, c]);
  useFrame.setState({ starting: false });
  const areShown = filesShown();
  await vi.waitFor(() => expect(openNames()).toEqual(['b.pdf', 'c.pdf']), 10_000);
  await areShown; // Find, asked for meanwhile, doesn't wait for the drive either
  slow.release();
  await opening;
  expect([openNames(), activeTab()?.file.name]).toEqual([['b.pdf', 'c.pdf', 'a.pdf'], 'c.pdf']);
  expect(shownToast()).toBe('a.pdf is open in another tab.');
});

test.each([
  { why: 'is in front, however long it took', press: 'Shift', front: 'b.pdf', told: '' },
  {
    why: 'stays behind when someone moves about in the other one',
    press: 'PageDown',
    front: 'a.pdf',
    told: 'b.pdf is open in another tab.',
  },
])('a slow file $why', async ({ press, front, told }) => {
  countSignsOfWork();
  await openFiles([a]);
  const workspace = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'workspace' }));
  onTestFinished(() => workspace.remove());
  const slow = holdNextCall(main.readFile);
  const opening = openFiles([b]);
  await slow.reached;
  workspace.dispatchEvent(new KeyboardEvent('keydown', { key: press, bubbles: true }));
  await vi.waitFor(() => expect(useLongWork.getState().works).toMatchObject([{ label: 'Opening b.pdf…' }]), 10_000);
  slow.release();
  await opening;
  expect([activeTab()?.file.name, shownToast()]).toEqual([front, told]);
});

test('files that the engine is long at keep their order', async () => {
  const slow = holdNextCall(open);
  const opening = openFiles([a, b, c]);
  await slow.reached;
  await new Promise(resolve => setTimeout(resolve, 2500));
  slow.release();
  await opening;
  expect([openNames(), activeTab()?.file.name]).toEqual([['a.pdf', 'b.pdf', 'c.pdf'], 'c.pdf']);
});

test('the search for a password is no delay: the files behind it wait for its answer', async () => {
  protectWith('secret');
  const opening = openFiles([a, b]);
  await vi.waitFor(() => expect(useUI.getState().request).not.toBeNull());
  await new Promise(resolve => setTimeout(resolve, 2500));
  expect(open).toHaveBeenCalledTimes(1);
  await answerQuestion('Enter document password', 'secret');
  await answerQuestion('Enter document password', 'secret');
  await opening;
  expect([openNames(), activeTab()?.file.name]).toEqual([['a.pdf', 'b.pdf'], 'b.pdf']);
});

test('a file that comes while someone types or chooses a tab stays behind the document that is in front', async () => {
  countSignsOfWork();
  await openFiles([a]);
  const tab = document.body.appendChild(Object.assign(document.createElement('div'), { role: 'tab' }));
  onTestFinished(() => tab.remove());
  const press = (key: string) => new KeyboardEvent('keydown', { key, bubbles: true });
  for (const [file, event, front] of [
    [b, press('Shift'), 'b.pdf'],
    [c, press('x'), 'b.pdf'],
    [fakeFile('d.pdf'), new MouseEvent('click', { bubbles: true }), 'b.pdf'],
  ] as const) {
    const reading = holdNextCall(main.readFile);
    const opening = openFiles([file]);
    await reading.reached;
    tab.dispatchEvent(event);
    reading.release();
    await opening;
    expect(activeTab()?.file.name).toBe(front);
  }
});

test('what is asked for while the first file opens is done in that', async () => {
  useFrame.setState({ starting: true });
  const reading = holdNextCall(main.readFile);
  const opening = openFiles([a]);
  const finding = windowActions.find();
  useFrame.setState({ starting: false });
  await reading.reached;
  expect(useApp.getState().findOpen).toBe(false);
  reading.release();
  await Promise.all([opening, finding]);
  expect(useApp.getState().findOpen).toBe(true);
});

const TOLD_OF_NEWER = 'Another program has changed a.pdf since it was opened here. This tab shows it as it was then.';

test.each([
  { why: 'is read anew', dirty: false, repaired: false, reads: 1, told: '' },
  { why: 'leaves the changes in its tab alone, and says so', dirty: true, repaired: false, reads: 0, told: TOLD_OF_NEWER },
  { why: 'leaves its tab alone while it is only half written', dirty: false, repaired: true, reads: 0, told: TOLD_OF_NEWER },
])('a file that another program has replaced, and that is opened again, $why', async ({ dirty, repaired, reads, told }) => {
  await openFiles([a, b]);
  await openFiles([a]);
  expect(main.readFile).toHaveBeenCalledTimes(2);
  updateInfo(activeTab()!.info.docId, { dirty });
  main.readFile.mockClear();
  main.hasFileChanged.mockResolvedValueOnce(true);
  if (repaired) open.mockImplementationOnce(args => ({ ...(opensAsUsual(args) as DocumentInfo), repaired }));
  await openFiles([a]);
  expect([main.readFile.mock.calls.length, shownToast(), activeTab()?.file.name]).toEqual([reads, told, 'a.pdf']);
  expect(openNames().sort()).toEqual(['a.pdf', 'b.pdf']);
});

test('a file that another document is saved to while it is read gets no second tab', async () => {
  await openFiles([b]);
  const reading = holdNextCall(main.readFile);
  const opening = openFiles([a]);
  await reading.reached;
  updateTab(activeTab()!.info.docId, { file: a });
  reading.release();
  await opening;
  expect([openNames(), operations['core.close'].mock.calls.length]).toEqual([['a.pdf'], 1]);
});

test('two protected files ask for their passwords one after the other', async () => {
  protectWith('secret');
  const opening = Promise.all([openFiles([a]), openFiles([b]), openFiles([c])]);
  await answerQuestion('Enter document password', 'wrong');
  await answerQuestion('Incorrect password. Try again.', 'secret');
  await answerQuestion('Enter document password', null);
  await answerQuestion('Enter document password', 'secret');
  await opening;
  expect([openNames(), shownToast()]).toEqual([['a.pdf', 'c.pdf'], '']);
});

test('a protected file that arrives during another question waits for its answer', async () => {
  protectWith('secret');
  const earlier = request('confirm', 'Delete?');
  const opening = openFiles([a]);
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  useUI.getState().request!.resolve('yes');
  await answerQuestion('Enter document password', 'secret');
  expect([await earlier, await opening.then(openNames)]).toEqual(['yes', ['a.pdf']]);
});

test.each([
  { error: 'DAMAGED_FILE: no pages', told: 'b.pdf is damaged and cannot be opened.' },
  { error: 'UNSUPPORTED_FILE: Brotli', told: 'b.pdf uses a newer kind of PDF that Pellix PDF cannot open yet.' },
  { error: 'This file is not a PDF.', told: 'Could not open b.pdf: This file is not a PDF.' },
])('$error stops only its own file', async ({ error, told }) => {
  open.mockImplementationOnce(opensAsUsual).mockRejectedValueOnce(new Error(error));
  await openFiles([a, b, c]);
  expect([openNames(), shownToast()]).toEqual([['a.pdf', 'c.pdf'], told]);
});

test('two damaged files that are opened together are both named', async () => {
  open.mockRejectedValueOnce(new Error('DAMAGED_FILE: no pages')).mockRejectedValueOnce(new Error('DAMAGED_FILE: no pages'));
  await openFiles([a, b]);
  expect(shownToast()).toBe('a.pdf is damaged and cannot be opened. b.pdf is damaged and cannot be opened.');
});

test('a failure after the engine has opened the file closes the document again', async () => {
  main.recent.viewOf.mockRejectedValueOnce(new Error('The list is gone.'));
  await openFiles([a]);
  expect([openNames(), shownToast()]).toEqual([[], 'Could not open a.pdf: The list is gone.']);
  expect(operations['core.close']).toHaveBeenCalledExactlyOnceWith({ docId: open.mock.results[0]!.value.docId });
});

test.each([
  { defaultZoom: 'fit-width' as const, view: { fit: 'width', zoom: 1140 / 800 } },
  { defaultZoom: 'fit-page' as const, view: { fit: 'page', zoom: 695 / (3200 / 3) } },
  { defaultZoom: 'actual' as const, view: { zoom: 1 } },
  { defaultZoom: 2.5, view: { zoom: 2.5 } },
])('the default zoom $defaultZoom', async ({ defaultZoom, view }) => {
  Object.assign(window, { innerWidth: 1440, innerHeight: 900 });
  useApp.setState(({ settings }) => ({ settings: { ...settings, defaultZoom } }));
  await openFiles([a]);
  expect({ fit: activeTab()!.fit, zoom: activeTab()!.zoom }).toEqual({ ...view, zoom: expect.closeTo(view.zoom) });
});

test('a remembered view holds over the default fit, as far as the file still has its page', async () => {
  const viewState = { page: 12, zoom: 2, rotation: 90, layout: 'cover' } as const;
  main.recent.viewOf.mockResolvedValue(viewState);
  await openFiles([a]);
  expect(activeTab()).toEqual({ ...viewState, page: 2, file: a, info: expect.anything() });
});

test('the engine rereads the file that the tab holds now', async () => {
  await openFiles([a]);
  const { docId } = activeTab()!.info;
  updateTab(docId, { file: b });
  (open.mock.calls[0]![0].source as () => void)();
  expect(main.rereadFile).toHaveBeenCalledWith(b.handle, docId);
});

test('bytes open as an unsaved document without a file', async () => {
  await openBytes(new ArrayBuffer(300), 'Images.pdf');
  expect(activeTab()).toMatchObject({ file: { handle: '', name: 'Images.pdf', size: 300 }, info: { dirty: true }, zoom: 1 });
});

test('of dropped files none is opened when one is refused', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const drop = (...names: string[]) => {
    const dataTransfer = { files: names.map(name => new File([], name)) };
    onWindowDrop(Object.assign(new Event('drop'), { dataTransfer }) as unknown as DragEvent);
  };
  main.registerDroppedFile.mockResolvedValueOnce(c).mockRejectedValueOnce(new Error('This file cannot be opened from a drop.'));
  drop('c.pdf', 'nowhere.pdf');
  drop('a.pdf', 'b.pdf');
  await vi.waitFor(() =>
    expect([openNames(), shownToast()]).toEqual([['a.pdf', 'b.pdf'], 'This file cannot be opened from a drop.']),
  );
});

test("a dropped file that the browser can't read is read by the main process", async () => {
  const unreadable = Object.assign(new File([], 'a.pdf'), { arrayBuffer: () => Promise.reject(new Error('Denied')) });
  main.readSource.mockImplementationOnce(async handle => new TextEncoder().encode(handle).buffer);
  expect(new TextDecoder().decode(await readDropped(unreadable))).toBe(a.handle);
});
