// @vitest-environment happy-dom
import { readdirSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../test/support/fakeEngineClient';
import { host } from '../state/host';
import { discoverPlugins } from './discoverPlugins';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
vi.stubGlobal('pellix', { appInfo: async () => ({ packaged: false }) });

const { commands, keybindings, toolbar, modes, panels, menus, tools, inspectors, providers } = host;
const registries = [commands, keybindings, toolbar, modes, panels.left, panels.right, menus, tools, inspectors, providers];
const registered = () => registries.flatMap(registry => [...registry.keys()]);

test("every plugin's folder is in the list, under its own name", () => {
  const folders = readdirSync(import.meta.dirname, { withFileTypes: true }).filter(entry => entry.isDirectory());
  expect(discoverPlugins().map(plugin => plugin.id)).toEqual(folders.map(folder => folder.name).sort());
});

test.each(discoverPlugins())('$id only registers, and leaves nothing behind', async plugin => {
  host.activate(plugin);
  // This one registers only once it knows the build.
  if (plugin.id === 'example-hello') await expect.poll(registered).not.toEqual([]);
  host.deactivate(plugin.id);
  expect(registered()).toEqual([]);
  expect(engineAnswers).not.toHaveBeenCalled();
  expect(document.body.innerHTML).toBe('');
});

test('no two plugins claim the same id or key, and every key and toolbar item has its command', async () => {
  for (const plugin of discoverPlugins()) host.activate(plugin);
  await expect.poll(() => commands.has('example.rotate')).toBe(true);
  const named = [...keybindings.values(), ...[...toolbar.values()].flat().map(item => item.command)];
  expect(named.filter(id => !commands.has(id))).toEqual([]);
});
