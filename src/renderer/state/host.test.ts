// From a plugin's context to the real engine, and back to the tab.
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { createThreadWorker } from '../../../test/support/engineClient';
import { fakeTab } from '../../../test/support/fakeEngineClient';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { withIsolatedCopy } from '../services/isolated-copy/withIsolatedCopy';
import { host } from './host';
import { useNotShown } from './notShown';
import { addTab, tabFor } from './store';
import { useUI } from './ui';

vi.mock(import('../engine-client/createEngineClient'), async original => {
  const { createEngineClient } = await original();
  return { createEngineClient: () => createEngineClient({ createWorker: () => createThreadWorker() }) };
});

const { engine, history, ui } = host.ctx;
let docId: string;

beforeEach(async () => {
  const info = await engine.call('core.open', { bytes: numberedPages(3).buffer });
  docId = info.docId;
  addTab({ ...fakeTab(docId), info });
});
afterAll(() => engine.terminate());

const rotate = (pageId: number, degrees = 90) => engine.call('example.rotate', { docId, pageId, degrees });
const rotations = () => tabFor(docId)!.info.pages.map(page => page.rotation);

test('a failing run leaves no trace, and the run that started meanwhile is one undo step', async () => {
  const failing = history.run('Fails', () => rotate(1).then(() => rotate(2, 45)));
  const meanwhile = history.run('Turn two', () => rotate(2).then(() => rotate(3)));
  await expect(failing).rejects.toThrow('Rotation must be 90, 180, or 270 degrees.');
  await meanwhile;
  expect(rotations()).toEqual([0, 90, 90]);
  expect((await engine.call('core.history', { docId })).journal).toEqual({ position: 1, steps: ['Turn two'] });
  await engine.call('core.undo', { docId });
  expect(rotations()).toEqual([0, 0, 0]);
});

test('a copy holds the changes so far, keeps its own to itself, and does not run a page that was given up', async () => {
  await rotate(1);
  useNotShown.getState().setBlocked(docId, [3]);
  const changed = await withIsolatedCopy(host.ctx, docId, async (client, copy) => {
    await expect(client.call('core.render', { docId: copy.docId, pageId: 3, scale: 1 })).rejects.toMatchObject({
      reason: 'too-complex',
    });
    return client.call('example.rotate', { docId: copy.docId, pageId: 2 });
  });
  expect(changed.pages.map(page => page.rotation)).toEqual([90, 90, 0]);
  expect(rotations()).toEqual([90, 0, 0]);
});

test('only "yes" confirms, and a dialog without a title bears the name of the program', async () => {
  const dismissed = ui.confirm('Remove it?');
  const confirmed = ui.confirm('Really?');
  useUI.getState().request!.resolve('yes');
  expect([await dismissed, await confirmed]).toEqual([false, true]);
  void ui.dialog('Hello');
  expect(useUI.getState().request).toMatchObject({ kind: 'dialog', title: 'Pellix PDF', content: 'Hello' });
});
