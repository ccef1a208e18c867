// Where a document stands between the end of one worker and the start of the next, and what that has left behind.
import { FatalReads } from './FatalReads';
import type { PendingCall } from './PendingCall';

export class RestartState {
  reopened?: Promise<void>;
  /** `from`: the revision before the last reopen from bytes; `source`: the revision of those bytes. */
  cameBack?: { from: number; source: number };
  /** A reopen lost an open transaction, whose caller does not know yet. */
  ghost = false;
  /** Held back until the document is there again. */
  readonly waiting = new Set<PendingCall>();
  readonly fatalReads = new FatalReads();
}
