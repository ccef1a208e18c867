// For those without a pointer: Enter on the pages is a click beside the words that were found last, while they are seen, else in the
// middle of what is seen of the current page. A tool that marks words takes the found ones themselves.
import { useEffectEvent, useLayoutEffect, type RefObject } from 'react';
import type { Quad } from '../../../shared/pageSpaces';
import { shortcutForEvent } from '../../host/shortcuts';
import { pageModel } from '../../geometry';
import { activeTab } from '../../state/store';
import { isInSight, pageIndexOf, sidesInWindow } from '../pageElements';
import { quadBounds } from '../quadBounds';
import { useViewer } from '../viewerHandle';
import { isOnPages } from './usePageFocus';

interface Place {
  clientX: number;
  clientY: number;
  /** What was found. What is placed begins there, and doesn't lie around it. */
  found?: Quad<'shown'>[];
}

/** `layer` covers one page. */
export function useEnterAsClick(layer: RefObject<HTMLElement | null>, click: (place: Place) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const viewer = layer.current?.closest('.viewer');
    if (!layer.current || !viewer || event.repeat || shortcutForEvent(event) !== 'enter') return;
    const target = event.target as Element;
    if (!(isOnPages(target) || target.matches('.edit-overlay')) || pageIndexOf(layer.current) !== activeTab()?.page) return;
    event.preventDefault(); // or it would begin a line in the editor that opens
    click(besideFound(layer.current) ?? middleOfBoth(layer.current.getBoundingClientRect(), viewer.getBoundingClientRect()));
  });
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}

/** Nothing while they are out of view, and once they may stand elsewhere. */
export function besideFound(layer: Element): Place | undefined {
  const words = foundInSight(layer);
  if (!words || useViewer.getState().found?.mayHaveMoved) return undefined;
  const { top, right, bottom } = words.last;
  // A letter or two further on, or what is placed would hide the words.
  const clientX = Math.min(right + (bottom - top), layer.getBoundingClientRect().right - 1);
  return { clientX, clientY: (top + bottom) / 2, found: words.quads };
}

/** The line of the page that holds them, else its first one. */
export function lineToRead(page: Element): HTMLElement | undefined {
  const lines = [...page.querySelectorAll<HTMLElement>('.text-line')];
  const place = foundInSight(page)?.last;
  const [x, y] = place ? [(place.left + place.right) / 2, (place.top + place.bottom) / 2] : [NaN, NaN];
  const holdsWords = (line: HTMLElement) => {
    const { left, top, right, bottom } = line.getBoundingClientRect();
    return left <= x && x <= right && top <= y && y <= bottom;
  };
  return lines.find(holdsWords) ?? lines[0];
}

/** `last` is in the window's pixels. */
function foundInSight(layer: Element) {
  const { info, page: index, rotation } = activeTab()!;
  const { found } = useViewer.getState();
  const last = found?.hit.quads.at(-1);
  if (!found || !last || found.docId !== info.docId || found.hit.pageId !== info.pages[index]!.id) return undefined;
  const page = { ...pageModel(info.docId, info.pages[index]!), viewRotation: rotation };
  if (!isInSight(layer, page, quadBounds(last))) return undefined;
  return { quads: found.hit.quads, last: sidesInWindow(layer, page, quadBounds(last)) };
}

function middleOfBoth(a: DOMRect, b: DOMRect): Place {
  return {
    clientX: (Math.max(a.left, b.left) + Math.min(a.right, b.right)) / 2,
    clientY: (Math.max(a.top, b.top) + Math.min(a.bottom, b.bottom)) / 2,
  };
}
