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

function shiftInto(viewer: Element, popup: HTMLElement): void {
  popup.style.removeProperty('--shift');
  const [own, room] = [popup.getBoundingClientRect(), viewer.getBoundingClientRect()];
  const across = shiftAlong(own.left - room.left, own.width, viewer.clientWidth);
  const down = shiftAlong(own.top - room.top, own.height, viewer.clientHeight);
  popup.style.setProperty('--shift', `translate(${across}px, ${down}px)`);
}

/** What is wholly out of sight stays there. What is too long shows its start. */
function shiftAlong(start: number, length: number, room: number): number {
  if (start + length < 0 || start > room) return 0;
  return Math.max(EDGE_GAP, Math.min(start, room - length - EDGE_GAP)) - start;
}
