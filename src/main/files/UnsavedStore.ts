// The list of the documents with unsaved changes. What a crash leaves in it tells the next window which work was lost.
import type { LostWork, UnsavedDocument } from '../../shared/files';
import { Queue } from '../../shared/Queues';
import { isRecord, readJSON, writeJSON } from './jsonFile';
import type { RecoveryStore } from './recovery/RecoveryStore';

export class UnsavedStore {
  private readonly queue = new Queue();
  private latest: UnsavedDocument[] = [];
  private written = this.latest;

  constructor(
    private readonly path: string,
    private readonly recovery: RecoveryStore,
  ) {}

  /** Of lists that come faster than the disk takes them, only the last is written. */
  note(documents: UnsavedDocument[]): Promise<void> {
    this.latest = documents;
    return this.queue.run(async () => {
      const { latest } = this;
      if (latest === this.written) return;
      await writeJSON(this.path, latest);
      this.written = latest;
    });
  }

  /** For a new window, before it notes anything. Empties the list. */
  takeLost(): Promise<LostWork[]> {
    return this.queue.run(async () => {
      const stored = await readJSON(this.path, []);
      const documents = Array.isArray(stored) ? stored.filter(isUnsavedDocument) : [];
      if (!documents.length) return [];
      const copied = new Map((await this.recovery.recoveryEntries()).map(({ id, revision }) => [id, revision]));
      for (const { id, sourceId } of documents) {
        // Offered beside its successor, the older copy would outlive the save, and with it what a redaction has removed.
        if (sourceId && copied.has(id) && copied.has(sourceId)) await this.recovery.deleteRecovery(sourceId);
      }
      await writeJSON(this.path, []);
      return documents.flatMap(document => lossOf(document, copied));
    });
  }
}

/** `copied` has the revision of the newest recovery copy of each id. A restored document begins at revision 0. */
function lossOf({ id, name, revision, sourceId = '' }: UnsavedDocument, copied: Map<string, number>): LostWork[] {
  const kept = copied.get(id) ?? (copied.has(sourceId) ? 0 : undefined);
  if (kept === undefined) return [{ name, hasCopy: false }];
  return kept < revision ? [{ name, hasCopy: true }] : [];
}

function isUnsavedDocument(entry: unknown): entry is UnsavedDocument {
  return isRecord(entry) && typeof entry.id === 'string' && typeof entry.name === 'string' && Number.isInteger(entry.revision);
}
