// Notices a page that hangs. The browser doesn't: it waits for such a page for ever, even when the user closes the window.
import type { Dispose } from '../types';

const TICK_MS = 3000;
/** Ticks are counted, not the time: a computer that slept has not hung. */
const PATIENCE_TICKS = 5;

export function watchResponse(ping: () => Promise<unknown>, tell: (state: 'unresponsive' | 'responsive') => void): Dispose {
  /** Undefined while no ping is under way. */
  let ticksWaited: number | undefined;

  function answered(): void {
    if (ticksWaited! >= PATIENCE_TICKS) tell('responsive');
    ticksWaited = undefined;
  }

  const timer = setInterval(() => {
    if (ticksWaited === undefined) {
      ticksWaited = 0;
      ping().then(answered, answered);
    } else if (++ticksWaited % PATIENCE_TICKS === 0) tell('unresponsive');
  }, TICK_MS);
  return () => clearInterval(timer);
}
