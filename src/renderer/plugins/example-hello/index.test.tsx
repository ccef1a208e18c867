// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { engineAnswers, fakeTab } from '../../../../test/support/fakeEngineClient';
import { pageModel } from '../../geometry';
import { host } from '../../state/host';
import { addTab, showPage } from '../../state/store';
import { useUI } from '../../state/ui';
import plugin from './index';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

const tab = fakeTab('a', [7, 8]);
const [page, otherPage] = [pageModel('a', tab.info.pages[0]!), pageModel('a', tab.info.pages[1]!)];
addTab(tab);

async function start(appInfo = async () => ({ packaged: false })): Promise<void> {
  vi.stubGlobal('pellix', { appInfo });
  host.activate(plugin);
  await nextTurn();
}

async function toggleDemo() {
  await host.execute('example.testProvider');
  return host.providers.get('example.rectangles')!;
}

afterEach(() => {
  cleanup();
  host.deactivate(plugin.id);
  engineAnswers.mockReset();
});

test.each([
  { why: 'a packaged build', appInfo: async () => ({ packaged: true }) },
  { why: 'a failing request', appInfo: () => Promise.reject(new Error('No answer')) },
])('$why registers nothing', async ({ appInfo }) => {
  await start(appInfo);
  expect(host.commands.size).toBe(0);
});

test('the commands act on the page in view', async () => {
  await start();
  showPage('a', 1);
  engineAnswers.mockReturnValue(2);
  await host.execute('example.pageCount');
  await host.execute('example.rotate');
  expect(useUI.getState().toast).toBe('2 pages in this document');
  expect(engineAnswers).toHaveBeenLastCalledWith('example.rotate', { docId: 'a', pageId: 8, degrees: 90 });
});

test('a moved rectangle is one local step, and its namesake on another page stays', async () => {
  await start();
  const provider = await toggleDemo();
  const Overlay = provider.overlay!;
  render(<Overlay page={page} />);
  const left = () => parseFloat(screen.getByTestId('demo-a').style.left) * 6;
  const hit = (await provider.hitTest(page, [70, 90]))!;
  const namesake = (await provider.hitTest(otherPage, [70, 90]))!;
  host.ctx.selection.set([hit, namesake]);

  await act(() =>
    host.ctx.history.run('Move selection', history => provider.onTransform([hit], [1, 0, 0, 1, 10, 0], page, history)),
  );
  expect(host.selected).toEqual([{ ...hit, bounds: [80, 90, 210, 155] }, namesake]);
  expect(host.getLocalHistory().steps).toEqual(['Move selection']);
  await act(() => host.undoLocal());
  expect(left()).toBeCloseTo(70);
  await act(() => host.redoLocal());
  expect(left()).toBeCloseTo(80);
});

test('deleted rectangles stay away until the demonstration is turned off and on', async () => {
  await start();
  const provider = await toggleDemo();
  await provider.onDelete!(await provider.hoverCandidates(page), page, host.ctx.history);
  expect(await provider.hoverCandidates(page)).toEqual([]);
  expect(await toggleDemo()).toBeUndefined();
  expect(await (await toggleDemo()).hoverCandidates(page)).toHaveLength(2);
});
