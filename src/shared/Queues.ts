// Runs jobs one at a time, in the order in which they came. A failed job fails only its own caller.

type Job<T> = () => T | Promise<T>;

/** One queue per key, which lives only while it has jobs. */
export class Queues {
  private readonly last = new Map<string, Promise<unknown>>();

  has(key: string): boolean {
    return this.last.has(key);
  }

  /** Settles when the jobs that are there now have ended. */
  async ended(): Promise<void> {
    await Promise.all(this.last.values());
  }

  run<T>(key: string, job: Job<T>): Promise<T> {
    const result = (this.last.get(key) ?? Promise.resolve()).then(job);
    const forget = () => this.last.get(key) === settled && this.last.delete(key);
    const settled: Promise<unknown> = result.then(forget, forget);
    this.last.set(key, settled);
    return result;
  }
}

export class Queue {
  private readonly queues = new Queues();

  run<T>(job: Job<T>): Promise<T> {
    return this.queues.run('', job);
  }
}
