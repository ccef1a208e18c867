// The list of the documents with unsaved changes. What a crash leaves in it tells the next window which work was lost.
import { join } from 'node:path';
import type { LostWork, UnsavedDocument } from '../../shared/files';
import { Queue } from '../../shared/Queues';
import { fingerprintAtPath } from './fingerprint';
import { isRecord, readJSON, writeJSON } from './jsonFile';
import type { RecoveryStore } from './recovery/RecoveryStore';

/** What a save was about to put in place, and where. */
export interface LastSave {
  id: string;
  revision: number;
  path: string;
  sha256: string;
  /** Earlier versions of the file must not outlive it. */
  redactionApplied?: boolean;
}

export class UnsavedStore {
  private readonly queue = new Queue();
  private latest: UnsavedDocument[] = [];
  private written = this.latest;
  /** While the next window waits for what the one before has lost, its own documents must not take the place of those. */
  private taking: Promise<unknown> = Promise.resolve();

  private readonly listPath: string;
  private readonly savesPath: string;

  constructor(
    userData: string,
    private readonly recovery: RecoveryStore,
    private readonly deleteVersions: (path: string) => Promise<unknown>,
  ) {
    this.listPath = join(userData, 'unsaved.json');
    this.savesPath = join(userData, 'saves.json');
  }

  /** Of lists that come faster than the disk takes them, only the last is written. */
  note(documents: UnsavedDocument[]): Promise<void> {
    this.latest = documents;
    const write = async () => {
      const { latest } = this;
      if (latest === this.written) return;
      await writeJSON(this.listPath, latest);
      this.written = latest;
    };
    return this.taking.then(() => this.queue.run(write));
  }

  /** To be called just before the file is replaced: whoever is killed right after that can't tell any more that it was. */
  noteSave(save: LastSave): Promise<void> {
    return this.queue.run(async () => {
      const others = (await this.saves()).filter(({ id }) => id !== save.id);
      await writeJSON(this.savesPath, [...others, save]);
    });
  }

  /**
   * For a new window, before it notes anything. Empties both lists, but only once what they ask for is done. A save of the window
   * before may still be under way: what it writes is not lost.
   */
  takeLost(savesEnded: Promise<void> = Promise.resolve()): Promise<LostWork[]> {
    const taken = savesEnded.then(() => this.take());
    this.taking = taken.catch(() => {});
    return taken;
  }

  private take(): Promise<LostWork[]> {
    return this.queue.run(async () => {
      const stored = await readJSON(this.listPath, []);
      const documents = Array.isArray(stored) ? stored.filter(isUnsavedDocument) : [];
      const saves = await this.saves();
      const lost = documents.length ? await this.lossesOf(documents, saves) : [];
      if (documents.length) await writeJSON(this.listPath, []);
      if (saves.length) await writeJSON(this.savesPath, []);
      return lost;
    });
  }

  private async lossesOf(documents: UnsavedDocument[], saves: LastSave[]): Promise<LostWork[]> {
    const saved = await this.savedRevisions(saves, documents);
    const copied = new Map((await this.recovery.recoveryEntries()).map(({ id, revision }) => [id, revision]));
    const kept = new Map([...saved, ...copied]);
    for (const { id, sourceId } of documents) {
      // Offered beside its successor, the older copy would outlive the save, and with it what a redaction has removed.
      if (sourceId && kept.has(id) && copied.has(sourceId)) await this.recovery.deleteRecovery(sourceId);
    }
    return documents.flatMap(document => lossOf(document, kept));
  }

  /** Those that lie in their files, whose copies then go. */
  private async savedRevisions(saves: LastSave[], documents: UnsavedDocument[]): Promise<Map<string, number>> {
    const saved = new Map<string, number>();
    for (const { id, revision, path, sha256, redactionApplied } of saves.filter(save =>
      documents.some(({ id }) => id === save.id),
    )) {
      const present = await fingerprintAtPath(path).catch(() => null);
      if (present?.sha256 !== sha256) continue;
      await this.recovery.deleteRecoveryUpTo(id, revision);
      if (redactionApplied) await this.deleteVersions(path);
      saved.set(id, revision);
    }
    return saved;
  }

  private async saves(): Promise<LastSave[]> {
    const stored = await readJSON(this.savesPath, []);
    return Array.isArray(stored) ? stored.filter(isLastSave) : [];
  }
}

/** `kept` has the newest revision of each id in a copy or in its file. A restored document begins at revision 0. */
function lossOf({ id, name, revision, sourceId = '' }: UnsavedDocument, kept: Map<string, number>): LostWork[] {
  const latest = kept.get(id) ?? (kept.has(sourceId) ? 0 : undefined);
  if (latest === undefined) return [{ name, hasCopy: false }];
  return latest < revision ? [{ name, hasCopy: true }] : [];
}

function isUnsavedDocument(entry: unknown): entry is UnsavedDocument {
  return isRecord(entry) && typeof entry.id === 'string' && typeof entry.name === 'string' && Number.isInteger(entry.revision);
}

function isLastSave(entry: unknown): entry is LastSave {
  return isRecord(entry) && typeof entry.path === 'string' && Number.isInteger(entry.revision);
}
