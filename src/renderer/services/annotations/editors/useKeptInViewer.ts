// Moves a pop-up on a page out from under the panels and bars around the viewer.
import { useLayoutEffect, type RefObject } from 'react';

const EDGE_GAP = 4;

/** Sets `--shift`, which has to end the element's `transform`. Scrolling still takes the pop-up away with its page. */
export function useKeptInViewer(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const popup = ref.current!;
    const viewer = popup.closest('.viewer');
    if (!viewer) return;
    const observer = new ResizeObserver(() => shiftInto(viewer, popup));
    for (const element of [popup, popup.parentElement!, viewer]) observer.observe(element);
    return () => observer.disconnect();
  }, [ref]);
}

/**
 * One that was scrolled away stays there, but isn't cut off at the side when it comes back. A new one comes into view, though its place on
 * the page may be beyond the edge.
 */
function shiftInto(viewer: Element, popup: HTMLElement): void {
  const isNew = !popup.style.getPropertyValue('--shift');
  const [shown, room] = [popup.getBoundingClientRect(), viewer.getBoundingClientRect()];
  popup.style.removeProperty('--shift');
  const own = popup.getBoundingClientRect();
  const isBeside = !isNew && [shown, own].every(({ left, right }) => right <= room.left || left >= room.right);
  const isAboveOrBelow = !isNew && [shown, own].every(({ top, bottom }) => bottom <= room.top || top >= room.bottom);
  const across = isBeside ? 0 : shiftAlong(own.left - room.left, own.width, viewer.clientWidth);
  const down = isAboveOrBelow ? 0 : shiftAlong(own.top - room.top, own.height, viewer.clientHeight);
  popup.style.setProperty('--shift', `translate(${across}px, ${down}px)`);
}

/** What is too long shows its start. */
function shiftAlong(start: number, length: number, room: number): number {
  return Math.max(EDGE_GAP, Math.min(start, room - length - EDGE_GAP)) - start;
}
