// Snapshots of unsaved work, from which a document is restored after a crash.
// A snapshot is whole before its manifest names it, and deleted only after the manifest has let go of it.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { seal, unseal } from '../../../desktop/cipher';
import type { Keyring } from '../../../desktop/types';
import type { FileHandle, RecoveryEntry } from '../../../shared/files';
import { Queues } from '../../../shared/Queues';
import { beginsWith, sha256 } from '../bytes';
import { deleteFiles, makePrivateFolder, namesIn } from '../disk';
import type { FileStore } from '../FileStore';
import { readJSON, writeJSON } from '../jsonFile';
import { isTemporaryName, sameBytesAs, saveAtomically } from '../writing/saveAtomically';
import { SaveError } from '../writing/SaveError';
import { RecoveryKey } from './RecoveryKey';
import {
  idOfSnapshot,
  manifestFrom,
  manifestIds,
  manifestName,
  newestFirst,
  newSnapshotName,
  validId,
  type RecoveryManifest,
  type RecoverySnapshot,
} from './recoveryManifest';

export interface OfferedSnapshot {
  id: string;
  name: string;
  originalHandle?: FileHandle;
  bytes: Uint8Array;
  revision?: number;
  encrypted?: boolean;
  redacted?: boolean;
  unsent?: boolean;
}

const PDF_SIGNATURE = Buffer.from('%PDF-');
const SHORTEST_PDF_BYTES = 8;

const fileNamesOf = (snapshots: RecoverySnapshot[]) => snapshots.map(snapshot => snapshot.fileName);

/** The message of a failed write speaks of "the file", and would be taken for the document's own. */
function notKept(error: unknown): never {
  throw error instanceof SaveError ? new Error('No copy of the unsaved changes could be kept.', { cause: error }) : error;
}

