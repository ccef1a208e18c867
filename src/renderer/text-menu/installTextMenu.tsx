// Gives every text field of the page its context menu. Spelling is checked only in the fields that say `spellCheck`.
import { bridge } from '../bridge';
import type { Dispose } from '../host/types';
import { mountDetachedRoot } from '../kit/dialogs/mountDetachedRoot';
import { TextMenu } from './TextMenu';
import { listenForTextMenu } from './textMenuInput';
import { closeMenu, fill } from './textMenuState';

/** Before anything else listens to the window. */
export function installTextMenu(): Dispose {
  document.documentElement.setAttribute('spellcheck', 'false');
  const listening = new AbortController();
  listenForTextMenu(listening.signal);
  const stopFilling = bridge.spelling.menu.onData(fill);
  const unmount = mountDetachedRoot(<TextMenu />, 'text-menu-root');
  return () => {
    closeMenu();
    listening.abort();
    stopFilling();
    unmount();
  };
}
