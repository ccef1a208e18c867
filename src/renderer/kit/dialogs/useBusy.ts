// Whether a dialog waits for the engine, and what it says meanwhile.
import { useState } from 'react';

/** A failure of the work passes on to whoever has called `run`. */
export function useBusy() {
  const [busy, setBusy] = useState(false);
  const [progress, setProgress] = useState('');

  async function run<T>(work: () => Promise<T>): Promise<T> {
    setBusy(true);
    try {
      return await work();
    } finally {
      setBusy(false);
      setProgress('');
    }
  }

  return { busy, progress, setProgress, run };
}
