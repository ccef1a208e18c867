// Finds the menu item that a key press stands for.
import type { Shortcut } from '../shared/bridgeMessages';
import type { MenuItem } from './types';

/** Editing is the page's own, and the roles that would reload or inspect it have no key on purpose. */
const ROLE_ACCELERATORS: Record<string, string> = {
  quit: 'Control+Q',
  minimize: 'Control+M',
  togglefullscreen: 'F11',
};

export function itemForShortcut(items: MenuItem[], shortcut: Shortcut): MenuItem | undefined {
  return flatten(items).find(({ accelerator, role = '', enabled = true }) => {
    const keys = accelerator ?? ROLE_ACCELERATORS[role];
    return enabled && keys !== undefined && matches(keys, shortcut);
  });
}

function flatten(items: MenuItem[]): MenuItem[] {
  return items.flatMap(item => [item, ...flatten(item.submenu ?? [])]);
}

function matches(accelerator: string, { key, code, ctrl, alt, shift, meta }: Shortcut): boolean {
  const modifiers = accelerator.split('+');
  const name = modifiers.pop()!;
  if (modifiers.includes('Control') !== ctrl || modifiers.includes('Alt') !== alt || modifiers.includes('Command') !== meta)
    return false;
  // On many keyboards the plus sign takes Shift.
  if (name === 'Plus') return key === '+';
  if (modifiers.includes('Shift') !== shift) return false;
  if (name === 'numadd') return code === 'NumpadAdd';
  // Where the keyboard has no Latin letters, a key goes by its place.
  return /^[ -~]+$/.test(key) ? key.toUpperCase() === name.toUpperCase() : code === `Key${name}`;
}
