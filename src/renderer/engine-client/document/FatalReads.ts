// Reads that take a document's worker down, with no page to blame. A reopen makes the window ask for them again,
// so without a memory of them the document would be reopened for ever.
import { isRead, type Invocation } from '../operationClasses';

/** Once may have been bad luck, such as a lack of memory. */
const TRIES = 2;

export class FatalReads {
  private readonly failures = new Map<string, { inARow: number; error: Error }>();

  endedWorker(call: Invocation, error: Error): void {
    const key = keyOf(call);
    if (key) this.failures.set(key, { inARow: (this.failures.get(key)?.inARow ?? 0) + 1, error });
  }

  succeeded(call: Invocation): void {
    this.failures.delete(keyOf(call));
  }

  /** What to answer instead of running it once more. */
  refusalOf(call: Invocation): Error | undefined {
    const failure = this.failures.get(keyOf(call));
    return failure && failure.inARow >= TRIES ? failure.error : undefined;
  }
}

/** Empty for what is never refused: a call with further arguments, which a person has asked for, and a save. */
function keyOf(call: Invocation): string {
  const isPlain = Object.keys(call.args).every(name => name === 'docId' || name === 'pageIds');
  return isPlain && isRead(call) && call.method !== 'core.save' ? `${call.method} ${call.args.pageIds}` : '';
}
