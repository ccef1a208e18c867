// A scout is a short-lived worker with a copy of a document, in which a page can hang or crash at no cost.
import { Queue } from '../../../shared/Queues';
import { SCOUT_IDLE, stuckLimit } from '../limits';
import type { Args } from '../operationClasses';
import type { ClientState } from './ClientState';
import { HelperChannel, HelperTrouble, type HelperAnswer } from './HelperChannel';
import { movable, type ReopenSource } from './ReopenSource';

export class Scout {
  /** The version of the document that it holds. */
  readonly revision: number;
  readonly pages: number[];
  /** Jobs under way, the opening included. */
  busy = 0;
  /** It waits for work however long, and needs no watching meanwhile. */
  kept = false;
  /** A page has hung or broken it, so the jobs behind that page never ran. */
  felled = false;

  private readonly opened: Promise<void>;
  private readonly channel: HelperChannel;
  private readonly jobs = new Queue();
  /** Watchdog ticks without work. */
  private idle = 0;

  constructor(
    private readonly client: ClientState,
    /** The name that its copy goes by. */
    private readonly docId: string,
    source: ReopenSource,
    private readonly onEnd: (scout: Scout) => void,
  ) {
    this.revision = source.revision;
    this.pages = source.pages ?? [];
    this.channel = new HelperChannel(client);
    this.opened = this.queue(() => this.open(source));
  }

  /** Runs an operation on the scout's copy of a page, after the jobs before it. */
  run(method: string, pageId: number, args: Args, limit: number): Promise<HelperAnswer> {
    // A freshly opened document numbers its pages from 1.
    const ownArgs = { ...args, docId: this.docId, pageId: this.pages.indexOf(pageId) + 1 };
    return this.queue(() =>
      this.channel.call(method, ownArgs, limit).catch(error => {
        this.felled ||= error instanceof HelperTrouble;
        throw error;
      }),
    );
  }

  /** Waits for its jobs; but, once it has opened, no longer than `patience` milliseconds. */
  async free(patience: number): Promise<void> {
    await this.opened;
    let timer: ReturnType<typeof setTimeout>;
    const tooLong = new Promise<void>(resolve => (timer = setTimeout(resolve, patience)));
    await Promise.race([this.jobs.run(() => {}), tooLong]).finally(() => clearTimeout(timer));
  }

  get ended(): boolean {
    return this.channel.ended;
  }

  /** One tick of the watchdog. */
  look(): void {
    this.idle = this.busy || this.kept ? 0 : this.idle + 1;
    if (this.idle * this.client.tick >= SCOUT_IDLE || this.channel.ended) this.end();
  }

  end(): void {
    this.onEnd(this);
    this.channel.end();
  }

  private async open(source: ReopenSource): Promise<void> {
    try {
      const bytes = movable(source); // there may be no memory for a copy
      const args = { bytes, password: source.password, mime: source.mime, docId: this.docId, helper: true };
      const limit = stuckLimit('core.open', args, { bytes: bytes.byteLength });
      await this.channel.call('core.open', args, limit, { transfer: [bytes] });
    } catch {
      this.end();
    }
  }

  private queue<Answer>(job: () => Promise<Answer>): Promise<Answer> {
    this.busy++;
    return this.jobs.run(() =>
      job().finally(() => {
        this.busy--;
        this.idle = 0;
        if (this.channel.ended) this.end();
      }),
    );
  }
}
