// While the keyboard focus belongs to a list of pages, keeps it on the tile that is in the tab order, also when tiles come and go.
import { useEffect, useEffectEvent, useLayoutEffect, useRef, type RefObject } from 'react';
import { useToolRequest } from '../toolRequest';

/** What opens over a list only borrows its focus. */
const BORROWERS = '[role="menu"], .backdrop';

const tabStopOf = (list: Element | null) => list?.querySelector<HTMLElement>('[role="option"][tabindex="0"]');

/** Answers the function that takes the focus for the list. It never scrolls. */
export function useTileFocus(list: RefObject<HTMLElement | null>): () => void {
  const hasFocus = useRef(false);
  const lastFocused = useRef<Element>(undefined);
  const toolIsOpen = useToolRequest(state => state.request !== null);

  function takeFocus(): void {
    // Under a dialog it is only claimed: a tool that opens a new tab has no tile to give the focus back to.
    hasFocus.current = true;
    if (document.querySelector(BORROWERS)) return;
    const tile = tabStopOf(list.current);
    tile?.focus({ preventScroll: true });
    lastFocused.current = tile ?? undefined;
  }

  const keepFocus = useEffectEvent(() => {
    const isLost = document.activeElement === document.body;
    if (hasFocus.current && (isLost || tabStopOf(list.current) !== lastFocused.current)) takeFocus();
  });
  useLayoutEffect(() => keepFocus());
  // A tool may have removed the tile that its dialog would give the focus back to.
  useEffect(() => {
    const timer = setTimeout(() => keepFocus());
    return () => clearTimeout(timer);
  }, [toolIsOpen]);

  // Not by React's events: it tells of no focus that a closing dialog gives back.
  useLayoutEffect(() => {
    const listening = new AbortController();
    function note({ target }: Event): void {
      if (target instanceof Element && !target.closest(BORROWERS)) hasFocus.current = list.current!.contains(target);
    }
    for (const type of ['focusin', 'pointerdown']) {
      document.addEventListener(type, note, { capture: true, signal: listening.signal });
    }
    return () => listening.abort();
  }, [list]);

  return takeFocus;
}
