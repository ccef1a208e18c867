// The calls that wait for their turn.
import type { CallMessage } from '../../shared/engineProtocol';

/** The highest priority first; among equals, the earlier call. */
export class PriorityQueue {
  private readonly calls: CallMessage[] = [];

  get size(): number {
    return this.calls.length;
  }

  push(call: CallMessage): void {
    this.calls.push(call);
    this.calls.sort((a, b) => b.priority - a.priority || a.id - b.id);
  }

  shift(): CallMessage | undefined {
    return this.calls.shift();
  }
}