export class RecoveryStore {
  /** One per id. Reading queues too, since a write deletes older snapshots. */
  private readonly queues = new Queues();
  private readonly key: RecoveryKey;
  private tidied: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly folder: string,
    private readonly files: FileStore,
    keyring: Keyring,
    platform: string = process.platform,
  ) {
    this.key = new RecoveryKey(join(folder, 'key.bin'), keyring, platform);
  }

  /** The documents that can be restored, newest first. */
  async recoveryEntries(): Promise<RecoveryEntry[]> {
    const entries: RecoveryEntry[] = [];
    for (const id of manifestIds(await namesIn(this.folder))) {
      const entry = await this.queueRecovery(id, () => this.entryOf(id)).catch(() => null);
      if (entry) entries.push(entry);
    }
    return entries.sort((a, b) => b.createdAt - a.createdAt);
  }

  /** Keeps the offered snapshot and the newest intact one before it. */
  writeRecovery(offered: OfferedSnapshot): Promise<void> {
    const { id, name, originalHandle } = offered;
    return this.queueRecovery(id, async () => {
      const earlier = (await this.manifest(id))?.snapshots ?? [];
      if (await this.isCovered(offered, earlier)) return;
      const originalPath = originalHandle && this.files.path(originalHandle);
      const spare = (await this.latestValid(earlier))?.snapshot;
      const added = await this.writeSnapshot(offered).catch(notKept);
      try {
        await this.writeManifest({ version: 2, id, name, originalPath, snapshots: spare ? [spare, added] : [added] });
      } catch (error) {
        await this.discard([added]);
        notKept(error);
      }
      await this.discard(earlier.filter(snapshot => snapshot.fileName !== spare?.fileName));
    });
  }

  /** The PDF bytes of the newest intact snapshot. */
  readRecovery(id: string): Promise<Buffer> {
    return this.queueRecovery(id, async () => {
      const manifest = await this.manifest(id);
      if (!manifest) throw new Error('Recovery snapshot is unavailable.');
      const latest = await this.latestValid(manifest.snapshots);
      if (!latest) throw new Error('Recovery snapshot failed its checksum check.');
      return latest.snapshot.encrypted ? unseal(await this.key.get('reading'), latest.stored) : latest.stored;
    });
  }

  /** Deletes all snapshots of the id, as far as it can. */
  deleteRecovery(id: string): Promise<void> {
    return this.queueRecovery(id, () => this.deleteRecoveryAll(id).catch(() => {}));
  }

  /** Deletes all snapshots of the id, and fails when one of them stays. */
  purge(id: string): Promise<void> {
    return this.queueRecovery(id, () => this.deleteRecoveryAll(id));
  }

  /** Retires the snapshots that a save of `revision` covers. Those of changes made meanwhile stay, and of text being typed. */
  deleteRecoveryUpTo(id: string, revision: number): Promise<void> {
    return this.queueRecovery(id, async () => {
      const manifest = await this.manifest(id);
      const isCovered = (snapshot: RecoverySnapshot) =>
        snapshot.revision < revision || (snapshot.revision === revision && !snapshot.unsent);
      const retired = manifest?.snapshots.filter(isCovered);
      if (!manifest || !retired?.length) return;
      const snapshots = manifest.snapshots.filter(snapshot => !retired.includes(snapshot));
      await (snapshots.length ? this.writeManifest({ ...manifest, snapshots }) : deleteFiles(this.folder, [manifestName(id)]));
      await this.discard(retired);
    });
  }

  /** Deletes the files that no manifest lists. To be called before the first write, which then waits for it. */
  tidy(): Promise<void> {
    const tidying = this.deleteUnlisted();
    this.tidied = tidying.catch(() => {});
    return tidying;
  }

  /** So that no snapshot waits for the keyring's password, which may be asked for now. */
  async unlock(): Promise<void> {
    await this.key.get('writing');
  }

  private async queueRecovery<T>(id: string, job: () => Promise<T>): Promise<T> {
    validId(id);
    return this.queues.run(id, () => this.tidied.then(job));
  }

  private async manifest(id: string): Promise<RecoveryManifest | null> {
    return manifestFrom(await readJSON(join(this.folder, manifestName(id)), null), id);
  }

  private writeManifest(manifest: RecoveryManifest): Promise<void> {
    return writeJSON(join(this.folder, manifestName(manifest.id)), manifest);
  }

  private async entryOf(id: string): Promise<RecoveryEntry | null> {
    const manifest = await this.manifest(id);
    const latest = manifest && (await this.latestValid(manifest.snapshots));
    if (!latest) return null;
    const { name, originalPath } = manifest;
    const { createdAt, revision, encrypted, redacted } = latest.snapshot;
    return {
      id,
      name,
      ...(originalPath && { originalHandle: this.files.remember(originalPath) }),
      createdAt,
      revision,
      encrypted,
      ...(redacted && { redacted }),
    };
  }

  private async latestValid(snapshots: RecoverySnapshot[]): Promise<{ snapshot: RecoverySnapshot; stored: Buffer } | null> {
    for (const snapshot of newestFirst(snapshots)) {
      const stored = await readFile(join(this.folder, snapshot.fileName)).catch(() => null);
      if (stored && (await sha256(stored)) === snapshot.checksum) return { snapshot, stored };
    }
    return null;
  }

  /** Whether a later revision is stored, or this very copy. Two of one revision differ by what was being typed. */
  private async isCovered({ revision = 0, bytes, encrypted }: OfferedSnapshot, stored: RecoverySnapshot[]): Promise<boolean> {
    if (stored.some(snapshot => snapshot.revision > revision)) return true;
    const latest = encrypted ? null : await this.latestValid(stored);
    return latest?.snapshot.revision === revision && latest.snapshot.checksum === (await sha256(bytes));
  }

  private async writeSnapshot({
    id,
    bytes,
    revision = 0,
    encrypted = false,
    redacted,
    unsent,
  }: OfferedSnapshot): Promise<RecoverySnapshot> {
    if (bytes.length < SHORTEST_PDF_BYTES || !beginsWith(bytes, PDF_SIGNATURE)) throw new Error('Invalid recovery PDF.');
    const stored = encrypted ? seal(await this.key.get('writing'), bytes) : bytes;
    const fileName = newSnapshotName(id, revision);
    await makePrivateFolder(this.folder);
    const [checksum] = await Promise.all([
      sha256(stored),
      saveAtomically(join(this.folder, fileName), stored, sameBytesAs(stored, 'Recovery checksum mismatch.')),
    ]);
    return {
      fileName,
      createdAt: Date.now(),
      revision,
      checksum,
      encrypted,
      ...(redacted && { redacted }),
      ...(unsent && { unsent }),
    };
  }

  /** What stays is listed nowhere, and goes at the next start. */
  private async discard(snapshots: RecoverySnapshot[]): Promise<void> {
    await deleteFiles(this.folder, fileNamesOf(snapshots)).catch(() => {});
  }

  private async deleteRecoveryAll(id: string): Promise<void> {
    const listed = fileNamesOf((await this.manifest(id))?.snapshots ?? []);
    const present = (await namesIn(this.folder)).filter(name => listed.includes(name) || idOfSnapshot(name) === id);
    try {
      await deleteFiles(this.folder, [manifestName(id)]);
    } finally {
      await deleteFiles(this.folder, present);
    }
  }

  private async deleteUnlisted(): Promise<void> {
    const names = await namesIn(this.folder);
    const wanted = new Set<string>();
    for (const id of manifestIds(names)) {
      const manifest = await this.manifest(id);
      // A manifest that cannot be read today may list the only copy of someone's work.
      const listed = manifest ? fileNamesOf(manifest.snapshots) : names.filter(name => idOfSnapshot(name) === id);
      for (const name of listed) wanted.add(name);
    }
    const unlisted = names.filter(name => isTemporaryName(name) || (name.endsWith('.pdf') && !wanted.has(name)));
    await deleteFiles(this.folder, unlisted);
  }
}
