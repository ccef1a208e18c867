// A document's scouts, and the checks that they are at.
import { Queue } from '../../../shared/Queues';
import type { Scout } from '../workers/Scout';

export class ScoutState {
  readonly scouts = new Set<Scout>();
  /** The checks under way, by kind and page. */
  readonly checks = new Map<string, Promise<void>>();
  readonly requests = new Queue();
  /** New pages are being compared with the blocked ones. */
  comparing?: Promise<void>;

  endAll(): void {
    for (const scout of this.scouts) scout.end();
  }
}
