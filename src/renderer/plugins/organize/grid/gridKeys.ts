// What a key press does in the grid.
import { clamp } from '../../../../shared/clamp';
import type { PageInfo } from '../../../../shared/documents';
import { shortcutForEvent, type KeyPress } from '../../../host/shortcuts';
import { rotatePages } from '../../../services/pages/commands/pageCommands';
import { commandOfKey, type PageCommand } from '../../../services/pages/list/commandKeys';
import { clickSelection, everyPage, keySelection, type PageSelection } from '../../../services/pages/selection';

export interface GridState {
  pages: PageInfo[];
  selection: PageSelection;
  /** The ids that show as selected. */
  shown: number[];
  /** The index of the tile with the focus. */
  focused: number;
  columns: number;
  rowsInView: number;
}

export type KeyEffect =
  /** `target` is the index of the page to go to. */
  | { kind: 'select'; selection: PageSelection; target?: number }
  | { kind: 'nudge'; delta: number }
  /** The index of the page. */
  | { kind: 'open'; index: number }
  | { kind: 'command'; run: PageCommand };

function stepOf(key: string, { columns, rowsInView }: GridState): number | undefined {
  const steps: Record<string, number> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columns,
    ArrowDown: columns,
    PageUp: -columns * rowsInView,
    PageDown: columns * rowsInView,
    Home: -Infinity,
    End: Infinity,
  };
  return steps[key];
}

/** Answers nothing for a key that is not the grid's. */
export function effectOfKey(press: KeyPress, state: GridState): KeyEffect | undefined {
  const { pages, selection, shown, focused } = state;
  const { key, shiftKey: shift } = press;
  const ctrl = press.ctrlKey || press.metaKey;
  const focus = pages[focused]!.id;

  const step = stepOf(key, state);
  if (step !== undefined) {
    if (press.altKey && key.startsWith('Arrow')) return { kind: 'nudge', delta: step };
    const target = clamp(focused + step, 0, pages.length - 1);
    return { kind: 'select', selection: keySelection(pages, selection, focused, target, { shift, ctrl }), target };
  }
  if (key === 'Enter') return { kind: 'open', index: focused };
  if (key === ' ' && !ctrl) return { kind: 'select', selection: clickSelection(pages, selection, shown, focus, { ctrl: true }) };
  if (key === 'Escape' && selection.ids.length) return { kind: 'select', selection: { ids: [], focus } };

  const unshifted = shortcutForEvent(press).replace('shift+', '');
  if (unshifted === 'ctrl+a') return { kind: 'select', selection: everyPage(pages, focus) };
  if (unshifted === 'ctrl+r') return { kind: 'command', run: (ids, docId) => rotatePages(shift ? -90 : 90, ids, docId) };
  const run = commandOfKey(press);
  return run && { kind: 'command', run };
}
