// The keys that select and move pages in the strip.
import { clamp } from '../../shared/clamp';
import type { PageInfo } from '../../shared/documents';
import { shortcutForEvent, type KeyPress } from '../host/shortcuts';
import { everyPage, keySelection, shownSelection, type PageSelection } from '../services/pages/selection';

export interface StripState {
  pages: PageInfo[];
  selection: PageSelection;
  /** The indices of the current page and of the tile with the focus. */
  current: number;
  focused: number;
  screenful: number;
}
/** Without any field, the key is only swallowed. */
export interface KeyEffect {
  selection?: PageSelection;
  /** The index of the page to turn to. */
  target?: number;
  /** By how many places the selected pages move. */
  nudge?: number;
}

function stepOf(key: string, screenful: number): number | undefined {
  const steps: Record<string, number> = {
    ArrowUp: -1,
    ArrowLeft: -1,
    ArrowDown: 1,
    ArrowRight: 1,
    PageUp: -screenful,
    PageDown: screenful,
    Home: -Infinity,
    End: Infinity,
  };
  return steps[key];
}

/** Answers nothing for a key that is not the strip's. */
export function effectOfKey(press: KeyPress, state: StripState): KeyEffect | undefined {
  const { pages, selection, current, focused } = state;
  if (!pages.length) return undefined;
  if (shortcutForEvent(press) === 'ctrl+a') return { selection: everyPage(pages, pages[focused]!.id) };
  if (press.key === 'Escape' && shownSelection(selection, pages, current).length > 1) {
    const { id } = pages[current]!;
    return { selection: { ids: [], anchor: id, focus: id } };
  }
  const step = stepOf(press.key, state.screenful);
  const isArrow = press.key.startsWith('Arrow');
  if (step === undefined || ((press.ctrlKey || press.metaKey) && !isArrow)) return undefined;
  if (press.altKey) return isArrow ? { nudge: step } : {};
  const target = clamp(focused + step, 0, pages.length - 1);
  return { selection: keySelection(pages, selection, focused, target, { shift: press.shiftKey }), target };
}
