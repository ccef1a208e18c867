// The sentence that a dialog shows when its work fails.
import { useEffect, useRef, useState } from 'react';

/** A failure that comes when the dialog has been closed goes to `tellLater`. */
export function useErrorLine(tellLater: (text: string) => void) {
  const [error, setError] = useState('');
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);

  return { error, setError, tell: (text: string) => (isOpen.current ? setError : tellLater)(text) };
}
