// Takes large data from the page by way of a file. In messages it takes ten times as long, and the browser does little else
// meanwhile. The file lies in the page's own storage, and that in memory: a decrypted document never lies on a disk.
import { spawn } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { lstatSync, mkdirSync, rmSync, symlinkSync } from 'node:fs';
import { open, readdir, type FileHandle } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { hasRoom } from './hasRoom';

const MEMORY = '/dev/shm';
/** How the browser names the files of its pages. */
const FILE_NAME = /^\d{8}$/;
/** Its input ends when we do, however that happens. The browser, which ends a moment later, may still make files. */
const DELETE_WHEN_WE_END = `
  delete() { find "$0" -prune -type d -user "$(id -u)" -exec rm -rf -- {} +; }
  read _; delete; sleep 2; delete`;

export class HandOverFolder {
  /**
   * The same at each start, so that the next one finds what is left when all our processes were killed. Other users can work it out,
   * too, and make a folder or a link of that name: only one of our own, which they can't replace, may be deleted or written to.
   * A snap may use only names that begin like this one.
   */
  private readonly path: string;
  private isUsable = false;
  private isMade = false;

  constructor(private readonly profile: string) {
    this.path = join(MEMORY, `snap.chromium.pellix-${createHash('sha256').update(profile).digest('hex').slice(0, 16)}`);
  }

  /** Before the browser starts. The folder itself comes when it is needed. */
  prepare(): void {
    const storage = join(this.profile, 'Default/File System');
    try {
      mkdirSync(dirname(storage), { recursive: true, mode: 0o700 });
      rmSync(storage, { recursive: true, force: true });
      this.delete();
      if (lstatSync(this.path, { throwIfNoEntry: false })) throw new Error(`${this.path} belongs to another user.`);
      symlinkSync(this.path, storage);
      this.isUsable = true;
    } catch (error) {
      console.error(String(error)); // there is a slower way
    }
  }

  delete(): void {
    try {
      const status = lstatSync(this.path, { throwIfNoEntry: false });
      if (status?.isDirectory() && status.uid === process.getuid!()) rmSync(this.path, { recursive: true, force: true });
    } catch (error) {
      console.error(String(error)); // the next start tries again
    }
  }

  /** Lets the page write, and answers what it wrote; or undefined when the data must come by another way. */
  async receive(size: number, write: () => Promise<unknown>): Promise<ArrayBuffer | undefined> {
    if (!this.isUsable) return undefined;
    try {
      // The browser also notes on the disk what its pages write.
      if (!(await hasRoom(MEMORY, size)) || !(await hasRoom(this.profile))) return undefined;
      this.make();
      await write();
      return await this.take(size);
    } catch (error) {
      console.error(String(error));
      this.isUsable = false;
      return undefined;
    }
  }

  /** For a file of ours that the browser can't open elsewhere. */
  newPath(): string {
    this.make();
    return join(this.path, randomUUID());
  }

  private async take(size: number): Promise<ArrayBuffer> {
    const entries = await readdir(this.path, { recursive: true, withFileTypes: true });
    for (const entry of entries.filter(({ name }) => FILE_NAME.test(name))) {
      const file = await open(join(entry.parentPath, entry.name), 'r+');
      try {
        if ((await file.stat()).size === size) return await readWhole(file, size);
      } finally {
        await file.truncate(0);
        await file.close();
      }
    }
    throw new Error('The data did not arrive whole.');
  }

  /** It goes with us, even when we are killed. */
  private make(): void {
    if (this.isMade) return;
    mkdirSync(this.path, { mode: 0o700 }); // fails when it is another user's
    this.isMade = true;
    const cleaner = spawn('/bin/sh', ['-c', DELETE_WHEN_WE_END, this.path], {
      stdio: ['pipe', 'ignore', 'ignore'],
      detached: true,
    });
    cleaner.on('error', console.error).unref();
    (cleaner.stdin as unknown as { unref(): void }).unref();
  }
}

async function readWhole(file: FileHandle, size: number): Promise<ArrayBuffer> {
  const bytes = new Uint8Array(size);
  let length = 0;
  while (length < size) {
    const { bytesRead } = await file.read(bytes, length, size - length, length);
    if (!bytesRead) throw new Error('The data did not arrive whole.');
    length += bytesRead;
  }
  return bytes.buffer;
}
