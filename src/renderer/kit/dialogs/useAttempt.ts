// The work of a dialog's button: busy while it runs, and a sentence for the error line when it fails.
import { errorText } from '../errorText';
import { useBusy } from './useBusy';
import { useErrorLine } from './useErrorLine';

/** A failure that comes when the dialog has been closed goes to `tellLater`. */
export function useAttempt(tellLater: (text: string) => void) {
  const { busy, run } = useBusy();
  const { error, setError, tell } = useErrorLine(tellLater);

  async function attempt(work: () => Promise<unknown>): Promise<void> {
    setError('');
    try {
      await run(work);
    } catch (failure) {
      tell(errorText(failure));
    }
  }

  return { busy, error, setError, attempt };
}
