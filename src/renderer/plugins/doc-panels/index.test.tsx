// @vitest-environment happy-dom
// The panels and the dialog over the real engine, whose calls a test can hold back or make fail.
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { engineAnswers, fakeTab } from '../../../../test/support/fakeEngineClient';
import { answerQuestion, resetWindow, shownToast } from '../../../../test/support/fakeWindow';
import { bookmarkedPdf, numberedBookmarks } from '../../../../test/support/fixtures/bookmarkedPdf';
import { numberedPages, pdfOfPages } from '../../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../../test/support/testEngine';
import type { Method } from '../../../shared/engineOperations';
import type { Bridge } from '../../../shared/requests';
import { windowActions } from '../../app/windowActions';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { endEditors, unsentChanges } from '../../state/openEditors';
import { activateTab, addTab, showPage } from '../../state/store';
import plugin from './index';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

const engine = await startTestEngine();
const p4b = { pickFiles: vi.fn<Bridge['p4b']['pickFiles']>(), saveAs: vi.fn<Bridge['p4b']['saveAs']>() };
/** For one call each, in place of the engine's plain answer. */
const nextCall = new Map<string, (answer: () => Promise<unknown>) => unknown>();
host.activate(plugin);

beforeEach(() => {
  resetWindow();
  vi.stubGlobal('pellix', { p4b });
  nextCall.clear();
  engineAnswers.mockImplementation((method, args) => {
    const answer = () => engine.call(method as Method, args as never);
    const special = nextCall.get(method);
    nextCall.delete(method);
    return special ? special(answer) : answer();
  });
});
afterEach(cleanup);

async function openTab(bytes: Uint8Array): Promise<string> {
  const info = await engine.open(bytes);
  act(() => addTab({ ...fakeTab(info.docId), info }));
  return info.docId;
}

async function showPanel(id: string, bytes: Uint8Array): Promise<string> {
  const docId = await openTab(bytes);
  const Panel = host.panels.left.get(id)!.component;
  render(<Panel />);
  return docId;
}

function failNext(method: Method): void {
  nextCall.set(method, () => Promise.reject(new Error('It went wrong.')));
}

/** The call is made at once, and its answer is delivered by the function that this answers. */
function delayNext(method: Method): () => Promise<void> {
  let release!: () => void;
  const released = new Promise<void>(resolve => (release = resolve));
  nextCall.set(method, answer => answer().finally(() => released));
  return () => act(async () => release());
}

const eventually = <Found,>(check: () => Found | Promise<Found>) => waitFor(check, { timeout: 20_000, interval: 5 });
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const click = (name: string) => fireEvent.click(button(name));
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
const stepsOf = async (docId: string) => (await engine.call('core.history', { docId })).journal.steps;

