// The requests of the Spelling section in the settings, and of the menu of text fields.
import type { MenuParameters } from '../../desktop/types';
import type { TextMenuData } from '../../shared/requests';
import { MOST_SUGGESTIONS, NOTHING_KNOWN } from '../../shared/textMenu';
import type { Handle } from '../handle';
import type { MainWindow } from '../window/MainWindow';
import type { Spelling } from './Spelling';

export function registerSpellingIpc(handle: Handle, spelling: Spelling, window: Pick<MainWindow, 'current' | 'send'>): void {
  handle('spelling-get', () => spelling.state());
  handle('spelling-set', patch => spelling.update(patch));
  // The runtime looks at the caret itself, so no key needs pressing.
  handle('spelling-menu-ask', async ({ menu }) => {
    const asked = window.current;
    const parameters = await asked?.menuParameters();
    if (parameters && asked === window.current) window.send('spelling-menu', textMenuData(parameters) ?? NOTHING_KNOWN, menu);
  });
  handle('spelling-menu-run', action => window.current && spelling.act(action, window.current));
}

function textMenuData({ isEditable, misspelledWord, suggestions, can }: MenuParameters): TextMenuData | null {
  if (!isEditable) return null;
  return { word: misspelledWord, suggestions: misspelledWord ? suggestions.slice(0, MOST_SUGGESTIONS) : [], can };
}
