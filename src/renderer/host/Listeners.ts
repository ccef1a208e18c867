// Listeners that are told of something that has already happened, so that their failure can change nothing about it.
import type { Dispose } from './types';

export class Listeners<Args extends unknown[] = []> {
  private readonly entries = new Set<{ listener: (...args: Args) => unknown }>();

  constructor(private readonly report: (error: unknown) => void) {}

  add(listener: (...args: Args) => unknown): Dispose {
    const entry = { listener };
    this.entries.add(entry);
    return () => void this.entries.delete(entry);
  }

  /** In the order of subscription. One that is added meanwhile hears the next news; one that is removed hears no more. */
  notify(...args: Args): void {
    for (const entry of [...this.entries]) {
      if (this.entries.has(entry)) reporting(this.report, () => entry.listener(...args));
    }
  }
}

/** Calls `action`, and hands its failure to `report`, also one that comes later through its promise. */
export function reporting(report: (error: unknown) => void, action: () => unknown): void {
  try {
    const result = action();
    if (result instanceof Promise) result.catch(report);
  } catch (error) {
    report(error);
  }
}
