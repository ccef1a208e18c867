// Saves many files into a folder. Nothing is made or written before the user has seen their names there.
import { createStore } from 'zustand';
import type { FileHandle, FolderPlan, FolderSaveResult } from '../../../../shared/files';
import type { PageFile } from '../../../../shared/operations/pages';
import { bridge } from '../../../bridge';
import { wasCancelled } from '../../../engine-client/errors';
import { friendlyError } from '../../../services/pages/pageTexts';
import { reportOpenDocuments } from '../../../services/pages/reportOpenDocuments';
import { failureText, isReplaceable } from './folderTexts';

/** A dialog's choices as they were at its action, so that the names and the files belong together. */
export interface FolderJob {
  /** Of the system's folder dialog. */
  title: string;
  /** That dialog starts beside this file, when it is one. */
  nearHandle: FileHandle;
  names: string[];
  /** Answers nothing when it was stopped, and after a failure, which it tells itself. */
  produce(progress: (text: string) => void, signal: AbortSignal): Promise<PageFile[] | undefined>;
  /** Runs once, when every file has been written. */
  afterSave?(): Promise<unknown>;
}

export interface SavedFile {
  name: string;
  handle: FileHandle;
  folderName: string;
  /** Larger than the limit of its split. */
  oversize: boolean;
}

export interface PlanStep {
  kind: 'review' | 'saving';
  job: FolderJob;
  plan: FolderPlan;
}

export interface FolderSaveState {
  /** Null while the dialog shows its own choices. */
  step: PlanStep | { kind: 'done' } | null;
  /** The token of the folder that was chosen last. */
  folder?: string;
  asking: boolean;
  /** The files are on their way to the main process, and can no longer be stopped. */
  writing: boolean;
  progress: string;
  error: string;
  /** Both over all attempts. */
  saved: SavedFile[];
  replaced: number;
}

export class FolderSave {
  readonly store = createStore<FolderSaveState>(() => ({
    step: null,
    asking: false,
    writing: false,
    progress: '',
    error: '',
    saved: [],
    replaced: 0,
  }));
  private readonly set = this.store.setState;
  /** Made, and not written yet. */
  private waiting: PageFile[] = [];
  private making?: AbortController;

  /** Asks for a folder the first time, and with `another`. */
  async review(job: FolderJob, another = false): Promise<void> {
    this.set({ asking: true, error: '' });
    try {
      const plan = await this.plan(job, another ? undefined : this.store.getState().folder);
      if (plan) this.set({ folder: plan.folder, step: { kind: 'review', job, plan } });
    } catch (error) {
      this.set({ error: friendlyError(error) });
    } finally {
      this.set({ asking: false });
    }
  }

  async write(step: PlanStep, keepBoth: boolean): Promise<void> {
    this.set({ step: { ...step, kind: 'saving' }, error: '' });
    try {
      if (!this.waiting.length) this.waiting = await this.make(step.job);
      const isComplete = this.waiting.length > 0 && (await this.writeWaiting(step.plan, keepBoth));
      await (isComplete ? this.finish(step.job) : this.reviewRest(step));
    } catch (error) {
      if (!wasCancelled(error)) this.set({ error: friendlyError(error) });
      await this.reviewRest(step);
    } finally {
      this.set({ writing: false, progress: '' });
    }
  }

  /** Other choices make other files, so those that were made are dropped. */
  back(): void {
    this.waiting = [];
    this.set({ step: null, error: '' });
  }

  /** Only the making of the files can be stopped. */
  stop(): void {
    this.making?.abort();
  }

  private async plan({ title, nearHandle, names }: FolderJob, folder: string | undefined): Promise<FolderPlan | null> {
    await reportOpenDocuments();
    const asked = this.waiting.length ? this.waiting.map(file => file.name) : names;
    return bridge.chooseSaveFolder({ names: asked, title, nearHandle: nearHandle || undefined, folder });
  }

  private async make(job: FolderJob): Promise<PageFile[]> {
    const { signal } = (this.making = new AbortController());
    const files = await job.produce(progress => signal.aborted || this.set({ progress }), signal);
    return files && !signal.aborted ? files : [];
  }

  /** Answers whether all of them have been written. */
  private async writeWaiting(plan: FolderPlan, keepBoth: boolean): Promise<boolean> {
    this.set({ writing: true, progress: 'Saving…' });
    this.waiting = withPlannedNames(this.waiting, plan);
    await reportOpenDocuments();
    const result = await bridge.saveFiles({
      folder: plan.folder,
      files: this.waiting.map(({ name, bytes, pageCount }) => ({ name, bytes, expectedPageCount: pageCount })),
      replace: keepBoth ? [] : namesToReplace(plan, this.store.getState().saved),
    });
    this.record(result);
    return !result.failed;
  }

  private record({ folderName, files, replaced, failed }: FolderSaveResult): void {
    const before = this.store.getState();
    const written = files.map(({ name, handle }, position) => ({
      name,
      handle,
      folderName,
      oversize: this.waiting[position]!.oversize === true,
    }));
    const saved = [...before.saved, ...written];
    this.waiting = this.waiting.slice(files.length);
    const error = failed ? failureText(failed, saved.length, saved.length + this.waiting.length) : '';
    this.set({ saved, replaced: before.replaced + replaced, error });
  }

  /** The files are saved, whatever becomes of `afterSave`, which tells its own failures. */
  private async finish(job: FolderJob): Promise<void> {
    await job.afterSave?.().catch(() => {});
    this.set({ step: { kind: 'done' } });
  }

  /** What waits is planned again, since the folder now holds what was written a moment ago. */
  private async reviewRest({ job, plan }: PlanStep): Promise<void> {
    const count = this.waiting.length;
    if (!count) return this.set({ step: { kind: 'review', job, plan } });
    const fresh = await this.plan(job, plan.folder).catch(() => null);
    this.set({ step: { kind: 'review', job, plan: fresh ?? { ...plan, files: plan.files.slice(-count) } } });
  }
}

function withPlannedNames(files: PageFile[], plan: FolderPlan): PageFile[] {
  if (files.length !== plan.files.length) return files;
  return files.map((file, position) => ({ ...file, name: plan.files[position]!.name }));
}

/** What the list has shown as replaceable, but never a file that an earlier attempt has written. */
function namesToReplace(plan: FolderPlan, saved: SavedFile[]): string[] {
  const ours = new Set(saved.map(file => file.name.toLowerCase()));
  return plan.files.filter(file => isReplaceable(file) && !ours.has(file.name.toLowerCase())).map(file => file.name);
}
