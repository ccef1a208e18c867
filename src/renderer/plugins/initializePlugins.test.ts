import { expect, test, vi } from 'vitest';
import { fakeClients, fakeTab } from '../../../test/support/fakeEngineClient';
import type { PluginContext } from '../host/types';
import { host } from '../state/host';
import { blockedPages, notShownActions } from '../state/notShown';
import { addTab, documentRef } from '../state/store';
import { useUI } from '../state/ui';
import { initializePlugins } from './initializePlugins';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
vi.mock('./discoverPlugins', () => {
  const withMode = (id: string, mode: string) => ({
    id,
    name: id,
    activate: ({ modes }: PluginContext) => void modes.register({ id: mode, label: mode }),
  });
  return { discoverPlugins: () => [withMode('First', 'Edit'), withMode('Clashing', 'Edit'), withMode('Last', 'View')] };
});

vi.spyOn(console, 'error').mockImplementation(() => {});
initializePlugins();

test('a plugin that fails to start is named, and those after it start', () => {
  expect([...host.modes.keys()]).toEqual(['Edit', 'View']);
  expect(useUI.getState().toast).toBe('"Clashing" could not be started (Already registered: Edit).');
});

test('pages that the client gives up can be tried again, and are forgotten with their tab', async () => {
  const client = fakeClients[0]!;
  const tab = fakeTab('a');
  addTab(tab);
  client.send({ type: 'blocked', docId: 'a', pages: [2] });
  expect(blockedPages('a')).toEqual([2]);
  await notShownActions.retry('a', 2);
  expect(client.retryPage).toHaveBeenCalledWith('a', 2);
  host.emitDocument('closed', documentRef(tab));
  expect(blockedPages('a')).toEqual([]);
});
