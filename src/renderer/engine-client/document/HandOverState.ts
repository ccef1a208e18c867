// The workers that a document has beside its own while it moves: twins to come, and leftovers that it has left.
import type { HelperChannel } from '../workers/HelperChannel';
import type { PendingCall } from './PendingCall';

/** A worker that the document has left, while it finishes one call. */
export interface LeftWorker {
  readonly call: PendingCall;
  /** Completes when it has ended, in whatever way. */
  readonly over: Promise<void>;
  /** One tick of the watchdog. */
  look(): void;
  drop(why?: string): void;
}

export class HandOverState {
  underWay = false;
  /** Those being built, for a hand-over or for a restart. */
  readonly twins = new Set<HelperChannel>();
  readonly leftovers = new Set<LeftWorker>();

  endAll(why: string): void {
    for (const leftover of this.leftovers) leftover.drop(why);
    for (const twin of this.twins) twin.end();
  }
}
