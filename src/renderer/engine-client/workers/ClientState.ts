// What the documents of one client share: its options, its counter, its listeners and the watchdog's timer.
import type { ClientDocument } from '../document/ClientDocument';
import { MiB } from '../limits';
import type { EngineClientOptions, GuardEvent } from '../types';
import { createWindowWorker } from '../windowWorkers';
import type { HelperChannel } from './HelperChannel';
import { WorkerLine, type WorkerMessage } from './WorkerLine';

/** What happens when a worker speaks or time passes. They are handed in, since each of them builds on all the rest. */
export interface Reactions {
  receive(doc: ClientDocument, message: WorkerMessage): void;
  fault(doc: ClientDocument, text: string): void;
  look(client: ClientState): void;
}

export class ClientState {
  readonly docs = new Map<string, ClientDocument>();
  /** Twins being built, and scouts. */
  readonly channels = new Set<HelperChannel>();
  readonly listeners = new Set<(event: GuardEvent) => void>();
  readonly tick: number;
  readonly keepBytesUpTo: number;

  private lastId = 0;
  private watchdog?: ReturnType<typeof setInterval>;

  constructor(
    private readonly options: EngineClientOptions,
    readonly reactions: Reactions,
  ) {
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
    this.watchdog ??= setInterval(() => this.reactions.look(this), this.tick);
  }

  /** Stops the watchdog when it has nothing to watch. */
  rest(): void {
    for (const doc of this.docs.values()) if (doc.pending.size || doc.scouting.scouts.size || doc.handOver.leftovers.size) return;
    for (const channel of this.channels) if (channel.busy) return;
    clearInterval(this.watchdog);
    this.watchdog = undefined;
  }
}
