// The check that every written PDF file passes before it replaces anything.
// The parsers run in a thread, so that a hostile file can neither hang nor crash the main process.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { Queue } from '../../../shared/Queues';
import { threadScript } from '../../programFolder';
import { wholeBuffer } from '../bytes';
import type { ReadBackReply, ReadBackRequest } from './readBack.thread';

/** The thread holds both parsers and their memory, so it stays only while files follow each other, or a save is expected. */
const IDLE_MS = 60_000;
const THREAD_HEAP_MB = 2048;

/** Many times what a sound file needs on a slow, busy machine. */
const timeLimitFor = (bytes: number) => 60_000 + Math.ceil(bytes / 1000);

export class PdfVerifier {
  private readonly queue = new Queue();
  private thread?: Worker;
  private idleTimer?: NodeJS.Timeout;
  private expectsSave = false;

  constructor(private readonly timeLimitMs = timeLimitFor) {}

  verify(request: ReadBackRequest): Promise<void> {
    return this.queue.run(async () => {
      clearTimeout(this.idleTimer);
      try {
        const { failure } = await this.ask(request);
        if (failure) throw failure;
        this.endWhenIdle();
      } catch (error) {
        this.endThread(); // the file may have left a parser in any state
        throw error;
      }
    });
  }

  /** Starting the thread and its parsers takes longer than checking a small file. */
  expectSave(isExpected: boolean): void {
    this.expectsSave = isExpected;
    void this.queue.run(async () => {
      if (this.expectsSave) this.thread ??= this.startThread();
      this.endWhenIdle();
    });
  }

  private endWhenIdle(): void {
    clearTimeout(this.idleTimer);
    if (!this.expectsSave) this.idleTimer = setTimeout(() => this.endThread(), IDLE_MS).unref();
  }

  private async ask(request: ReadBackRequest): Promise<ReadBackReply> {
    const thread = (this.thread ??= this.startThread());
    const stopped = new AbortController();
    const stop = () => stopped.abort();
    const timer = setTimeout(stop, this.timeLimitMs(request.bytes.length));
    thread.once('exit', stop);
    try {
      const bytes = new Uint8Array(wholeBuffer(request.bytes));
      thread.postMessage({ ...request, bytes }, [bytes.buffer]);
      const [reply] = await once(thread, 'message', { signal: stopped.signal });
      return reply as ReadBackReply;
    } catch (error) {
      throw new Error('Saved PDF could not be checked to its end.', { cause: error });
    } finally {
      clearTimeout(timer);
      thread.off('exit', stop);
    }
  }

  private startThread(): Worker {
    const thread = new Worker(threadScript('readBack'), { resourceLimits: { maxOldGenerationSizeMb: THREAD_HEAP_MB } });
    const forget = () => {
      if (this.thread === thread) this.thread = undefined;
    };
    thread.on('error', forget).on('exit', forget).unref();
    return thread;
  }

  private endThread(): void {
    void this.thread?.terminate();
    this.thread = undefined;
  }
}

const verifier = new PdfVerifier();

export const expectSave = (isExpected: boolean): void => verifier.expectSave(isExpected);

/**
 * Fails unless MuPDF and a second parser both open the bytes and find this many pages. The bytes are the caller's no longer:
 * to copy those of a scanned book would hold up the whole process.
 */
export function verifyPdf(bytes: Uint8Array, expectedPageCount: number, password?: string): Promise<void> {
  return verifier.verify({ bytes, expectedPageCount, password });
}
