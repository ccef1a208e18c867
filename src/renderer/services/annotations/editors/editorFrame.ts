// What the editors on a page have in common.
import type { KeyboardEvent, SyntheticEvent } from 'react';

const stop = (event: SyntheticEvent) => event.stopPropagation();

/** Keeps the page drawn, and the pointer from the layer beneath. */
export const EDITOR_PROPS = { 'data-open-editor': '', 'data-own-undo': '', onPointerDown: stop, onDoubleClick: stop };

/** Keys stay in the editor, but for the window's shortcuts such as Ctrl+S. */
export function editorKeys(dismiss: () => void, finish: () => void) {
  return (event: KeyboardEvent) => {
    const hasCommandKey = event.ctrlKey || event.metaKey;
    const action = event.key === 'Escape' ? dismiss : event.key === 'Enter' && hasCommandKey ? finish : undefined;
    if (action || !hasCommandKey) event.stopPropagation();
    if (!action || event.nativeEvent.isComposing) return;
    event.preventDefault();
    action();
  };
}

/** As a `ref`. The editor stands where the person has just pointed, so nothing scrolls. */
export function takeFocus(field: HTMLTextAreaElement | null): void {
  field?.focus({ preventScroll: true });
}

export function takeFocusAndSelect(field: HTMLTextAreaElement | null): void {
  takeFocus(field);
  field?.select();
}
