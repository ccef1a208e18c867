// While the keyboard focus belongs to the strip, keeps it on the tile that is in the tab order, also when tiles come and go.
import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react';

export function useTileFocus(strip: RefObject<HTMLElement | null>) {
  const hasFocus = useRef(false);
  const last = useRef<Element>(null);

  useLayoutEffect(() => {
    const tile = strip.current!.querySelector<HTMLElement>('[role="option"][tabindex="0"]');
    const isLost = document.activeElement === document.body;
    if (hasFocus.current && (isLost || tile !== last.current)) tile?.focus({ preventScroll: true });
    last.current = tile;
  });

  const noteFocus = () => void (hasFocus.current = true);
  return {
    onFocus: noteFocus,
    // React tells of no focus that a closing dialog gives back.
    onKeyDownCapture: noteFocus,
    // React tells of no blur when the tile is taken out of the window, so the strip has the focus still.
    onBlur: (event: FocusEvent) => void (hasFocus.current = event.currentTarget.contains(event.relatedTarget)),
  };
}
