// For what only the finished layout can tell, such as whether a row of buttons fits.
import { useEffectEvent, useLayoutEffect, type RefObject } from 'react';

/** Calls `measure` before the element is painted: when its size has changed, and when `content` has. */
export function useResize<E extends HTMLElement>(
  ref: RefObject<E | null>,
  measure: (element: E) => void,
  content?: unknown,
): void {
  const onResize = useEffectEvent(measure);
  useLayoutEffect(() => {
    const element = ref.current!;
    // An observer reports once when it begins.
    const observer = new ResizeObserver(() => onResize(element));
    observer.observe(element);
    return () => observer.disconnect();
  }, [ref, content]);
}
