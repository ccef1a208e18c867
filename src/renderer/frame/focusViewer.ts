// Hands the keyboard to the pages.
import type { MouseEvent } from 'react';
import { anyDialogOpen } from '../kit/dialogs/Dialog';

/** Where a list of pages covers the viewer, that takes it. */
export function focusViewer(): void {
  const tile = document.querySelector<HTMLElement>('.viewer ~ * [role="option"][tabindex="0"]');
  if (!anyDialogOpen()) (tile ?? document.querySelector<HTMLElement>('.viewer'))?.focus({ preventScroll: true });
}

const FRAME_CONTROLS = ':is(.mode-row, .context-toolbar, .rail, .status-bar) button, .document-tab';

/** A control of the frame that was clicked would keep the focus, and the page keys would be dead. One pressed by key keeps it. */
export function focusViewerAfterClick({ detail, target }: MouseEvent): void {
  const control = (target as Element).closest(FRAME_CONTROLS);
  if (detail > 0 && control === document.activeElement) focusViewer();
}
