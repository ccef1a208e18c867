// The keys that run a page command in the grid and in the strip alike.
import { shortcutForEvent, type KeyPress } from '../../../host/shortcuts';
import { copyPages, cutPages, pastePages } from '../commands/pageClipboard';
import { deletePages, duplicatePages } from '../commands/pageCommands';

/** Gets the ids of the pages that show as selected. */
export type PageCommand = (ids: number[]) => Promise<void>;

const COMMANDS: Record<string, PageCommand> = {
  delete: deletePages,
  backspace: deletePages,
  'ctrl+c': copyPages,
  'ctrl+x': cutPages,
  'ctrl+v': () => pastePages(),
  'ctrl+d': duplicatePages,
};

/** Shift makes no difference. */
export function commandOfKey(press: KeyPress): PageCommand | undefined {
  return COMMANDS[shortcutForEvent(press).replace('shift+', '')];
}
