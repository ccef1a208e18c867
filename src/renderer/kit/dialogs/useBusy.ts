// Whether a dialog waits for the engine, and what it says meanwhile.
import { useEffect, useRef, useState } from 'react';

/** A failure of the work passes on to whoever has called `run`. The work's signal tells when the dialog has been closed. */
export function useBusy() {
  const [busy, setBusy] = useState(false);
  const [progress, setProgress] = useState('');
  const underWay = useRef<AbortController>(undefined);
  useEffect(() => () => underWay.current?.abort(), []);

  async function run<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const { signal } = (underWay.current = new AbortController());
    setBusy(true);
    try {
      return await work(signal);
    } finally {
      setBusy(false);
      setProgress('');
    }
  }

  return { busy, progress, setProgress, run };
}
