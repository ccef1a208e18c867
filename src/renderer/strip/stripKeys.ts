// What a key press does in the page strip.
import type { PageInfo } from '../../shared/documents';
import { shortcutForEvent } from '../host/shortcuts';
import { keySelection, shownSelection, type PageSelection } from '../services/pages/selection';

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey' | 'code'>;

export interface StripState {
  pages: PageInfo[];
  selection: PageSelection;
  /** The indices of the current page and of the tile with the focus. */
  current: number;
  focused: number;
  screenful: number;
}
/** `target` is the index of the page to turn to. With neither field, the key is only swallowed. */
export interface KeyEffect {
  selection?: PageSelection;
  target?: number;
}

function targetOf(key: string, { pages, focused, screenful }: StripState): number | undefined {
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
  const step = steps[key];
  return step === undefined ? undefined : Math.max(0, Math.min(focused + step, pages.length - 1));
}

/** Answers nothing for a key that is not the strip's. */
export function effectOfKey(press: KeyPress, state: StripState): KeyEffect | undefined {
  const { pages, selection, current, focused } = state;
  if (!pages.length) return undefined;
  if (shortcutForEvent(press) === 'ctrl+a') {
    return { selection: { ids: pages.map(page => page.id), anchor: pages[0]!.id, focus: pages[focused]!.id } };
  }
  if (press.key === 'Escape' && shownSelection(selection, pages, current).length > 1) {
    const { id } = pages[current]!;
    return { selection: { ids: [], anchor: id, focus: id } };
  }
  const target = targetOf(press.key, state);
  if (target === undefined || ((press.ctrlKey || press.metaKey) && !press.key.startsWith('Arrow'))) return undefined;
  if (press.altKey) return {};
  return { selection: keySelection(pages, selection, focused, target, { shift: press.shiftKey }), target };
}
