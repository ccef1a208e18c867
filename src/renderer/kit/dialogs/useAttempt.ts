// The work of a dialog's button: busy while it runs, and a sentence for the error line when it fails.
import { useEffect, useRef, useState } from 'react';
import { errorText } from '../errorText';
import { useBusy } from './useBusy';

/** A failure that comes when the dialog has been closed goes to `tellLater`. */
export function useAttempt(tellLater: (text: string) => void) {
  const { busy, run } = useBusy();
  const [error, setError] = useState('');
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);

  async function attempt(work: () => Promise<unknown>): Promise<void> {
    setError('');
    try {
      await run(work);
    } catch (failure) {
      (isOpen.current ? setError : tellLater)(errorText(failure));
    }
  }

  return { busy, error, setError, attempt };
}
