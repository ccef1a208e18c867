// Puts questions about words to the Hunspell thread, so that the main process never waits for a word list to load.
import { Worker } from 'node:worker_threads';
import type { Question, Suggestions } from './hunspell.thread';

export interface SuggesterFiles {
  /** The built script of hunspell.thread.ts. */
  thread: string;
  /** Holds "<code>.aff.br" and "<code>.dic.br" for each language. */
  wordLists: string;
}

/** A word list takes tens of megabytes, so the thread ends when nobody has asked for this long. That also ends one that hangs. */
const IDLE_MS = 5 * 60_000;

interface Running {
  thread: Worker;
  idleTimer: NodeJS.Timeout;
  /** In the order of their questions. */
  waiting: ((suggestions: Suggestions) => void)[];
}

export class Suggester {
  private running: Running | undefined;

  constructor(private readonly files: SuggesterFiles) {}

  /** When the thread fails, the word counts as right. */
  ask(question: Question): Promise<Suggestions> {
    const { thread, idleTimer, waiting } = (this.running ??= this.start());
    idleTimer.refresh();
    thread.postMessage(question);
    return new Promise(resolve => waiting.push(resolve));
  }

  private start(): Running {
    const thread = new Worker(this.files.thread, { workerData: this.files.wordLists });
    const running: Running = { thread, idleTimer: setTimeout(() => thread.terminate(), IDLE_MS).unref(), waiting: [] };
    thread.on('message', (suggestions: Suggestions) => running.waiting.shift()?.(suggestions));
    thread.on('error', console.error);
    thread.on('exit', () => {
      this.running = undefined;
      clearTimeout(running.idleTimer);
      for (const resolve of running.waiting) resolve(null);
    });
    thread.unref();
    return running;
  }
}
