// A document's scouts, and the checks that they are at.
import { Queue } from '../../../shared/Queues';
import type { Scout } from '../workers/Scout';

export class ScoutState {
  readonly scouts = new Set<Scout>();
  /** The checks under way, by kind and page. */
  readonly checks = new Map<string, Promise<void>>();
  readonly requests = new Queue();
  /** The newest bytes of which a scout was started before any page needed it. */
  startedAheadOf?: string;
  /** New pages are being compared with the blocked ones. */
  comparing?: Promise<void>;

  get needsWatch(): boolean {
    return [...this.scouts].some(scout => scout.busy > 0 || !scout.kept);
  }

  endAll(): void {
    for (const scout of this.scouts) scout.end();
  }
}
