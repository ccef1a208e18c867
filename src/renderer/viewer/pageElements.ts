// Finds the viewer's pages by what lies on them. Every page's box carries its 1-based number as `data-page`.
import { useSyncExternalStore } from 'react';
import { clamp } from '../../shared/clamp';
import type { Rect } from '../../shared/pageSpaces';
import { pageSize, transformRect, viewMatrix } from '../geometry';
import type { PageGeometry } from '../host/types';

/** An editor whose typed text would be lost with its page carries this mark while it is open. */
export const OPEN_EDITORS = '[data-open-editor]';

export function pageIndexOf(node: Node | null | undefined): number | undefined {
  const box = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('.page-box');
  return box ? Number(box.dataset.page) - 1 : undefined;
}

/** The indices of the pages that stay drawn out of view: those with an open editor or the focus on them. */
export function pagesHeld(viewer: Element): number[] {
  return [...viewer.querySelectorAll(OPEN_EDITORS), document.activeElement].flatMap(element => pageIndexOf(element) ?? []);
}

/** Answers when the page under the element shows the change that was just made, or is gone; and soon enough in any case. */
export async function whenRedrawn(element: Element | undefined, longestMilliseconds: number): Promise<void> {
  const page = element?.closest('.page');
  if (!page) return;
  let isWaiting = true;
  async function watch(): Promise<void> {
    do await new Promise(requestAnimationFrame);
    while (isWaiting && page!.isConnected && page!.ariaBusy === 'true');
  }
  await Promise.race([watch(), new Promise(resolve => setTimeout(resolve, longestMilliseconds))]);
  isWaiting = false;
}

export function watchSelection(onChange: () => void): () => void {
  document.addEventListener('selectionchange', onChange);
  return () => document.removeEventListener('selectionchange', onChange);
}

/** The indices of the pages from one end of the text selection to the other. */
export function usePagesSelected(): number[] {
  const anchor = useSyncExternalStore(watchSelection, () => pageIndexOf(getSelection()?.anchorNode));
  const focus = useSyncExternalStore(watchSelection, () => pageIndexOf(getSelection()?.focusNode));
  return pagesBetween(anchor, focus);
}

/** Both ends included. */
export function pagesBetween(anchor: number | undefined, focus: number | undefined): number[] {
  if (anchor === undefined || focus === undefined) return [];
  return Array.from({ length: Math.abs(focus - anchor) + 1 }, (_, step) => Math.min(anchor, focus) + step);
}

/** How much of a page's height is scrolled out at the top of the viewer, from 0 to 1. 0 for a page that is not laid out. */
export function shareAboveView(docId: string, index: number): number {
  const viewer = document.querySelector<HTMLElement>('.viewer');
  const box = viewer?.querySelector(`.page-box[data-page="${index + 1}"]`)?.getBoundingClientRect();
  if (viewer?.dataset.docId !== docId || !box?.height) return 0;
  return clamp((viewer.getBoundingClientRect().top - box.top) / box.height, 0, 1);
}

/** The sides of a rectangle of the page in the window's pixels. `element` covers the page. */
export function sidesInWindow(element: Element, page: PageGeometry, rect: Rect<'shown'>) {
  const box = element.getBoundingClientRect();
  const [width, height] = pageSize(page);
  const turn = page.viewRotation ?? 0;
  const scale = box.width / (turn % 180 === 0 ? width : height);
  const [x0, y0, x1, y1] = transformRect(viewMatrix(width, height, turn), rect);
  return {
    left: box.left + scale * x0,
    top: box.top + scale * y0,
    right: box.left + scale * x1,
    bottom: box.top + scale * y1,
  };
}

/** Whether the viewer shows any of the rectangle. `element` covers the page. */
export function isInSight(element: Element, page: PageGeometry, rect: Rect<'shown'>): boolean {
  const room = element.closest('.viewer')?.getBoundingClientRect();
  if (!room) return false;
  const { left, top, right, bottom } = sidesInWindow(element, page, rect);
  return right > room.left && left < room.right && bottom > room.top && top < room.bottom;
}
