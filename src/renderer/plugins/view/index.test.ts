// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { changeResult, engineAnswers } from '../../../../test/support/fakeEngineClient';
import { main, openTab, resetWindow, shownToast } from '../../../../test/support/fakeWindow';
import { useFrame } from '../../app/frameStore';
import { windowActions } from '../../app/windowActions';
import { host } from '../../state/host';
import { actions } from '../../state/windowHooks';
import { activeTab, useApp } from '../../state/store';
import { useUI } from '../../state/ui';
import { useViewer } from '../../viewer/viewerHandle';
import view from '.';

// Vitest lifts this above the imports, so the modules imported above already get the fake client.
vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

// Activated once for all tests, because it registers the commands and shortcuts that they run. The
// window's state is what starts afresh before each test.
host.activate(view);
// The commands look their action up when they run, so it is enough to fill these in after the
// activation.
Object.assign(actions, windowActions);
beforeEach(resetWindow);

/**
 * Goes from the key to the command, as a real press would, so a test that uses it checks the
 * binding too. The plugin registers 'Ctrl+Z' and the tests ask for 'ctrl+z'. The command's result
 * is returned, so that a test can wait for it.
 */
const press = (shortcut: string) => host.execute(host.keybindings.get(shortcut)!);

test('without a document, the commands that need one do nothing', async () => {
  useFrame.setState({ starting: false });
  // Taken after the frame is set up and before the first command, so any change of the app's state
  // by one of them shows.
  const before = useApp.getState();
  for (const name of ['save', 'saveAs', 'undo', 'redo', 'print', 'zoomIn', 'zoomOut', 'rotateView', 'layout', 'marquee']) {
    await host.execute(`view.${name}`);
  }
  expect([useApp.getState(), engineAnswers.mock.calls, main.saveFile.mock.calls]).toEqual([before, [], []]);
});

test('where a drag moves pages, none is kept for zooming', async () => {
  openTab('a.pdf');
  // Covered stands for a view in which a drag moves pages. The marquee must then stay off, and the
  // toast must say why.
  useViewer.setState({ size: { width: 900, height: 600, outerHeight: 600 }, covered: true });
  await host.execute('view.marquee');
  expect([useViewer.getState().marquee, shownToast()]).toEqual([false, 'Choose another mode first: here a drag moves pages.']);
  useViewer.setState({ covered: false });
});

test("undo takes a plugin's own step back before the engine's, and both keys redo", async () => {
  engineAnswers.mockReturnValue(changeResult(1));
  openTab('a.pdf');
  const local = { undo: vi.fn(), redo: vi.fn() };
  // The step itself does nothing; what matters is that it brings its own undo and redo.
  await host.ctx.history.run('Move', () => {}, local);
  // Forgets the calls made so far but keeps the answer set above, so only the key presses below
  // are counted.
  engineAnswers.mockClear();
  // Two undos take back the plugin's step and then one of the engine's; two redos, one by each
  // key, bring both back. Hence one call of each kind on either side.
  for (const shortcut of ['ctrl+z', 'ctrl+z', 'ctrl+y', 'ctrl+shift+z']) await press(shortcut);
  expect([local.undo.mock.calls.length, local.redo.mock.calls.length]).toEqual([1, 1]);
  expect(engineAnswers.mock.calls.map(([method]) => method)).toEqual(['core.undo', 'core.redo']);
});

test('a zoom step ends the fit, the view turns full circle, and the sidebar comes back with the thumbnails', async () => {
  openTab('a.pdf', {}, { zoom: 1.38, fit: 'width', rotation: 270 });
  useApp.setState({ sidebar: 'Layers' });
  // 1.38 steps up to 1.5 and drops the fit, and 270 degrees and a quarter turn come to 0. The
  // first Ctrl+B hides the sidebar; the second brings back Thumbnails, not the Layers it had
  // shown.
  for (const shortcut of ['ctrl+=', 'ctrl+r', 'ctrl+b', 'ctrl+b']) await press(shortcut);
  expect([activeTab(), useApp.getState().sidebar]).toMatchObject([{ zoom: 1.5, fit: undefined, rotation: 0 }, 'Thumbnails']);
});

test('who turns the view is told once that the pages in the file are not turned', async () => {
  openTab('a.pdf', {}, { rotation: 270 });
  const told = [];
  // The turns go to 0, 90, 180 and 270 degrees. The first ends upright and says nothing, the
  // second tells, and the later ones stay silent. The toast is emptied after each turn, so an old
  // message can't pass for a new one.
  for (let turn = 0; turn < 4; turn++) {
    await press('ctrl+r');
    told.push(shownToast());
    useUI.setState({ toast: '' });
  }
  expect(told).toEqual(['', 'Only your view is turned. Organize turns the pages in the file.', '', '']);
});
