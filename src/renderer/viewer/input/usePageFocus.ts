// Gives a page the focus, from where Tab and a screen reader go on.
import { useLayoutEffect, useRef, type RefObject } from 'react';

/** Where the keys mean the pages as a whole. A line has the focus only for a screen reader, which reads on from there. */
const PAGES = '.viewer, .page, .text-line';

export const isOnPages = (element: Element | null) => element?.matches(PAGES) ?? false;

/** Answers whether the page is drawn, and so has the focus now; or what `within` finds on it. */
export function focusPage(viewer: Element, index: number, within?: (page: HTMLElement) => HTMLElement | undefined): boolean {
  const page = viewer.querySelector<HTMLElement>(`.page-box[data-page="${index + 1}"] > .page:not(.placeholder)`);
  if (!page) return false;
  // No other page has one, or each press on a page would take the focus from the viewer. This one keeps it: a dialog gives back.
  viewer.querySelector(':is(.page, .text-line)[tabindex]')?.removeAttribute('tabindex');
  const taker = within?.(page) ?? page;
  taker.tabIndex = -1;
  taker.focus({ preventScroll: true });
  return true;
}

/**
 * The answered function says that a key has turned to a page. That gets the focus once it is drawn, unless another page is current
 * by then or the person has gone elsewhere.
 */
export function usePageFocus(viewer: RefObject<HTMLElement | null>, current: number): (index: number) => void {
  const due = useRef<{ index: number; from: Element | null }>(undefined);
  useLayoutEffect(() => {
    if (!due.current) return;
    const { index, from } = due.current;
    const focused = document.activeElement;
    const isWanted = index === current && (focused === from || focused === document.body);
    if (!isWanted || focusPage(viewer.current!, current)) due.current = undefined;
  });
  return index => (due.current = { index, from: document.activeElement });
}
