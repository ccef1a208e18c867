// Hands the keyboard to the pages.
import { anyDialogOpen } from '../kit/Dialog';

export function focusViewer(): void {
  if (!anyDialogOpen()) document.querySelector<HTMLElement>('.viewer')?.focus({ preventScroll: true });
}
