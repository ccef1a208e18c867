// The questions that are asked before a file is written.
import { basename, extname } from 'node:path';
import type { Dialogs, FileFilter, SaveOptions } from '../../../desktop/types';
import { isTaken } from '../disk';

export const PDF_FILTER: FileFilter = { name: 'PDF document', extensions: ['pdf'] };

/** Warns, and answers the label of the chosen button. The last one answers for a box that is closed. */
export async function warn<const Label extends string>(
  dialogs: Dialogs,
  { message, detail, buttons, defaultId = 0 }: { message: string; detail: string; buttons: Label[]; defaultId?: number },
): Promise<Label> {
  const cancelId = buttons.length - 1;
  return buttons[await dialogs.message({ type: 'warning', message, detail, buttons, defaultId, cancelId })] ?? buttons[cancelId]!;
}

/** The save dialog for a file whose name must end in one of `extensions`, else it gets the first. Undefined when the user cancels. */
export async function choosePathEndingIn(
  extensions: string[],
  dialogs: Dialogs,
  options: SaveOptions,
): Promise<string | undefined> {
  const chosen = await dialogs.save(options);
  if (!chosen) return undefined;
  if (extensions.includes(extname(chosen).slice(1).toLowerCase())) return chosen;
  // The dialog has asked about the name as it was typed, not about this one.
  const target = `${chosen}.${extensions[0]}`;
  if (!(await isTaken(target))) return target;
  const answer = await warn(dialogs, {
    message: `${basename(target)} already exists.`,
    detail: 'Do you want to replace it?',
    buttons: ['Replace', 'Choose another name'],
    defaultId: 1,
  });
  return answer === 'Replace' ? target : choosePathEndingIn(extensions, dialogs, { ...options, defaultPath: target });
}

/** Asks with `choose` until it answers a file that is not open. Undefined when the user gives up. */
export async function chooseUnopenedPath(
  dialogs: Dialogs,
  choose: () => Promise<string | undefined>,
  isOpen: (path: string) => Promise<boolean>,
  warning: (name: string) => { message: string; detail: string },
): Promise<string | undefined> {
  for (;;) {
    const path = await choose();
    if (!path || !(await isOpen(path))) return path;
    const answer = await warn(dialogs, { ...warning(basename(path)), buttons: ['Choose another name', 'Cancel'] });
    if (answer === 'Cancel') return undefined;
  }
}
