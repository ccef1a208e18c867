// A worker that speaks the engine's protocol on a fake clock, and can be slow, silent, fail, trap or die.
import type { EngineWorker } from '../../src/renderer/engine-client/types';
import type { CallMessage, FromWorker, ToWorker } from '../../src/shared/engineProtocol';
import { CANCELLED, messageOf, TOO_COMPLEX } from '../../src/shared/errorCodes';
import { decodeFile, ModelEngine, type Cost } from './modelEngine';

export interface FakeBehaviour {
  /** Milliseconds until it is ready; `Infinity` for never. */
  startsIn(): number;
  /** Milliseconds that a message to the client takes. */
  latency(): number;
  /** May throw, to fail the call in this worker. */
  before(call: CallMessage): void;
}

const WALKS_PAGES = ['core.search', 'redact.find', 'pages.findBlank'];
const RUNS_PAGE = ['core.render', 'core.text'];

const sleep = (ms: number) => new Promise<void>(resolve => void (ms === Infinity || setTimeout(resolve, ms)));

/** Any call may carry a `cost` of its own, `fails`, and `yields` to hear of a cancel before it has changed anything. */
export class FakeWorker implements EngineWorker {
  readonly engine = new ModelEngine();
  readonly received: ToWorker[] = [];
  terminated = false;

  private onMessage!: (message: FromWorker) => void;
  private onError!: (text: string) => void;
  private readonly queue: CallMessage[] = [];
  private readonly outbox: (() => void)[] = [];
  private readonly cancelled = new Set<number>();
  private busy = false;
  private dead = false;

  constructor(private readonly behaviour: FakeBehaviour) {}

  get calls(): CallMessage[] {
    return this.received.filter(message => message.type === 'call');
  }

  get methods(): string[] {
    return this.calls.map(call => call.method);
  }

  listen(onMessage: (message: FromWorker) => void, onError: (text: string) => void): void {
    this.onMessage = onMessage;
    this.onError = onError;
    void sleep(this.behaviour.startsIn()).then(() => this.say({ type: 'ready' }));
  }

  post(sent: ToWorker, transfer: ArrayBuffer[]): void {
    const message = structuredClone(sent, { transfer });
    this.received.push(message);
    if (message.type === 'cancel') this.cancelled.add(message.id);
    else this.queue.push(message);
    void this.work();
  }

  /** It goes on talking: the client must not listen. */
  terminate(): void {
    this.terminated = true;
  }

  crash(text = 'out of memory'): void {
    this.deliver(() => this.onError(text));
    this.dead = true;
  }

  say(message: FromWorker): void {
    this.deliver(() => this.onMessage(message));
  }

  /** Late, but never out of order. */
  private deliver(arrive: () => void): void {
    if (this.dead) return;
    this.outbox.push(arrive);
    setTimeout(() => this.outbox.shift()!(), this.behaviour.latency());
  }

  private async work(): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    while (this.queue.length && !this.dead) {
      const call = this.queue.sort((a, b) => b.priority - a.priority || a.id - b.id).shift()!;
      try {
        this.say({ id: call.id, ok: true, memory: 0, ...(await this.run(call)) });
      } catch (error) {
        const fatal = error instanceof WebAssembly.RuntimeError || undefined;
        this.say({ id: call.id, ok: false, error: messageOf(error), fatal, revision: this.engine.revision });
        if (fatal) this.dead = true;
      }
    }
    this.busy = false;
  }

  private async run(call: CallMessage) {
    const { id, method, args } = call;
    const stopIfCancelled = () => {
      if (this.cancelled.has(id)) throw new Error(CANCELLED);
    };
    // A real worker that was busy may well start a call before it has read the cancel.
    if (!args.missesCancel) stopIfCancelled();
    this.say({ type: 'started', id });
    this.behaviour.before(call);
    const skipped = await this.runPages(call);
    await spend(method === 'core.open' ? decodeFile(args.bytes as ArrayBuffer).opening : (args.cost as Cost | undefined));
    if (args.fails) throw new Error(`${args.fails}`);
    if (args.yields) stopIfCancelled();
    const result = this.engine.run(call);
    stopIfCancelled();
    return { result, skipped };
  }

  private async runPages({ id, method, args }: CallMessage): Promise<number[]> {
    const { content, blocked } = this.engine;
    const walks = WALKS_PAGES.includes(method);
    const pages = content.pages.filter(page => walks || (RUNS_PAGE.includes(method) && page.id === args.pageId));
    const skipped = pages.map(page => page.id).filter(pageId => blocked.includes(pageId));
    if (skipped.length && !walks) throw new Error(`${TOO_COMPLEX}:${skipped[0]}`);
    for (const page of pages.filter(page => !skipped.includes(page.id))) {
      this.say({ type: 'page', id, pageId: page.id });
      await spend(page.cost);
      this.say({ type: 'progress', id, data: page.id });
    }
    return skipped;
  }
}

async function spend(cost: Cost = 0): Promise<void> {
  if (cost === 'trap') throw new WebAssembly.RuntimeError('memory access out of bounds');
  if (cost) await sleep(cost === 'hang' ? Infinity : cost);
}
