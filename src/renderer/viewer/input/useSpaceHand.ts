// Space holds the hand for as long as it is down.
import { useEffect, useState } from 'react';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { isOnPages } from './usePageFocus';

/** A control that has the focus, and a dialog, keep the key for themselves. */
function isSpaceFree(): boolean {
  const focused = document.activeElement;
  return (!focused || focused === document.body || isOnPages(focused)) && !anyDialogOpen();
}

export function useSpaceHand(): boolean {
  const [held, setHeld] = useState(false);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const press = (event: KeyboardEvent) => {
      if (event.key !== ' ' || !isSpaceFree()) return;
      event.preventDefault();
      setHeld(true);
    };
    window.addEventListener('keydown', press, { signal });
    window.addEventListener('keyup', event => event.key === ' ' && setHeld(false), { signal, capture: true });
    // A release in another window is never reported.
    window.addEventListener('blur', () => setHeld(false), { signal });
    return () => listening.abort();
  }, []);
  return held;
}
