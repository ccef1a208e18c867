// Goes on after a failure that the PDF library reports, but never after one that has destroyed it.
import { trapped } from './library';

/** What `work` answers, or nothing when it fails. A trap passes. */
export function attempt<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    if (trapped(error)) throw error;
    return undefined;
  }
}
