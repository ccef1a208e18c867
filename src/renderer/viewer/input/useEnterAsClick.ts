// For those without a pointer: Enter on the pages is a click in the middle of what is seen of the current page.
import { useEffectEvent, useLayoutEffect, type RefObject } from 'react';
import { shortcutForEvent } from '../../host/shortcuts';
import { activeTab } from '../../state/store';
import { pageIndexOf } from '../pageElements';
import { isOnPages } from './usePageFocus';

interface Place {
  clientX: number;
  clientY: number;
}

/** `layer` covers one page. */
export function useEnterAsClick(layer: RefObject<HTMLElement | null>, click: (place: Place) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const viewer = layer.current?.closest('.viewer');
    if (!layer.current || !viewer || event.repeat || shortcutForEvent(event) !== 'enter') return;
    const target = event.target as Element;
    if (!(isOnPages(target) || target.matches('.edit-overlay')) || pageIndexOf(layer.current) !== activeTab()?.page) return;
    event.preventDefault(); // or it would begin a line in the editor that opens
    click(middleOfBoth(layer.current.getBoundingClientRect(), viewer.getBoundingClientRect()));
  });
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}

function middleOfBoth(a: DOMRect, b: DOMRect): Place {
  return {
    clientX: (Math.max(a.left, b.left) + Math.min(a.right, b.right)) / 2,
    clientY: (Math.max(a.top, b.top) + Math.min(a.bottom, b.bottom)) / 2,
  };
}
