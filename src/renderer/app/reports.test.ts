// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeFile, main, openTab, resetWindow } from '../../../test/support/fakeWindow';
import { showPage, useApp } from '../state/store';
import { rememberViews } from './rememberViews';
import { reportMenuState, reportOpenTabs } from './reports';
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