describe('bookmarks', () => {
  const BOOK = bookmarkedPdf([
    { title: 'A', page: 0, children: [{ title: 'A1', closed: true, children: [{ title: 'A1a' }] }] },
    { title: 'B', page: 1 },
    { title: 'C', page: 2 },
  ]);
  /** Each title after one dot for each level below the top. */
  const rows = () =>
    screen
      .queryAllByRole('treeitem')
      .map(row => '.'.repeat(Number(row.getAttribute('aria-level')) - 1) + row.querySelector('.cut')?.textContent);
  const expectRows = (text: string) => eventually(() => expect(rows().join(' ')).toBe(text));
  const row = (title: string) => screen.getByText(title).closest('li')!;

  async function showBook(): Promise<string> {
    const docId = await showPanel('Bookmarks', BOOK);
    await expectRows('A .A1 B C');
    return docId;
  }

  async function name(text: string, key = 'Enter'): Promise<void> {
    const field = await eventually(() => screen.getByLabelText('Bookmark title'));
    type(field, text);
    fireEvent.keyDown(field, { key });
  }

  test('quick edits take turns, and none takes another back', async () => {
    const docId = await showBook();
    const release = delayNext('outline.set');
    click('Add bookmark for the current page');
    await name('New');
    fireEvent.click(row('B'));
    click('Move down');
    click('Move down');
    fireEvent.click(row('C'));
    click('Delete bookmark');
    await release();
    await expectRows('A .A1 New B');
    await act(() => endEditors(docId));
    expect(await stepsOf(docId)).toEqual(['Add bookmark', 'Move bookmark', 'Move bookmark', 'Delete bookmark']);
  });

  test('a new one is for the page that was clicked, also when the click still waits for a change', async () => {
    const docId = await showBook();
    let endChange!: () => void;
    void queueOf(docId).change(() => new Promise<void>(resolve => (endChange = resolve)));
    void queueOf(docId).follow(() => showPage(docId, 2), { selects: true });
    click('Add bookmark for the current page');
    endChange();
    await eventually(() => screen.getByDisplayValue('Page 3'));

    // Nor does a change that ends meanwhile take the field away.
    type(screen.getByDisplayValue('Page 3'), 'My pl');
    const release = delayNext('outline.get');
    await act(() => host.ctx.engine.call('pages.rotate', { docId, pageIds: [1], delta: 90 }));
    await release();
    screen.getByDisplayValue('My pl');
    await name('My place');
    await expectRows('A .A1 B C My place');
  });

  test('a new one is still being named when an edit that was asked for behind it ends', async () => {
    await showBook();
    const endFirst = delayNext('outline.set');
    fireEvent.click(row('B'));
    click('Move down');
    await eventually(() => expect(nextCall.size).toBe(0));
    const endSecond = delayNext('outline.set');
    click('Add bookmark for the current page');
    click('Move up');
    await endFirst();
    await eventually(() => screen.getByLabelText('Bookmark title'));
    await endSecond();
    await name('New');
    await expectRows('A .A1 B New C');
  });

  test('an undo right after an edit takes back that edit, not the one before it', async () => {
    const docId = await showBook();
    fireEvent.doubleClick(row('B'));
    await name('Bee');
    await expectRows('A .A1 Bee C');
    fireEvent.click(row('C'));
    click('Delete bookmark');
    await act(async () => void (await windowActions.undo()));
    await act(() => endEditors(docId));
    await expectRows('A .A1 Bee C');
    expect(await stepsOf(docId)).toEqual(['Rename bookmark', 'Delete bookmark']);
  });

  test('an edit does not bring back what was undone while it read the tree', async () => {
    const docId = await showBook();
    click('Add bookmark for the current page');
    await name('New');
    await act(() => endEditors(docId));
    const release = delayNext('outline.get');
    fireEvent.click(row('B'));
    click('Move down');
    await eventually(() => expect(nextCall.size).toBe(0));
    await act(() => host.ctx.engine.call('core.undo', { docId }));
    await release();
    await act(() => endEditors(docId));
    expect(rows().join(' ')).toBe('A .A1 C B');
  });

  test('a bookmark that is added though the tree could not be read leaves the others alone', async () => {
    failNext('outline.get');
    await showPanel('Bookmarks', BOOK);
    await eventually(() => expect(shownToast()).toBe('It went wrong.'));
    click('Add bookmark for the current page');
    await name('New');
    await expectRows('A .A1 B C New');
  });

  test('a new bookmark stands after the selected one, leads to the current page, and stays selected', async () => {
    const docId = await showBook();
    fireEvent.click(row('A1'));
    act(() => showPage(docId, 2));
    click('Add bookmark for the current page');
    await eventually(() => screen.getByDisplayValue('Page 3'));
    expect(screen.getAllByRole<HTMLButtonElement>('button').filter(each => each.disabled)).toHaveLength(6);
    await name('   ');
    await eventually(() => expect(button('Rename bookmark').disabled).toBe(false));
    await expectRows('A .A1 .Untitled bookmark B C');
    expect(screen.getByRole('treeitem', { selected: true }).textContent).toBe('Untitled bookmark3');
  });

  test('Escape, an empty or unchanged title, an impossible move and a refused question send nothing', async () => {
    const docId = await showBook();
    click('Add bookmark for the current page');
    await name('Dropped', 'Escape');
    for (const [text, key] of [
      ['Dropped', 'Escape'],
      [' ', 'Enter'],
      [' A ', 'Enter'],
    ] as const) {
      fireEvent.keyDown(row('A'), { key: 'F2' });
      await name(text, key);
    }
    for (const move of ['Move up', 'Move in one level', 'Move out one level']) click(move);
    click('Delete bookmark');
    await answerQuestion('Delete "A" and the 2 bookmarks inside it?', null);
    await act(() => endEditors(docId));
    expect([rows().join(' '), await stepsOf(docId), shownToast()]).toEqual(['A .A1 B C', [], '']);
  });

  test('a failed edit is told, drops the new bookmark, and does not stop the next', async () => {
    await showBook();
    failNext('outline.set');
    click('Add bookmark for the current page');
    await name('Lost');
    await eventually(() => expect(shownToast()).toBe('It went wrong.'));
    await expectRows('A .A1 B C');
    fireEvent.click(row('C'));
    click('Move in one level');
    await expectRows('A .A1 B .C');
  });

  test('what was expanded outlasts a change, and a late answer for another document is dropped', async () => {
    const docId = await showBook();
    click('Expand A1');
    fireEvent.doubleClick(row('B'));
    await name('Bee');
    await expectRows('A .A1 ..A1a Bee C');
    const release = delayNext('outline.get');
    await act(() => host.ctx.engine.call('core.undo', { docId }));
    await openTab(bookmarkedPdf([{ title: 'Other' }]));
    await expectRows('Other');
    await release();
    expect(rows()).toEqual(['Other']);
    act(() => activateTab(docId));
    await expectRows('A .A1 B C');
  });

  test.each([
    { when: 'the document is saved', leave: endEditors },
    { when: 'another document comes to the front', leave: () => openTab(numberedPages(1)) },
  ])('a title that is being typed is taken when $when', async ({ leave }) => {
    const docId = await showBook();
    fireEvent.doubleClick(row('B'));
    type(screen.getByLabelText('Bookmark title'), 'Bee');
    await act(async () => void (await leave(docId)));
    await eventually(async () => expect(await stepsOf(docId)).toEqual(['Rename bookmark']));
  });

  test('a recovery copy holds the title that is being typed, and the document does not', async () => {
    const docId = await showBook();
    async function titlesInCopy(): Promise<string> {
      const { bytes } = await engine.call('core.snapshot', { docId, unsent: await unsentChanges(docId) });
      const copy = await engine.open(bytes);
      return (await engine.call('outline.get', { docId: copy.docId })).map(({ title }) => title).join(' ');
    }
    click('Add bookmark for the current page');
    type(await eventually(() => screen.getByLabelText('Bookmark title')), 'New');
    expect(await titlesInCopy()).toBe('A B C New');
    fireEvent.keyDown(screen.getByLabelText('Bookmark title'), { key: 'Escape' });
    fireEvent.doubleClick(await eventually(() => row('B')));
    type(screen.getByLabelText('Bookmark title'), 'Bee');
    expect(await titlesInCopy()).toBe('A Bee C');
    expect(await stepsOf(docId)).toEqual([]);
  });

  test('of 5,000 bookmarks few are drawn, and the keys still reach the last', async () => {
    await showPanel('Bookmarks', bookmarkedPdf(numberedBookmarks(5000)));
    await eventually(() => row('Bookmark 1'));
    fireEvent.keyDown(row('Bookmark 1'), { key: 'End' });
    expect(document.activeElement).toBe(row('Bookmark 5000'));
    expect(rows().length).toBeLessThan(100);
  });
});

