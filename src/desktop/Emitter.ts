// Listeners by event name, with the types of their arguments.
import type { Dispose } from './types';

type Listeners<Events> = { [E in keyof Events]: (...args: never[]) => unknown };

export class Emitter<Events extends Listeners<Events>> {
  private readonly entries = new Set<{ event: keyof Events; listener: Events[keyof Events] }>();

  on<E extends keyof Events>(event: E, listener: Events[E]): Dispose {
    const entry = { event, listener };
    this.entries.add(entry);
    return () => void this.entries.delete(entry);
  }

  /** Answers what the listeners answered. */
  emit<E extends keyof Events>(event: E, ...args: Parameters<Events[E]>): unknown[] {
    return [...this.entries].filter(entry => entry.event === event).map(({ listener }) => listener(...args));
  }
}
