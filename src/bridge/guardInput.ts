// Keeps the browser from acting on keys, clicks and drops: F5 alone would throw away every open document.
import type { Shortcut } from '../shared/bridgeMessages';
import { isBrowserShortcut } from './isBrowserShortcut';

const BACK_BUTTON = 3;
const FORWARD_BUTTON = 4;

/** `onShortcut` gets the shortcuts that the page did not handle, so that the menu may. */
export function guardInput(onShortcut: (shortcut: Shortcut) => void): void {
  guard('keydown', isBrowserShortcut, event => {
    const { key, code, ctrlKey: ctrl, altKey: alt, shiftKey: shift, metaKey: meta } = event;
    setTimeout(() => {
      if (!event.defaultPrevented) onShortcut({ key, code, ctrl, alt, shift, meta });
    });
  });
  guard('contextmenu', () => true);
  guard('wheel', event => event.ctrlKey);
  guard('mouseup', event => event.button === BACK_BUTTON || event.button === FORWARD_BUTTON);
  guard('dragover', isStray);
  guard('drop', isStray);
}

/** These are the window's first listeners, so no handler of the page can keep an event from them. */
function guard<Type extends keyof WindowEventMap>(
  type: Type,
  applies: (event: WindowEventMap[Type]) => boolean,
  then?: (event: WindowEventMap[Type]) => void,
): void {
  const listener = (event: WindowEventMap[Type]) => {
    if (!event.isTrusted || !applies(event)) return;
    cancelUnseen(event);
    then?.(event);
  };
  addEventListener(type, listener, { capture: true, passive: false });
}

/** For the page's handlers the event looks untouched, until one of them cancels it. */
function cancelUnseen(event: Event): void {
  event.preventDefault();
  let handled = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => handled },
    preventDefault: { value: () => void (handled = true) },
  });
}

/** The browser would open a dropped file or link. Text may still be dragged into a field. */
function isStray({ dataTransfer, target }: DragEvent): boolean {
  const types = dataTransfer?.types ?? [];
  const isField = target instanceof Element && target.matches(':read-write');
  return types.includes('Files') || (types.includes('text/uri-list') && !isField);
}
