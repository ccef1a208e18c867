// What the keys do while the viewer has the focus.
import type { KeyboardEvent } from 'react';
import { shortcutForEvent } from '../../host/shortcuts';
import { activeTab, showPage } from '../../state/store';
import { panned, type Scene } from '../layout/scene';
import type { ChangeScene } from '../layout/useScene';
import { selectWholeText } from '../text/wholeText';
import { revealPage } from '../viewerHandle';
import { focusPage, isOnPages } from './usePageFocus';

const FIELDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';
const LINE = 60;
const PAGE_STEPS: Record<string, number> = { PageDown: 1, ArrowDown: 1, ArrowRight: 1, PageUp: -1, ArrowUp: -1, ArrowLeft: -1 };

/** With Shift the keys scroll: else the keyboard could never reach the foot of a page that is taller than the view. */
function nudged(scene: Scene, key: string, step: number): Scene {
  if (key === 'ArrowLeft' || key === 'ArrowRight') return panned(scene, scene.left + step * LINE, scene.top);
  return panned(scene, scene.left, scene.top + step * (key.startsWith('Page') ? scene.size.height - LINE : LINE));
}

/** From the viewer, the browser would go to the first of the pages that are drawn, which may lie above the view. */
export function startTabbingAtPage({ key, shiftKey, target, currentTarget }: KeyboardEvent<HTMLElement>, index: number): void {
  if (key === 'Tab' && !shiftKey && isOnPages(target as Element)) focusPage(currentTarget, index);
}

/** `onTurned` is told the index of the page that a key has turned to. */
export function handlePageKey(
  event: KeyboardEvent<HTMLElement>,
  { tab }: Scene,
  change: ChangeScene,
  onTurned: (index: number) => void,
): void {
  const target = event.target as Element;
  if (event.altKey || !event.currentTarget.contains(target) || target.closest(FIELDS)) return;
  const { docId, pageCount } = tab.info;
  const step = PAGE_STEPS[event.key];
  if (step && event.shiftKey) change(scene => nudged(scene, event.key, step));
  else if (step) showPage(docId, tab.page + step);
  else if (event.key === 'Home') revealPage(docId, 0);
  else if (event.key === 'End') revealPage(docId, pageCount - 1);
  // The browser would select only those pages that happen to be drawn.
  else if (shortcutForEvent(event) === 'ctrl+a') selectWholeText(event.currentTarget, tab.page);
  else return;
  event.preventDefault();
  const { page } = activeTab()!;
  if (page !== tab.page) onTurned(page);
}
