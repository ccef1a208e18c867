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
  private helper: Helper | undefined;

  async run(work: string, args: [path: string, ...rest: unknown[]]): Promise<unknown> {
    const helper = this.present();
    const [path] = args;
    const call = helper.call(work, args);
    while (!(await settlesWithin(LONG_WORK_MS, call.answer))) {
      const question = helper.call('probe', [path]);
      if (await settlesWithin(SMALL_QUESTION_MS, Promise.race([question.answer, call.answer]))) continue;
      // Whatever the drive still does for the old process, nobody hears of it.
      if (this.helper === helper) this.helper = undefined;
      helper.giveUp(call.id, question.id);
      throw new SilentDriveError(driveOf(path).place);
    }
    return call.answer;
  }

  private present(): Helper {
    if (!this.helper?.isRunning) this.helper = new Helper();
    return this.helper;
  }
}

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
  giveUp(...ids: number[]): void {
    this.isGivenUp = true;
    for (const id of ids) this.waiting.delete(id);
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