describe('attachments', () => {
  const file = (name: string) => ({ name, bytes: new ArrayBuffer(1536) });
  const expectFiles = (...texts: string[]) =>
    eventually(() => expect(screen.queryAllByRole('option').map(row => row.textContent)).toEqual(texts));

  test('files that are picked together are one undo step, and one that fails takes the others with it', async () => {
    const docId = await showPanel('Attachments', numberedPages(1));
    p4b.pickFiles.mockResolvedValueOnce([file('a'), file('b')]);
    click('Attach files');
    await expectFiles('a1.5 KB', 'b1.5 KB');
    await eventually(() => expect(shownToast()).toBe('Attached 2 files. Save to keep them.'));

    p4b.pickFiles.mockResolvedValueOnce([file('c'), { name: 'd', bytes: new ArrayBuffer(2 ** 29 + 1) }]);
    click('Attach files');
    await eventually(() => expect(shownToast()).toBe('Attachments are limited to 512 MB.'));
    expect(await engine.call('attachments.list', { docId })).toHaveLength(2);
    expect(await stepsOf(docId)).toEqual(['Attach 2 files']);
  });

  test('files go to the document that they were picked for, whichever is in front by then', async () => {
    const docId = await showPanel('Attachments', numberedPages(1));
    p4b.pickFiles.mockImplementationOnce(() => openTab(numberedPages(1)).then(() => [file('a'), file('b')]));
    click('Attach files');
    await expectFiles('a1.5 KB', 'b1.5 KB');
    expect(await stepsOf(docId)).toEqual(['Attach 2 files']);
  });

  test('a file on a page names that page, and can be saved though its name is too long for a file', async () => {
    const name = `${'n'.repeat(300)}.txt`;
    const objects = [`<</Subtype/FileAttachment/FS<</F(${name})/EF<</F 5 0 R>>>>>>`];
    await showPanel('Attachments', pdfOfPages([{ content: 'q Q', entries: '/Annots[6 0 R]' }], { objects }));
    await expectFiles(`${name}Page 1 · 3 B`);
    expect(button('Save attachment as').disabled).toBe(true);
    p4b.saveAs.mockResolvedValueOnce({ name: 'short.txt' });
    fireEvent.doubleClick(screen.getByRole('option'));
    await eventually(() => expect(shownToast()).toBe('Saved short.txt.'));
    expect(p4b.saveAs.mock.lastCall![0].suggestedName).toMatch(/^.{1,246}\.txt$/);
  });
});

