// A worker that holds no document of the user's yet: a twin being built, or a scout.
import type { Chance, ReplyMessage } from '../../../shared/engineProtocol';
import { STUCK } from '../../../shared/errorCodes';
import { ENGINE_FAILED, errorOfReply } from '../errors';
import { START_LIMIT } from '../limits';
import type { Args } from '../operationClasses';
import type { ClientState, Watched } from './ClientState';
import type { WorkerLine, WorkerMessage } from './WorkerLine';
import type { Bytes } from './Bytes';

const STOPPED = 'PDF engine helper was stopped.';

/** The helper hung or broke in this call, which a document's own worker would have done too. */
export class HelperTrouble extends Error {}

/** `ms` counts from the call's start in the worker. */
export interface HelperAnswer {
  result: unknown;
  ms: number;
}

interface HelperCall {
  limit: number;
  startedAt?: number;
  resolve(answer: HelperAnswer): void;
  reject(error: unknown): void;
}

export class HelperChannel implements Watched {
  ended = false;

  private readonly line: WorkerLine;
  private readonly calls = new Map<number, HelperCall>();
  private running?: HelperCall;
  /** Watchdog ticks since its last message. */
  private silent = 0;

  constructor(private readonly client: ClientState) {
    this.line = client.startLine();
    this.line.onMessage = message => this.receive(message);
    this.line.onError = text => this.end(new HelperTrouble(text));
    client.helpers.add(this);
  }

  get busy(): boolean {
    return this.calls.size > 0;
  }

  /** `limit` is scaled here. */
  call(method: string, args: Args, limit: number, { chance, transfer }: { chance?: Chance; transfer?: Bytes[] } = {}) {
    return new Promise<HelperAnswer>((resolve, reject) => {
      if (this.ended) return reject(new Error(STOPPED));
      const id = this.client.nextId();
      this.calls.set(id, { limit, resolve, reject });
      this.client.watch();
      this.line.whenReady(failure => {
        if (failure) return this.end(failure);
        try {
          this.line.post({ type: 'call', id, method, args, priority: 0, chance, checkpoint: false }, transfer);
        } catch (error) {
          this.calls.delete(id);
          reject(error);
        }
      });
    });
  }

  /** One tick of the watchdog. */
  look(): void {
    if (!this.busy || !this.line.ready) return;
    const limit = (this.running?.limit ?? START_LIMIT) * this.client.scale;
    if (++this.silent * this.client.tick >= limit) this.end(new HelperTrouble(STUCK));
  }

  /** Gives the running worker away; the channel is then over. */
  promote(): WorkerLine {
    this.ended = true;
    this.client.helpers.delete(this);
    return this.line;
  }

  end(error = new Error(STOPPED)): void {
    if (this.ended) return;
    this.promote().end(error.message);
    for (const call of this.calls.values()) call.reject(error);
    this.calls.clear();
    this.client.rest();
  }

  private receive(message: WorkerMessage): void {
    if (message.type === 'refresh') return;
    const call = this.calls.get(message.id);
    if (!call) return;
    this.silent = 0;
    if (message.type === 'started') {
      this.running = call;
      call.startedAt = performance.now();
    } else if (message.type === undefined) {
      this.answer(call, message);
    }
  }

  private answer(call: HelperCall, reply: ReplyMessage): void {
    this.calls.delete(reply.id);
    if (this.running === call) this.running = undefined;
    if (reply.ok) {
      call.resolve({ result: reply.result, ms: call.startedAt === undefined ? 0 : performance.now() - call.startedAt });
    } else if (reply.fatal) {
      call.reject(new HelperTrouble(reply.error || ENGINE_FAILED));
      this.end(new HelperTrouble('PDF engine helper failed.'));
    } else {
      call.reject(errorOfReply(reply.error));
    }
  }
}
