// Hands work on files to the drive process, and gives up what a silent drive never answers.
import { fork } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { threadScript } from '../../programFolder';
import { SilentDriveError } from '../writing/SaveError';
import { driveOf } from './driveOf';
import { errorFrom, type DriveAnswer, type DriveCall } from './messages';

/** Work that takes longer may be large, or its drive silent: then a small question tells. */
const LONG_WORK_MS = 2000;
/** The disks of a network drive may have to start turning first. */
const SMALL_QUESTION_MS = 8000;
/** Each silent call holds one. */
const THREADS = '64';

export class DriveProcess {
  private worker: Helper | undefined;
  /** Only for small questions, whose answers would wait behind the bytes of a large file. */
  private scout: Helper | undefined;

  async run(work: string, args: [path: string, ...rest: unknown[]]): Promise<unknown> {
    const worker = (this.worker = running(this.worker));
    const call = worker.call(work, args);
    try {
      return await this.unlessSilent(args[0], call.answer);
    } catch (error) {
      if (error instanceof SilentDriveError) {
        // Whatever the drive still does for the old process, nobody hears of it.
        if (this.worker === worker) this.worker = undefined;
        worker.giveUp(call.id);
      }
      throw error;
    }
  }

  /** Settles as `work` on the path does, whoever does it, or fails when the drive falls silent meanwhile. */
  async unlessSilent<T>(path: string, work: Promise<T>): Promise<T> {
    while (!(await settlesWithin(LONG_WORK_MS, work))) {
      const scout = (this.scout = running(this.scout));
      const question = scout.call('probe', [path]);
      if (await settlesWithin(SMALL_QUESTION_MS, Promise.race([question.answer, work]))) continue;
      if (this.scout === scout) this.scout = undefined;
      scout.giveUp(question.id);
      throw new SilentDriveError(driveOf(path).place);
    }
    return work;
  }
}

const running = (helper: Helper | undefined) => (helper?.isRunning ? helper : new Helper());

/** One run of the process. */
class Helper {
  private readonly child = fork(threadScript('drive'), {
    serialization: 'advanced',
    env: { ...process.env, UV_THREADPOOL_SIZE: THREADS },
    execArgv: [],
    detached: true, // Ctrl+C in the terminal is for us
  });
  private readonly waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private lastId = 0;
  private isGivenUp = false;

  constructor() {
    this.child.on('message', message => this.take(message as DriveAnswer));
    for (const event of ['error', 'exit']) this.child.on(event, () => this.end());
    // Nothing that a drive still owes us keeps the program alive.
    this.child.unref();
    this.child.channel?.unref();
  }

  get isRunning(): boolean {
    return this.child.connected;
  }

  call(work: string, args: unknown[]): { id: number; answer: Promise<unknown> } {
    const id = ++this.lastId;
    const answer = new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      this.child.send({ id, work, args } satisfies DriveCall, error => error && this.end());
    });
    answer.catch(() => {}); // told to whoever waits
    return { id, answer };
  }

  /** Ends the process once all its other work is done. */
  giveUp(id: number): void {
    this.isGivenUp = true;
    this.waiting.delete(id);
    this.endWhenIdle();
  }

  private take({ id, value, failure }: DriveAnswer): void {
    const call = this.waiting.get(id);
    this.waiting.delete(id);
    if (failure) call?.reject(errorFrom(failure));
    else call?.resolve(value);
    this.endWhenIdle();
  }

  private endWhenIdle(): void {
    if (this.isGivenUp && !this.waiting.size) this.child.kill('SIGKILL');
  }

  private end(): void {
    for (const { reject } of this.waiting.values()) reject(new Error('The files could not be reached. Try again.'));
    this.waiting.clear();
  }
}

function settlesWithin(milliseconds: number, work: Promise<unknown>): Promise<boolean> {
  const settled = work.then(
    () => true,
    () => true,
  );
  return Promise.race([settled, sleep(milliseconds, false, { ref: false })]);
}
