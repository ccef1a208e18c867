/*
 * Exercises the registries of a plugin host through contexts, both the host's own and those handed
 * to plugins on activation. Most tests register something, dispose or deactivate, and then read
 * the host's maps to see what is left. The bridge is a partial one with just the members a test
 * needs, so code that reaches for others would fail here.
 */
import { expect, test, vi } from 'vitest';
import { PluginHost } from './PluginHost';
import type { HostBridge, PluginContext, PluginManifest, SelectionItem } from './types';

function setUp() {
  const report = vi.fn<HostBridge['report']>();
  const host = new PluginHost({ report } as Partial<HostBridge> as HostBridge);
  return { host, context: host.ctx, report };
}
const plugin = (activate: PluginManifest['activate']) => ({ id: 'test', name: 'Test', version: '1.0.0', activate });
const command = (id: string) => ({ id, title: id, run: vi.fn() });
const fail = () => {
  throw new Error('Broken');
};

test('a taken key is refused, and an old disposer leaves its successor alone', () => {
  const { host, context } = setUp();
  const dispose = context.keybindings.register('Control + S', 'first');
  expect(() => context.keybindings.register('Ctrl+S', 'second')).toThrow('Already registered: ctrl+s');
  expect([...host.keybindings]).toEqual([['ctrl+s', 'first']]);
  // Both registrations have the same key and value, so only the disposer's memory of having acted
  // keeps the second call from removing the newer one.
  dispose();
  context.keybindings.register('Ctrl+S', 'first');
  dispose();
  expect([...host.keybindings]).toEqual([['ctrl+s', 'first']]);
});

test('listed items keep their order, and go one by one', () => {
  const { host, context } = setUp();
  const disposers = ['a', 'b', 'c'].map(id => context.toolbar.addItem('Tools', { id, command: 'same' }));
  disposers[1]!();
  // Without that memory this call would look for b, get -1 from `indexOf`, and splice off the last
  // item, c.
  disposers[1]!();
  expect(host.toolbar.get('Tools')!.map(item => item.id)).toEqual(['a', 'c']);
});

test('deactivation takes back what was registered at the start, later, and too late', () => {
  const { host } = setUp();
  const listener = vi.fn();
  let context!: PluginContext;
  const manifest = plugin(given => {
    context = given;
    context.tools.register({ id: 'pen', cursor: 'crosshair' });
    context.selection.subscribe(listener);
    // The returned cleanup throws when the plugin is deactivated. The failure is reported, and the
    // registrations are still taken back.
    return fail;
  });
  host.activate(manifest);
  expect(() => host.activate(manifest)).toThrow('Plugin already active: test');
  // Registered after `activate` has returned, yet still on the plugin's list of things to dispose.
  context.commands.register(command('later'));
  context.tools.activate('pen');

  host.deactivate('test');
  // The plugin has ended, so this registration is disposed as soon as it is made.
  context.commands.register(command('too late'));
  // An empty selection never asks the bridge for the active document, which this one could not
  // answer.
  host.ctx.selection.set([]);
  expect([host.commands.size, host.tools.size, host.activeTool]).toEqual([0, 0, null]);
  expect(listener).not.toHaveBeenCalled();
  expect(() => host.ctx.tools.activate('pen')).toThrow('Unknown tool');
});

test('a plugin that fails to start leaves nothing behind, and may be started again', () => {
  const { host } = setUp();
  const register = ({ commands }: PluginContext) => void commands.register(command('half'));
  const broken = plugin(context => {
    register(context);
    fail();
  });
  expect(() => host.activate(broken)).toThrow('Broken');
  expect(host.commands.size).toBe(0);
  // Same plugin id and same command id as the failed start, so it passes only if neither was left
  // behind.
  host.activate(plugin(register));
  expect(host.commands.size).toBe(1);
});

test('executing skips a disabled command and passes failures on', async () => {
  const { host, context } = setUp();
  const disabled = { ...command('disabled'), enabled: () => false };
  context.commands.register(disabled);
  context.commands.register({ ...command('failing'), run: async () => fail() });
  await host.execute('disabled');
  expect(disabled.run).not.toHaveBeenCalled();
  await expect(host.execute('failing')).rejects.toThrow('Broken');
  await expect(host.execute('missing')).rejects.toThrow('Unknown command: missing');
});

test('a listener that fails is reported, and the others are still told, those of the selection first', async () => {
  const { host, context, report } = setUp();
  const told: string[] = [];
  // Throws at once, while the selection listener below fails through its promise; both ways must
  // reach `report`. Subscribing notifies nobody, so each fails once, on `set`.
  host.subscribe(fail);
  host.subscribe(() => told.push('host'));
  context.selection.subscribe(async () => fail());
  context.selection.subscribe(() => told.push('selection'));
  context.selection.set([]);
  expect(told).toEqual(['selection', 'host']);
  // The rejected promise is reported only after `set` has returned, hence the wait for the second
  // call.
  await vi.waitFor(() => expect(report).toHaveBeenCalledTimes(2));
});

test('nothing of a document behind can be selected', () => {
  const { ctx } = new PluginHost({ active: () => ({ docId: 'front' }) } as Partial<HostBridge> as HostBridge);
  // The ids are equal on purpose, so only the document can tell the two apart.
  const [front, behind] = ['front', 'behind'].map(docId => ({ id: 'same', docId }) as SelectionItem);
  ctx.selection.set([front!, behind!]);
  expect(ctx.selection.get()).toEqual([front]);
});
