// Hands the keyboard to the pages.
import type { MouseEvent } from 'react';
import { anyDialogOpen } from '../kit/dialogs/Dialog';
import { isModifier } from '../host/shortcuts';
import { host } from '../state/host';
import { activeTab } from '../state/store';
import { isTextField } from '../text-menu/textEntries';
import { lineToRead } from '../viewer/input/useEnterAsClick';
import { focusPage } from '../viewer/input/usePageFocus';
import { OPEN_EDITORS } from '../viewer/pageElements';

/** Where a list of pages covers the viewer, that takes it; and so does what is being written on a page. */
const TAKERS = ['.viewer ~ * [role="option"][tabindex="0"]', `.viewer ${OPEN_EDITORS} [role="textbox"]`, '.viewer'];

/** How often a page behind a dialog is looked at. */
const DIALOG_LOOK_MS = 100;

export function focusViewer(): void {
  if (anyDialogOpen()) return;
  const taker = TAKERS.map(selector => document.querySelector<HTMLElement>(selector)).find(element => element !== null);
  taker?.focus({ preventScroll: true });
}

/** An open text would also get the key, and Enter there takes the place of what is marked. */
export function focusViewerByKey(event: Pick<KeyboardEvent, 'preventDefault'>): void {
  event.preventDefault();
  focusViewer();
}

/** For a screen reader, which reads on from there: from the words that were found, or from the top of the page that is seen. */
export function focusLineToRead(): void {
  focusViewer();
  const viewer = document.activeElement;
  const tab = activeTab();
  if (tab && viewer?.matches('.viewer')) focusPage(viewer, tab.page, lineToRead);
}

/**
 * A screen reader passes over the first line of a page that has the focus before its text. Does nothing once the person has gone
 * elsewhere, but for a dialog, which gives the focus back. The answered function ends the waiting.
 */
export function whenPageIsRead(act: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  let frame = requestAnimationFrame(look);
  function look(): void {
    const viewer = document.activeElement;
    if (!viewer?.matches('.viewer') && !anyDialogOpen()) return;
    const page = viewer?.querySelector(`.page-box[data-page="${(activeTab()?.page ?? 0) + 1}"] > .page:not(.placeholder)`);
    if (page && !page.querySelector('.text-layer[aria-busy="true"]')) act();
    // A question may stand all night, and each frame that is asked for keeps the whole browser awake.
    else if (anyDialogOpen()) timer = setTimeout(look, DIALOG_LOOK_MS);
    else frame = requestAnimationFrame(look);
  }
  return () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  };
}

/** Who works by keys would otherwise walk through every control between the tool and the page. */
export function leadKeysToViewer(): void {
  window.addEventListener('keydown', ({ key, target, defaultPrevented, isComposing }) => {
    if (key !== 'Escape' || defaultPrevented || isComposing || !(target instanceof Element)) return;
    // The focus may not leave what is typed in a panel: it would go into the document.
    const isTyping = isTextField(target) && target.closest('.sidebar, .inspector') !== null;
    if (target.closest('.window') && !target.closest('.viewer-container') && !isTyping) focusLineToRead();
  });
  let tool = host.activeTool;
  host.subscribe(() => {
    if (host.activeTool === tool) return;
    tool = host.activeTool;
    const worksOnPages = tool !== null && host.tools.get(tool)?.cursor !== 'default';
    if (worksOnPages && !document.activeElement?.closest('.viewer')) focusViewer();
  });
}

/**
 * The focus falls to the body when its control is disabled or removed, and the keys with it. The next one gives it to the pages.
 * Not sooner: some lists and panels take their own focus back. Tab still goes on from where the control was.
 */
export function giveStrayKeysToViewer(): void {
  window.addEventListener('keydown', onKey, { capture: true });
}

function onKey(event: KeyboardEvent): void {
  if (event.target !== document.body || event.isComposing || event.key === 'Tab' || isModifier(event)) return;
  focusViewer();
  if (document.activeElement === document.body) return;
  event.stopImmediatePropagation();
  const isUnused = document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', event));
  if (!isUnused) event.preventDefault();
}

const FRAME_CONTROLS = ':is(.mode-row, .context-toolbar, .rail, .status-bar) button, .document-tab';

/** A control of the frame that was clicked would keep the focus, and the page keys would be dead. One pressed by key keeps it. */
export function focusViewerAfterClick({ detail, target }: MouseEvent): void {
  const control = (target as Element).closest(FRAME_CONTROLS);
  if (detail > 0 && control === document.activeElement) focusViewer();
}
