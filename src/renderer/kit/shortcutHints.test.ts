// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { hintText, installShortcutHints, keys, setPlatform } from './shortcutHints';

test.each([
  ['Ctrl+Shift+Z', '⇧⌘Z'],
  ['Shift+Ctrl+z', '⇧⌘Z'],
  ['Ctrl+=', '⌘+'],
  ['Ctrl++', '⌘+'],
  ['Ctrl+-', '⌘-'],
  ['Alt+Enter', '⌥↩'],
  ['Ctrl+Click', '⌘-click'],
  ['F11', '⌃⌘F'],
  ['F5', 'F5'],
  ['H', 'H'],
])('%s shows as %s on macOS only', (written, shown) => {
  expect([keys(written, true), keys(shown, true), keys(written, false)]).toEqual([shown, shown, written]);
});

test('shortcuts inside a sentence', () => {
  expect(hintText('Not Ctrl+Kx, but Shift+drag or Ctrl+F.', true)).toBe('Not Ctrl+Kx, but ⇧-drag or ⌘F.');
});

test('hints are rewritten, also those that come or change later', async () => {
  document.body.innerHTML = '<b title="Zoom in (Ctrl+=)"></b><i title="Report (draft)"></i>';
  setPlatform('darwin');
  installShortcutHints();
  expect(document.body.innerHTML).toBe('<b title="Zoom in (⌘+)"></b><i title="Report (draft)"></i>');
  document.querySelector('b')!.title = 'Save (Ctrl+S)';
  document.querySelector('i')!.innerHTML = '<u><s class="shortcut">Ctrl+K</s></u>';
  await expect.poll(() => [document.querySelector('b')!.title, document.body.textContent]).toEqual(['Save (⌘S)', '⌘K']);
});