test('a layer is switched at once, and set back when the engine refuses', async () => {
  const catalog = '/OCProperties<</OCGs[6 0 R]/D<<>>>>';
  await showPanel('Layers', pdfOfPages([{}], { catalog, objects: ['<</Type/OCG/Name(Ink)>>'] }));
  const box = await eventually(() => screen.getByLabelText<HTMLInputElement>('Show Ink'));
  failNext('layers.setVisible');
  fireEvent.click(box);
  expect(box.checked).toBe(false);
  await eventually(() => expect([box.checked, shownToast()]).toEqual([true, 'It went wrong.']));
});

test('the properties dialog keeps its failures to itself, and closes once the changes are made', async () => {
  const docId = await openTab(pdfOfPages([{}, { size: [612, 792] }]));
  showPage(docId, 1);
  const closed = host.execute('docPanels.properties');
  await eventually(() => screen.getByText('216 × 279 mm (Letter), page 2. Page sizes vary.'));
  screen.getByText('Not saved yet');
  const title = screen.getByRole('textbox', { name: 'Title' });
  type(title, '  ');
  expect(button('Save changes').disabled).toBe(true);

  type(title, 'Minutes');
  failNext('metadata.set');
  click('Save changes');
  await eventually(() => expect(screen.getByRole('alert').textContent).toBe('It went wrong.'));
  click('Save changes');
  await closed;
  expect(shownToast()).toBe('Document properties updated. Save the document to keep them.');
  expect(await stepsOf(docId)).toEqual(['Edit document properties']);

  // Right behind an undo it has nothing of what that takes back, and comes once, however often it is asked for.
  let letUndo!: (value?: unknown) => void;
  nextCall.set('core.undo', undo => new Promise(resolve => (letUndo = resolve)).then(undo));
  void windowActions.undo();
  for (let time = 0; time < 2; time++) await act(async () => void host.execute('docPanels.properties'));
  letUndo();
  const again = await eventually(() => screen.getByRole<HTMLInputElement>('textbox', { name: 'Title' }));
  await eventually(() => expect(again.disabled).toBe(false));
  expect([again.value, screen.getAllByRole('dialog').length]).toEqual(['', 1]);
});
