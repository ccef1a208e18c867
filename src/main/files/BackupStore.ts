// The last versions of files that saves have replaced.
import { createHash, randomUUID } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Queue } from '../../shared/Queues';
import { deleteFiles, makePrivateFolder, namesIn, unlessMissing } from './disk';
import { isTemporaryName, sameBytesAs, saveAtomically } from './writing/saveAtomically';

/** Bytes of all backups together. */
export const BACKUP_CAP = 500 * 2 ** 20;
const VERSIONS_PER_FILE = 3;

interface Backup {
  name: string;
  size: number;
  mtimeMs: number;
}

/** What the names of a file's backups begin with. */
const prefixOf = (path: string) => `${createHash('sha256').update(path).digest('hex').slice(0, 32)}-`;

export class BackupStore {
  /** The cap counts the backups of all files, so all changes of the folder share one queue. */
  private readonly queue = new Queue();

  constructor(private readonly folder: string) {}

  /** Keeps these bytes, which the file holds now. */
  retainPrevious(path: string, bytes: Buffer): Promise<void> {
    return this.queue.run(async () => {
      // A backup above the cap would push out all others and then go itself.
      if (bytes.length > BACKUP_CAP) return;
      await makePrivateFolder(this.folder);
      const prefix = prefixOf(path);
      // A save that failed has kept them already. Each new try would push out an older version.
      const newest = (await this.newestFirst()).find(({ name }) => name.startsWith(prefix));
      if (newest?.size === bytes.length && bytes.equals(await readFile(join(this.folder, newest.name)))) return;
      const name = `${prefix}${Date.now()}-${randomUUID()}.pdf`;
      await saveAtomically(join(this.folder, name), bytes, sameBytesAs(bytes, 'Backup verification failed.'));
      await this.prune(prefix, name);
    });
  }

  /** Deletes every backup of the file, and fails when one of them stays. */
  purge(path: string): Promise<void> {
    return this.deleteWhere(name => name.startsWith(prefixOf(path)));
  }

  /** Deletes the half-written backups of a run that was cut short. */
  tidy(): Promise<void> {
    return this.deleteWhere(isTemporaryName);
  }

  private deleteWhere(isUnwanted: (name: string) => boolean): Promise<void> {
    return this.queue.run(async () => deleteFiles(this.folder, (await namesIn(this.folder)).filter(isUnwanted)));
  }

  private async prune(prefix: string, written: string): Promise<void> {
    const backups = await this.newestFirst();
    // What seems newer than the one just written was dated by a clock that was wrong.
    const misdated = backups.splice(
      0,
      backups.findIndex(({ name }) => name === written),
    );
    const unwanted: string[] = [];
    let versions = 0;
    let total = 0;
    for (const { name, size } of [...backups, ...misdated]) {
      const isOneTooMany = name.startsWith(prefix) && ++versions > VERSIONS_PER_FILE;
      if (!isOneTooMany) total += size;
      if (isOneTooMany || total > BACKUP_CAP) unwanted.push(name);
    }
    await deleteFiles(this.folder, unwanted);
  }

  private async newestFirst(): Promise<Backup[]> {
    const backups: Backup[] = [];
    for (const name of await namesIn(this.folder)) {
      const status = name.endsWith('.pdf') && (await unlessMissing(stat(join(this.folder, name))));
      if (status) backups.push({ name, size: status.size, mtimeMs: status.mtimeMs });
    }
    // The file system's clock may be too coarse to tell two saves apart; the time in the name is not.
    return backups.sort((a, b) => b.mtimeMs - a.mtimeMs || b.name.localeCompare(a.name));
  }
}
