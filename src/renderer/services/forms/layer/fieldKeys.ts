// The keyboard in a form: keys stay in their field, Tab walks through the fields of all pages, and Escape leaves them.
import type { KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { revealRect } from '../../../viewer/viewerHandle';
import { useForms, type Widget } from '../formsStore';
import { nextStop } from '../tabOrder';

const FRAMES_TO_WAIT = 90;

/** By these a field's control is found. */
export function fieldMarks({ id, pageId }: Widget) {
  return { 'data-field-id': id, 'data-field-page': pageId };
}

function controlOf({ docId, pageId, id }: Widget): HTMLElement | null {
  return document.querySelector(`[data-doc-id="${docId}"] [data-field-id="${id}"][data-field-page="${pageId}"]`);
}

export function onFieldKey(event: KeyboardEvent<HTMLElement>, widget: Widget): void {
  const { key, currentTarget: control } = event;
  const hasCommandKey = event.ctrlKey || event.metaKey;
  // Shortcuts go on to the window.
  if (!hasCommandKey) event.stopPropagation();
  // In the open list of a drop-down, Escape closes only that list.
  if (key === 'Escape' && event.target === control) {
    leave(control);
    control.closest<HTMLElement>('.viewer')?.focus({ preventScroll: true });
  }
  if (key !== 'Tab' || hasCommandKey || event.altKey) return;

  const next = nextStop(useForms.getState().widgets, widget, event.shiftKey);
  if (!next) return;
  event.preventDefault();
  leave(control);
  void focusField(next);
}

/** The caret goes too: composed letters would follow it back into the field. */
function leave(control: HTMLElement): void {
  control.blur();
  getSelection()?.removeAllRanges();
}

async function focusField(widget: Widget): Promise<void> {
  // The page is laid out at once, so that the very next key finds its field.
  if (!isInView(controlOf(widget))) flushSync(() => revealRect(widget.docId, widget.pageIndex, widget.rect));
  for (let frame = 0; frame < FRAMES_TO_WAIT && !controlOf(widget); frame++) await new Promise(requestAnimationFrame);
  const control = controlOf(widget);
  control?.focus({ preventScroll: true });
  // As everywhere after Tab, typing replaces the line.
  if (control instanceof HTMLInputElement) control.select();
  // Several lines are kept, and typing goes on behind them: the browser would begin before the first.
  if (control instanceof HTMLTextAreaElement) control.setSelectionRange(control.value.length, control.value.length);
}

function isInView(control: HTMLElement | null): boolean {
  const viewer = control?.closest('.viewer');
  if (!control || !viewer) return false;
  const [box, { left, top }] = [control.getBoundingClientRect(), viewer.getBoundingClientRect()];
  return box.left >= left && box.top >= top && box.right <= left + viewer.clientWidth && box.bottom <= top + viewer.clientHeight;
}
