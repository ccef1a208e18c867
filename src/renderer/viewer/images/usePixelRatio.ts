// The display's pixels per CSS pixel, which change when the window moves to another screen.
import { useSyncExternalStore } from 'react';

const pixelRatio = () => window.devicePixelRatio || 1;

function watchRatio(onChange: () => void): () => void {
  const watch = new AbortController();
  // A query can only tell that one ratio has ended, so each change needs a new one.
  const listen = () => {
    const changed = () => {
      listen();
      onChange();
    };
    matchMedia(`(resolution: ${pixelRatio()}dppx)`).addEventListener('change', changed, { once: true, signal: watch.signal });
  };
  listen();
  return () => watch.abort();
}

export function usePixelRatio(): number {
  return useSyncExternalStore(watchRatio, pixelRatio);
}

/** The nearest length that is a whole number of the display's pixels. */
export const snap = (length: number, ratio: number) => Math.round(length * ratio) / ratio;
