// Records user actions as undo steps, and keeps the steps that only plugins know how to undo.
import type { History, HostBridge, LocalAction } from './types';

type Body<T> = (history: History) => T | Promise<T>;
type Surroundings = Pick<HostBridge, 'active' | 'transaction' | 'report'>;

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
  /** The run whose `fn` is on the call stack right now. */
  private calling: Run | null = null;

  constructor(
    private readonly bridge: Surroundings,
    private readonly changed: () => void,
  ) {}

  run<T>(label: string, fn: Body<T>, local?: LocalAction): Promise<T> {
    if (this.calling) return this.join(this.calling, fn, local);
    // Taken before any waiting: the step belongs to the document that the user acted on, whichever is in front later.
    return this.record(this.activeId(), label, fn, local);
  }

  /** For the document in front, unless another is named. */
  async undoLocal(docId = this.activeId()): Promise<boolean> {
    const step = this.localHistory[this.localPosition - 1];
    if (step?.docId !== docId) return false;
    this.localPosition--;
    for (const action of step.actions.toReversed()) await action.undo();
    this.changed();
    return true;
  }

  async redoLocal(docId = this.activeId()): Promise<boolean> {
    const step = this.localHistory[this.localPosition];
    if (step?.docId !== docId) return false;
    this.localPosition++;
    for (const action of step.actions) await action.redo();
    this.changed();
    return true;
  }

  getLocalHistory(): { position: number; steps: string[] } {
    return { position: this.localPosition, steps: this.localHistory.map(step => step.label) };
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

  private activeId(): string | null {
    return this.bridge.active()?.docId ?? null;
  }
}

/** A part that nobody awaited still belongs to the step, so the transaction stays open for it. */
async function finish(run: Run): Promise<void> {
  while (run.parts.size > 0) await Promise.allSettled(run.parts);
  run.ended = true;
}
