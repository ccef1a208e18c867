// The one form in which written shortcuts and key presses are compared: "ctrl+alt+shift+s".

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock', 'NumLock'];

/** Alone, they do nothing: screen readers take them for their own keys, and Ctrl to be silent. */
export const isModifier = ({ key }: Pick<KeyPress, 'key'>) => MODIFIERS.includes(key);

/** What shortcuts are written with. Some layouts have these signs where others have letters. */
const SHORTCUT_CHARACTER = /^[a-z0-9=,\-+./[\]]$/;

export function normalizeShortcut(shortcut: string): string {
  return shortcut.toLowerCase().replace(/\s/g, '').replace('control', 'ctrl');
}

/** Command counts as Ctrl. */
export function shortcutForEvent(event: KeyPress): string {
  const parts = [(event.ctrlKey || event.metaKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift', keyName(event)];
  return parts.filter(Boolean).join('+');
}

/** A Russian, Greek or Hebrew keyboard types no Latin letters: there the key's place tells the letter. */
function keyName({ key, code }: KeyPress): string {
  const name = key.toLowerCase();
  if (key.length > 1 || SHORTCUT_CHARACTER.test(name)) return name;
  return /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() ?? name;
}
