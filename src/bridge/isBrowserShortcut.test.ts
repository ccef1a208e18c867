import { expect, test } from 'vitest';
import { isBrowserShortcut } from './isBrowserShortcut';

/** "Ctrl+с/C" is the key that types "с" and has the key code of "C". */
function press(keys: string) {
  const [key = '', latin = key] = keys.split('+').at(-1)!.split('/');
  const has = (modifier: string) => keys.includes(`${modifier}+`);
  const keyCode = latin.length === 1 ? latin.toUpperCase().charCodeAt(0) : 0;
  return { key, keyCode, ctrlKey: has('Ctrl'), altKey: has('Alt'), shiftKey: has('Shift'), metaKey: false };
}

test('whatever the browser might act on is kept from it', () => {
  const keys =
    'F5 F12 F1 Ctrl+r Ctrl+к/R Ctrl+Shift+C Ctrl+Shift+A Ctrl+Shift+Delete Ctrl+- Ctrl+Tab Alt+ArrowLeft Shift+Escape BrowserBack';
  expect(keys.split(' ').filter(name => !isBrowserShortcut(press(name)))).toEqual([]);
});

test("typing, copy, paste, undo and the caret's keys are left alone", () => {
  const typing = 'a Shift+F @ Dead Enter Tab Escape Ctrl+Control Shift+F10 Alt+ArrowDown';
  const editing = 'Ctrl+c Ctrl+с/C Ctrl+v Ctrl+Shift+Z Ctrl+Insert Shift+Insert Ctrl+Backspace Ctrl+Shift+ArrowLeft Ctrl+End';
  expect(`${typing} ${editing}`.split(' ').filter(name => isBrowserShortcut(press(name)))).toEqual([]);
});
