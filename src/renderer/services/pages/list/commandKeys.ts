// The keys that run a page command in the grid and in the strip alike.
import { shortcutForEvent, type KeyPress } from '../../../host/shortcuts';
import { copyPages, cutPages, pastePages } from '../commands/pageClipboard';
import { deletePages, duplicatePages } from '../commands/pageCommands';

/** Gets the ids of the pages that show as selected, and their document. */
export type PageCommand = (ids: number[], docId: string) => Promise<void>;

const COMMANDS: Record<string, PageCommand> = {
  delete: ids => deletePages(ids),
  backspace: ids => deletePages(ids),
  'ctrl+c': copyPages,
  'ctrl+x': cutPages,
  'ctrl+v': (ids, docId) => pastePages(undefined, docId, ids),
  'ctrl+d': duplicatePages,
};

/** Shift makes no difference. */
const unshifted = (press: KeyPress) => shortcutForEvent(press).replace('shift+', '');

export function commandOfKey(press: KeyPress): PageCommand | undefined {
  return COMMANDS[unshifted(press)];
}

/** They ask a question, or open the page: they mean nothing once their list is left. */
export function needsList(press: KeyPress): boolean {
  return ['delete', 'backspace', 'enter'].includes(unshifted(press));
}

export const changesSelection = (press: KeyPress) => commandOfKey(press) !== copyPages;

export function usesClipboard(press: KeyPress): boolean {
  return ['ctrl+c', 'ctrl+x', 'ctrl+v'].includes(unshifted(press));
}
