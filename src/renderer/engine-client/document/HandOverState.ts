// The workers that a document has beside its own while it moves: twins to come, and leftovers that it has left.
import type { Leftover } from '../hand-over/Leftover';
import type { HelperChannel } from '../workers/HelperChannel';

export class HandOverState {
  underWay = false;
  /** Those being built, for a hand-over or for a restart. */
  readonly twins = new Set<HelperChannel>();
  readonly leftovers = new Set<Leftover>();

  endAll(why: string): void {
    for (const leftover of this.leftovers) leftover.drop(why);
    for (const twin of this.twins) twin.end();
  }
}
