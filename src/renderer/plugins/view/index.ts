// The window's modes and its own commands. Each command runs the window's action of the same name.
import {
  ArrowLeftToLine,
  ArrowRightToLine,
  Columns2,
  FolderOpen,
  Hand,
  Maximize,
  PanelLeft,
  Presentation,
  Printer,
  Redo2,
  RotateCw,
  Save,
  Search,
  Settings,
  SquareDashedMousePointer,
  Undo2,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { follow } from '../../app/follow';
import { definePlugin } from '../../host/definePlugin';
import type { CommandSpec } from '../../host/types';
import { actions, type ActionName } from '../../state/windowHooks';
import { useApp } from '../../state/store';
import { disarmMarquee } from '../../viewer/viewerHandle';

/**
 * Each word is at once the mode's id, its label, the end of its command's id and the value kept in
 * the app's state. A changed word changes all four, and 'View' must stay the name used for the
 * toolbar below.
 */
const MODES = ['View', 'Organize', 'Edit', 'Comment', 'Fill & Sign', 'Protect', 'Tools'];

/**
 * The action's name is checked against ActionName, and both the command's id and what it runs
 * follow from it. So a new entry needs no other wiring, only an action of that name.
 */
const COMMANDS: ({ action: ActionName } & Omit<CommandSpec, 'id' | 'run'>)[] = [
  { action: 'open', title: 'Open files', shortcut: 'Ctrl+O', icon: FolderOpen },
  { action: 'save', title: 'Save', shortcut: 'Ctrl+S', icon: Save },
  { action: 'saveAs', title: 'Save As', shortcut: 'Ctrl+Shift+S', icon: Save },
  { action: 'undo', title: 'Undo', shortcut: 'Ctrl+Z', icon: Undo2 },
  { action: 'redo', title: 'Redo', shortcut: 'Ctrl+Shift+Z', icon: Redo2 },
  { action: 'find', title: 'Find in document', shortcut: 'Ctrl+F', icon: Search },
  { action: 'print', title: 'Print', shortcut: 'Ctrl+P', icon: Printer },
  { action: 'nextTab', title: 'Next document', shortcut: 'Ctrl+Tab', icon: ArrowRightToLine },
  { action: 'previousTab', title: 'Previous document', shortcut: 'Ctrl+Shift+Tab', icon: ArrowLeftToLine },
  { action: 'zoomIn', title: 'Zoom in', shortcut: 'Ctrl+=', icon: ZoomIn },
  { action: 'zoomOut', title: 'Zoom out', shortcut: 'Ctrl+-', icon: ZoomOut },
  { action: 'rotateView', title: 'Rotate view', shortcut: 'Ctrl+R', icon: RotateCw },
  { action: 'settings', title: 'Settings', shortcut: 'Ctrl+,', icon: Settings },
  { action: 'fullscreen', title: 'Full screen', shortcut: 'F11', icon: Maximize },
  { action: 'sidebar', title: 'Toggle sidebar', shortcut: 'Ctrl+B', icon: PanelLeft },
  { action: 'layout', title: 'Change page layout', icon: Columns2 },
  { action: 'hand', title: 'Hand tool', shortcut: 'H', icon: Hand, pressed: () => useApp.getState().hand },
  { action: 'presentation', title: 'Presentation', shortcut: 'F5', icon: Presentation },
  { action: 'marquee', title: 'Marquee zoom', shortcut: 'Z', icon: SquareDashedMousePointer },
];

/**
 * Ids as activate builds them from COMMANDS, in the order in which they are added. They are plain
 * strings, so the compiler won't notice when an action is renamed.
 */
const TOOLBAR = ['view.hand', 'view.rotateView', 'view.layout', 'view.find', 'view.presentation'];

export default definePlugin({
  id: 'view',
  name: 'View',
  version: '1.0.0',
  activate({ modes, commands, keybindings, toolbar }) {
    for (const mode of MODES) {
      modes.register({ id: mode, label: mode });
      // The id takes the mode's name as it stands, spaces included, as in 'view.mode.Fill & Sign'.
      commands.register({ id: `view.mode.${mode}`, title: `${mode} mode`, run: () => useApp.setState({ mode }) });
    }
    // Action is split off here, so that the spread below passes on only what belongs to a command.
    for (const { action, ...command } of COMMANDS) {
      const id = `view.${action}`;
      // Looked up at each run and not at activation, so actions that are filled in later are
      // found. One that isn't there makes the command do nothing instead of throwing.
      commands.register({ id, ...command, run: () => actions[action]?.() });
      // The shortcut in the command's own entry stays there as well; this binds the key to it.
      // Page layout has none and is skipped.
      if (command.shortcut) keybindings.register(command.shortcut, id);
    }
    // A second key for redo. The command's entry has room for one shortcut, which is Ctrl+Shift+Z.
    keybindings.register('Ctrl+Y', 'view.redo');
    for (const id of TOOLBAR) toolbar.addItem('View', { id, command: id });
    // Only View has the button that shows it: elsewhere the presses that it takes would seem to do nothing.
    return follow(
      ({ mode }) => mode,
      () => {
        // Both tools are switched off outright and not toggled, so it does no harm if neither was
        // on.
        useApp.setState({ hand: false });
        disarmMarquee();
      },
    );
  },
});
