// A worker from its start to its end. It passes from owner to owner: a helper channel, a document, a leftover.
import type { FromWorker, ToWorker } from '../../../shared/engineProtocol';
import { messageOf } from '../../../shared/errorCodes';
import { START_LIMIT } from '../limits';
import type { EngineWorker } from '../types';
import { isOwn, type Bytes } from './Bytes';

export type WorkerMessage = Exclude<FromWorker, { type: 'ready' }>;

export class WorkerLine {
  /** Set by the line's owner. Neither is called before the worker is ready, nor after it was ended. */
  onMessage: (message: WorkerMessage) => void = () => {};
  onError: (text: string) => void = () => {};
  ready = false;

  private worker?: EngineWorker;
  private ended?: Error;
  private readonly waiting: ((failure?: Error) => void)[] = [];
  private readonly startTimer = setTimeout(() => this.end('PDF engine did not start within a minute.'), START_LIMIT);

  constructor(createWorker: () => EngineWorker) {
    try {
      this.worker = createWorker();
      this.worker.listen(
        message => this.receive(message),
        text => this.fail(text),
      );
    } catch (error) {
      this.fail(messageOf(error));
    }
  }

  /** Goes on once the worker is ready or never will be: at once when that is known, and always in the order of asking. */
  whenReady(goOn: (failure?: Error) => void): void {
    if (this.ready || this.ended) goOn(this.ended);
    else this.waiting.push(goOn);
  }

  post(message: ToWorker, transfer: Bytes[] = []): void {
    this.worker?.post(message, transfer.filter(isOwn));
  }

  end(why: string): void {
    if (this.ended) return;
    this.ended = new Error(why);
    this.worker?.terminate();
    this.stopWaiting();
  }

  private receive(message: FromWorker): void {
    if (this.ended) return;
    if (message.type === 'ready') {
      this.ready = true;
      this.stopWaiting();
    } else if (this.ready) {
      this.onMessage(message);
    }
  }

  private fail(text: string): void {
    if (this.ended) return;
    const why = text || 'PDF engine worker failed.';
    if (this.ready) this.onError(why);
    else this.end(why);
  }

  private stopWaiting(): void {
    clearTimeout(this.startTimer);
    for (const goOn of this.waiting.splice(0)) goOn(this.ended);
  }
}
