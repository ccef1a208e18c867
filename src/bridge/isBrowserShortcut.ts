// Tells the keys that the browser might take for a command from those that type, edit and move the caret.

type KeyPress = Pick<KeyboardEvent, 'key' | 'keyCode' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>;

const MODIFIERS = ['Control', 'Alt', 'AltGraph', 'Shift', 'Meta'];
const CARET_KEYS = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'];
const EDITING_WITH_CONTROL = ['A', 'C', 'V', 'X', 'Y', 'Z', 'Backspace', 'Delete', 'Insert', ...CARET_KEYS];
const EDITING_WITH_CONTROL_AND_SHIFT = ['V', 'Z', 'Backspace', ...CARET_KEYS];
/** They open and close a drop-down list. */
const EDITING_WITH_ALT = ['ArrowUp', 'ArrowDown'];

/** Names what is harmless instead of what is not: each version of the browser brings new shortcuts. */
export function isBrowserShortcut(press: KeyPress): boolean {
  const { ctrlKey, altKey, shiftKey, metaKey } = press;
  const key = nameOf(press);
  if (MODIFIERS.includes(key)) return false;
  if (ctrlKey || metaKey) return altKey || !(shiftKey ? EDITING_WITH_CONTROL_AND_SHIFT : EDITING_WITH_CONTROL).includes(key);
  if (altKey) return !EDITING_WITH_ALT.includes(key);
  if (shiftKey && key === 'F10') return false; // asks for the context menu, which has its own guard
  return /^(F\d+|Browser\w+|Zoom\w+|Print|New|Open|Close|Save)$/.test(key) || (shiftKey && key === 'Escape');
}

/** The browser goes by the key code, which is that of "C" for Ctrl+C on a Cyrillic keyboard too. */
function nameOf({ key, keyCode }: KeyPress): string {
  const letter = String.fromCharCode(keyCode);
  return /[A-Z]/.test(letter) ? letter : key;
}
