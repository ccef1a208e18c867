// Records user actions as undo steps, one at a time, and keeps the steps that only plugins know how to undo.
import type { History, HostBridge, LocalAction } from './types';

/** A run that waits gives up when the open one has awaited no answer for this long: they may be waiting for each other. */
const STANDSTILL_SECONDS = 10;
const STILL_OPEN = 'Another change has not finished yet. Please try again.';

type Body<T> = (history: History) => T | Promise<T>;
type Surroundings = Pick<HostBridge, 'active' | 'transaction' | 'awaitsAnswer' | 'report'>;

interface LocalStep {
  label: string;
  docId: string | null;
  actions: LocalAction[];
}

interface Run {
  actions: LocalAction[];
  /** The runs that have joined it and are still going. */
  parts: Set<Promise<unknown>>;
  ended: boolean;
}

export class HistoryRecorder {
  private readonly localHistory: LocalStep[] = [];
  private localPosition = 0;
  /** Settles when every run that was asked for has ended; null while there is none. */
  private recording: Promise<void> | null = null;
  /** The run whose `fn` is on the call stack right now. */
  private calling: Run | null = null;

  constructor(
    private readonly bridge: Surroundings,
    private readonly changed: () => void,
  ) {}

  run<T>(label: string, fn: Body<T>, local?: LocalAction): Promise<T> {
    return this.calling ? this.join(this.calling, fn, local) : this.runInTurn(label, fn, local);
  }

  async whenRecorded(): Promise<void> {
    while (this.recording) await this.waitFor(this.recording);
  }

  async undoLocal(): Promise<boolean> {
    await this.whenRecorded();
    const step = this.localHistory[this.localPosition - 1];
    if (step?.docId !== this.activeId()) return false;
    this.localPosition--;
    for (const action of step.actions.toReversed()) await action.undo();
    this.changed();
    return true;
  }

  async redoLocal(): Promise<boolean> {
    await this.whenRecorded();
    const step = this.localHistory[this.localPosition];
    if (step?.docId !== this.activeId()) return false;
    this.localPosition++;
    for (const action of step.actions) await action.redo();
    this.changed();
    return true;
  }

  getLocalHistory(): { position: number; steps: string[] } {
    return { position: this.localPosition, steps: this.localHistory.map(step => step.label) };
  }

  private async runInTurn<T>(label: string, fn: Body<T>, local?: LocalAction): Promise<T> {
    // Taken before any waiting: the step belongs to the document that the user acted on, whichever is in front later.
    const docId = this.activeId();
    const earlier = this.recording;
    const endTurn = this.takeTurn();
    try {
      if (earlier) await this.waitFor(earlier);
      return await this.record(docId, label, fn, local);
    } finally {
      endTurn();
    }
  }

  private takeTurn(): () => void {
    let endTurn!: () => void;
    const turn = new Promise<void>(resolve => (endTurn = resolve));
    const recording: Promise<void> = Promise.all([this.recording, turn]).then(() => {
      if (this.recording === recording) this.recording = null;
    });
    this.recording = recording;
    return endTurn;
  }

  private async record<T>(docId: string | null, label: string, fn: Body<T>, local?: LocalAction): Promise<T> {
    const run: Run = { actions: [], parts: new Set(), ended: false };
    try {
      const value = await this.bridge.transaction(docId, label, () => this.join(run, fn, local).finally(() => finish(run)));
      if (run.actions.length > 0) this.addStep({ label, docId, actions: run.actions });
      return value;
    } catch (error) {
      await this.takeBack(run.actions);
      throw error;
    }
  }

  private join<T>(run: Run, fn: Body<T>, local?: LocalAction): Promise<T> {
    const part = this.call(run, fn)
      .then(value => {
        if (local) run.actions.push(local);
        return value;
      })
      .finally(() => run.parts.delete(part));
    run.parts.add(part);
    return part;
  }

  private async call<T>(run: Run, fn: Body<T>): Promise<T> {
    // A `history` that is kept beyond its run makes steps of its own.
    const history: History = {
      run: (label, inner, local) => (run.ended ? this.run(label, inner, local) : this.join(run, inner, local)),
    };
    const outer = this.calling;
    this.calling = run;
    try {
      return fn(history);
    } finally {
      this.calling = outer;
    }
  }

  private addStep(step: LocalStep): void {
    this.localHistory.splice(this.localPosition++, Infinity, step);
    this.changed();
  }

  /** A failure here must neither hide why the run failed nor leave the other actions standing. */
  private async takeBack(actions: LocalAction[]): Promise<void> {
    for (const action of actions.toReversed()) {
      try {
        await action.undo();
      } catch (error) {
        this.bridge.report(error);
      }
    }
  }

  private waitFor(recording: Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      let stillSeconds = 0;
      const watch = setInterval(() => {
        stillSeconds = this.bridge.awaitsAnswer() ? 0 : stillSeconds + 1;
        if (stillSeconds < STANDSTILL_SECONDS) return;
        clearInterval(watch);
        reject(new Error(STILL_OPEN));
      }, 1000);
      void recording.then(() => {
        clearInterval(watch);
        resolve();
      });
    });
  }

  private activeId(): string | null {
    return this.bridge.active()?.docId ?? null;
  }
}

/** A part that nobody awaited still belongs to the step, so the transaction stays open for it. */
async function finish(run: Run): Promise<void> {
  while (run.parts.size > 0) await Promise.allSettled(run.parts);
  run.ended = true;
}
