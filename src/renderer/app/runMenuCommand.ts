// Routes the commands that the application menu sends to the window.
import { menuCommand } from '../../shared/menuCommand';
import { isTextField } from '../text-menu/textEntries';

export interface MenuTargets {
  dialogOpen(): boolean;
  focused(): Element | null;
  hasCommand(id: string): boolean;
  runCommand(id: string): unknown;
  /** The browser's own undo or redo, in the focused field. */
  editField(command: 'undo' | 'redo'): unknown;
  showAbout(): unknown;
  closeTab(): unknown;
  setZoom(value: string): unknown;
  setMode(mode: string): unknown;
}

export async function runMenuCommand(command: string, targets: MenuTargets): Promise<unknown> {
  if (command === menuCommand.undo || command === menuCommand.redo) {
    const step = command === menuCommand.undo ? 'undo' : 'redo';
    if (isTextField(targets.focused())) return targets.editField(step);
    return targets.dialogOpen() ? undefined : targets.runCommand(`view.${step}`);
  }
  if (targets.dialogOpen()) return;
  if (command === menuCommand.about) return targets.showAbout();
  if (command === menuCommand.closeTab) return targets.closeTab();
  if (command.startsWith(menuCommand.zoomPrefix)) return targets.setZoom(command.slice(menuCommand.zoomPrefix.length));
  if (command.startsWith(menuCommand.modePrefix)) return targets.setMode(command.slice(menuCommand.modePrefix.length));
  if (targets.hasCommand(command)) return targets.runCommand(command);
}
