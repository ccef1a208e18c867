// What the documents of one client share: its options, its counter, its listeners and the watchdog's timer.
import { MiB } from '../limits';
import type { EngineClientOptions, GuardEvent } from '../types';
import { createWindowWorker } from '../windowWorkers';
import { WorkerLine } from './WorkerLine';

/** What the watchdog's timer looks after. */
export interface Watched {
  readonly busy: boolean;
  /** One tick. */
  look(): void;
}

export class ClientState<Document extends Watched = Watched> {
  readonly docs = new Map<string, Document>();
  /** Twins being built, and scouts. */
  readonly helpers = new Set<Watched>();
  readonly listeners = new Set<(event: GuardEvent) => void>();
  readonly tick: number;
  readonly keepBytesUpTo: number;

  private lastId = 0;
  private watchdog?: ReturnType<typeof setInterval>;

  constructor(private readonly options: EngineClientOptions) {
    this.tick = options.tick ?? 500;
    this.keepBytesUpTo = options.keepBytesUpTo ?? 16 * MiB;
  }

  /** The global lets a test of the real window shorten the limits while it runs. */
  get scale(): number {
    return this.options.limitScale ?? (globalThis as { __pellixGuardScale?: number }).__pellixGuardScale ?? 1;
  }

  nextId(): number {
    return ++this.lastId;
  }

  startLine(): WorkerLine {
    return new WorkerLine(this.options.createWorker ?? createWindowWorker);
  }

  emit(event: GuardEvent): void {
    for (const listener of [...this.listeners]) {
      try {
        listener(event);
      } catch {
        // Events are sent in the middle of a recovery, which no listener may break off.
      }
    }
  }

  watch(): void {
    this.watchdog ??= setInterval(() => this.look(), this.tick);
  }

  /** Stops the watchdog when it has nothing to watch. */
  rest(): void {
    for (const watched of this.watched()) if (watched.busy) return;
    clearInterval(this.watchdog);
    this.watchdog = undefined;
  }

  /** Ticks are counted and no clock is read, so a computer that slept has no workers that hung. */
  private look(): void {
    for (const watched of this.watched()) watched.look();
    this.rest();
  }

  private *watched(): Iterable<Watched> {
    yield* this.docs.values();
    yield* this.helpers;
  }
}
