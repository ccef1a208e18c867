// The real engine client with one document, over fake workers and a fake clock.
import { onTestFinished, vi } from 'vitest';
import { createEngineClient } from '../../src/renderer/engine-client/createEngineClient';
import type { CallOptions, EngineClient, EngineClientOptions, GuardEvent } from '../../src/renderer/engine-client/types';
import { FILE_CHANGED } from '../../src/shared/errorCodes';
import type { RereadResult } from '../../src/shared/files';
import { FakeWorker, type FakeBehaviour } from './FakeWorker';
import { encodeFile, type ModelFile } from './modelEngine';

type Args = Record<string, unknown>;

/** How a call stands. `error` is the failure's message. */
export interface Answer {
  state: 'pending' | 'done' | 'failed';
  value?: unknown;
  error?: string;
}

export const SECOND = 1000;
export const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

export class ClientRig {
  readonly client: EngineClient;
  readonly workers: FakeWorker[] = [];
  readonly events: GuardEvent[] = [];
  readonly behaviour: FakeBehaviour = { startsIn: () => 10, latency: () => 0, before: () => {} };
  /** What reading the file again gives; nothing when another program has changed it. */
  disk?: RereadResult;

  constructor(options: EngineClientOptions = {}) {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const createWorker = () => this.workers[this.workers.push(new FakeWorker(this.behaviour)) - 1]!;
    this.client = createEngineClient({ createWorker, ...options });
    this.client.subscribe(event => this.events.push(event));
  }

  /** A rig whose document is open. A `large` file is one of which the client keeps no copy. */
  static async with(file: ModelFile, { large = false } = {}): Promise<ClientRig> {
    const rig = new ClientRig(large ? { keepBytesUpTo: 0 } : {});
    await rig.finish(rig.open(file));
    return rig;
  }

  get living(): FakeWorker[] {
    return this.workers.filter(worker => !worker.terminated);
  }

  /** The document's own. */
  get worker(): FakeWorker {
    return this.living.findLast(worker => worker.calls.some(call => call.args.docId === 'doc'))!;
  }

  get scouts(): FakeWorker[] {
    return this.workers.filter(worker => `${worker.calls[0]?.args.docId}`.includes('-helper-'));
  }

  eventsOf<Type extends GuardEvent['type']>(type: Type) {
    return this.events.filter((event): event is Extract<GuardEvent, { type: Type }> => event.type === type);
  }

  open(file: ModelFile, args: Args = {}, options?: CallOptions): Answer {
    this.disk = { bytes: encodeFile(file), revision: null };
    const source = async () => structuredClone(this.disk) ?? Promise.reject(new Error(FILE_CHANGED));
    return this.send('core.open', { bytes: encodeFile(file), password: file.password, source, ...args }, options);
  }

  send(method: string, args: Args = {}, options?: CallOptions): Answer {
    const answer: Answer = { state: 'pending' };
    const call = this.client.call as (method: string, args: Args, options?: CallOptions) => Promise<unknown>;
    call(method, { docId: 'doc', ...args }, options).then(
      value => Object.assign(answer, { state: 'done', value }),
      (error: Error) => Object.assign(answer, { state: 'failed', error: error.message }),
    );
    return answer;
  }

  /** Lets time pass until the call is answered. */
  async finish(answer: Answer): Promise<Answer> {
    await pass(0);
    for (let turn = 0; answer.state === 'pending' && turn < 50_000; turn++) await vi.advanceTimersToNextTimerAsync();
    return answer;
  }

  run(method: string, args: Args = {}): Promise<Answer> {
    return this.finish(this.send(method, args));
  }

  /** The result of a call that has to succeed. */
  async value<Value>(method: string, args: Args = {}): Promise<Value> {
    const { state, value, error } = await this.run(method, args);
    if (state !== 'done') throw new Error(`${method} is ${state}: ${error}`);
    return value as Value;
  }

  async mark(...marks: string[]): Promise<void> {
    for (const mark of marks) await this.value('annots.create', { mark, pageId: 1 });
  }

  async marks(): Promise<string[]> {
    return (await this.value<{ marks: string[] }>('metadata.get')).marks;
  }

  async save(encryption?: Args): Promise<void> {
    const { bytes, revision } = await this.value<RereadResult>('core.save', { encryption });
    this.disk = { bytes, revision };
    await this.value('core.markSaved', { revision, encryption });
  }

  /** Kills the document's worker, and waits until the client has dealt with it. */
  async crash(): Promise<void> {
    this.worker.crash();
    await pass(SECOND);
  }
}
