// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeFile, main, openTab, resetWindow } from '../../../test/support/fakeWindow';
import { showPage, useApp } from '../state/store';
import { markUnsaved } from '../state/unsavedWork';
import { rememberViews } from './rememberViews';
import { reportMenuState, reportOpenTabs, reportUnsavedDocuments } from './reports';
import { moveTab } from './tabs';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);

test('the open files are reported when they or their order change', () => {
  const [a, , c] = ['a', 'b', 'c'].map(name => openTab(name, {}, { file: { ...fakeFile(name), handle: name } }));
  onTestFinished(reportOpenTabs());
  moveTab(a!, c!);
  moveTab('', c!);
  openTab('new', {}, { file: { ...fakeFile('new'), handle: '' } });
  moveTab(a!, useApp.getState().tabs[0]!.info.docId);
  expect(main.setOpenFiles.mock.calls.map(([handles]) => handles.join(''))).toEqual(['cab', 'cba', 'bca', 'abc']);
});

test('unsaved documents are reported when they change, and text that is being typed counts as a change', () => {
  onTestFinished(reportUnsavedDocuments());
  const typedIn = openTab('a.pdf');
  showPage(openTab('b.pdf', { dirty: true, revision: 4 }), 1);
  markUnsaved(typedIn)();
  const lists = main.recovery.noteUnsaved.mock.calls.map(([list]) => list.map(({ name, revision }) => `${name} ${revision}`));
  expect(lists).toEqual([['b.pdf 4'], ['a.pdf 1', 'b.pdf 4'], ['b.pdf 4']]);
});

test('only macOS hears of the state of the menu, and only of changes', () => {
  onTestFinished(reportMenuState());
  useApp.setState({ mode: 'Edit' });
  useApp.setState({ platform: 'darwin' });
  showPage(openTab('a.pdf'), 1);
  expect(main.menu.setState.mock.calls.map(([state]) => state.hasDocument)).toEqual([false, true]);
});

test('a view is remembered once it rests, also when another tab has come to the front since', () => {
  vi.useFakeTimers();
  onTestFinished(rememberViews());
  const docId = openTab('a.pdf');
  showPage(docId, 1);
  vi.advanceTimersByTime(249);
  showPage(docId, 2);
  openTab('b.pdf');
  vi.advanceTimersByTime(250);
  expect(main.recent.setView.mock.calls.map(([handle, { page }]) => [handle, page])).toEqual([
    ['handle of a.pdf', 2],
    ['handle of b.pdf', 0],
  ]);
});
