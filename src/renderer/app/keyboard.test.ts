// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeTab } from '../../../test/support/fakeEngineClient';
import { resetWindow } from '../../../test/support/fakeWindow';
import { setPlatform } from '../kit/shortcutHints';
import { host } from '../state/host';
import { holdTyping } from '../state/openEditors';
import { activateTab, addTab, useApp } from '../state/store';
import { run } from './execute';
import { useFrame } from './frameStore';
import { followInput, onWindowKey } from './keyboard';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

const ran = vi.fn();
for (const [shortcut, id] of Object.entries({ H: 'view.hand', 'Ctrl+S': 'view.save', 'Ctrl+Z': 'view.undo' })) {
  host.ctx.commands.register({ id, title: id, run: () => ran(id) });
  host.ctx.keybindings.register(shortcut, id);
}
window.addEventListener('keydown', onWindowKey);
followInput();

beforeEach(resetWindow);

test("Ctrl+A selects a field's text, and never the window's own words", () => {
  document.body.innerHTML = '<button></button><input><div role="dialog"><button></button></div>';
  const prevented = [...document.querySelectorAll('button, input')].map(
    element => !element.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true, cancelable: true })),
  );
  expect(prevented).toEqual([true, false, true]);
});

test('Undo waits for the end of a drag, or the release would change what is no longer there', () => {
  document.body.innerHTML = '<button></button>';
  const undone = ['pointerdown', 'pointermove', 'pointerup'].map(type => {
    window.dispatchEvent(new PointerEvent(type, { buttons: type === 'pointerup' ? 0 : 1 }));
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }));
    return ran.mock.calls.length;
  });
  expect(undone).toEqual([0, 0, 1]);
});

test('Ctrl+S behind a press on another tab saves that document, though the tab waits for what was typed', async () => {
  for (const docId of ['typed in', 'chosen']) addTab(fakeTab(docId), { behind: docId === 'chosen' });
  let end!: () => void;
  const taken = new Promise<void>(resolve => (end = resolve));
  const release = holdTyping('typed in', () => taken, vi.fn());
  activateTab('chosen');
  ran.mockImplementation(() => useApp.getState().activeId);
  ran.mockClear();
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true, bubbles: true }));
  release();
  end();
  await expect.poll(() => ran.mock.results.map(({ value }) => value as string)).toEqual(['chosen']);
});

test('while a command may still open a dialog, letters wait for it, but controls keep their keys, as another dialog does', async () => {
  let end!: () => void;
  host.ctx.commands.register({ id: 'slow', title: 'Slow', run: () => new Promise<void>(resolve => (end = resolve)) });
  run('slow');
  document.body.innerHTML = '<button></button><select></select>';
  function isTaken(selector: string, key: string): boolean {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    return !document.querySelector(selector)!.dispatchEvent(event);
  }
  const presses = [
    ['button', ' '],
    ['select', 'a'],
    ['button', 'Delete'],
    ['button', 'a'],
    ['button', 'Delete'],
    ['button', ' '],
  ];
  expect(presses.map(([selector, key]) => isTaken(selector!, key!))).toEqual([false, false, false, true, true, true]);
  // As one that asks for a password while a file opens.
  document.body.innerHTML = '<div role="dialog"><button></button></div>';
  expect(isTaken('button', 'Enter')).toBe(false);
  end();
});

const [BUTTON, FIELD, DIALOG] = ['<button id="at"></button>', '<input id="at">', '<div role="dialog"><input id="at"></div>'];

test.each([
  { why: 'a letter runs its command', at: BUTTON, press: { key: 'h' }, result: 'view.hand' },
  { why: 'but not in Edit, where it was meant as text', mode: 'Edit', at: BUTTON, press: { key: 'h' } },
  { why: 'nor beside the fields of a form', mode: 'Fill & Sign', at: BUTTON, press: { key: 'h' } },
  { why: 'nor in a field', at: FIELD, press: { key: 'h' } },
  { why: 'a check box is no field', at: '<input id="at" type="checkbox">', press: { key: 'h' }, result: 'view.hand' },
  { why: 'a field may keep its own undo', at: '<input id="at" data-own-undo>', press: { key: 'z', ctrlKey: true } },
  { why: 'and does once it was typed in', at: FIELD, typed: true, press: { key: 'z', ctrlKey: true } },
  {
    why: 'unless it says that nothing in it is left to undo',
    at: '<input id="at" data-own-undo="false">',
    typed: true,
    press: { key: 'z', ctrlKey: true },
    result: 'view.undo',
  },
  { why: 'but not before', at: FIELD, press: { key: 'z', ctrlKey: true }, result: 'view.undo' },
  { why: 'with Ctrl a key acts in a field too', at: FIELD, press: { key: 's', ctrlKey: true }, result: 'view.save' },
  { why: 'a dialog keeps the keys', at: DIALOG, press: { key: 's', ctrlKey: true } },
  { why: 'but for that of the palette', at: DIALOG, press: { key: 'k', ctrlKey: true }, result: 'palette' },
  { why: 'on macOS Command counts', mac: true, at: BUTTON, press: { key: 'z', metaKey: true }, result: 'view.undo' },
  { why: 'and Ctrl does not', mac: true, at: BUTTON, press: { key: 'k', ctrlKey: true } },
  { why: 'and a field has its own undo', mac: true, at: FIELD, press: { key: 'z', metaKey: true } },
])('$why', ({ mac, mode = 'View', at, typed, press, result }) => {
  setPlatform(mac ? 'darwin' : 'linux');
  useApp.setState({ mode });
  document.body.innerHTML = at;
  if (typed) document.getElementById('at')!.dispatchEvent(new Event('input'));
  const event = new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true });
  document.getElementById('at')!.dispatchEvent(event);
  expect(useFrame.getState().palette ? 'palette' : ran.mock.lastCall?.[0]).toBe(result);
  expect(event.defaultPrevented).toBe(result !== undefined);
});

test.each([
  ['default', 'view.hand'],
  ['crosshair', undefined],
])('with a tool in hand whose cursor is %s, a stray H runs %s', (cursor, result) => {
  onTestFinished(host.ctx.tools.register({ id: 'tool', cursor }));
  host.ctx.tools.activate('tool');
  document.body.innerHTML = '<button id="at"></button>';
  document.getElementById('at')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'h', bubbles: true }));
  expect(ran.mock.lastCall?.[0]).toBe(result);
});
