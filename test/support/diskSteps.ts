// Lets a test step in before every change that the program makes to the disk: to fail it, to race it or to end the process.
import { promises as disk } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';

export interface DiskStep {
  name: 'create' | 'write' | 'chown' | 'chmod' | 'sync' | 'mkdir' | 'rename' | 'link' | 'rm';
  /** The name that is written, or the new one of a rename or a link. */
  path: string;
}
type Before = (step: DiskStep) => unknown;

export const diskError = (code: string) => Object.assign(new Error(`${code}: as the test wished`), { code });

/** A "write" step comes when half of the bytes are written. Answers the function that ends the watching. */
export function beforeDiskSteps(before: Before): () => void {
  const real = { ...disk };
  const watched =
    <Arguments extends unknown[], Result>(
      name: DiskStep['name'],
      pathAt: number,
      run: (...given: Arguments) => Promise<Result>,
    ) =>
    async (...given: Arguments) => {
      await before({ name, path: String(given[pathAt]) });
      return run(...given);
    };

  async function open(path: string, flags: string, mode?: number) {
    if (flags !== 'r') await before({ name: 'create', path });
    const file = await real.open(path, flags, mode);
    const [sync, chown, chmod, write] = [file.sync, file.chown, file.chmod, file.writeFile].map(step => step.bind(file)) as [
      FileHandle['sync'],
      FileHandle['chown'],
      FileHandle['chmod'],
      FileHandle['writeFile'],
    ];
    return Object.assign(file, {
      sync: () => watched('sync', 0, (_: string) => sync())(path),
      chown: (uid: number, gid: number) => watched('chown', 0, (_: string) => chown(uid, gid))(path),
      chmod: (bits: number) => watched('chmod', 0, (_: string) => chmod(bits))(path),
      async writeFile(bytes: Uint8Array) {
        await write(bytes.subarray(0, bytes.length >> 1));
        await before({ name: 'write', path });
        await write(bytes.subarray(bytes.length >> 1));
      },
    });
  }

  function install(functions: object): void {
    Object.assign(disk, functions);
    syncBuiltinESMExports();
  }
  const { mkdir, rename, link, rm } = real;
  install({
    open,
    mkdir: watched('mkdir', 0, mkdir),
    rename: watched('rename', 1, rename),
    link: watched('link', 1, link),
    rm: watched('rm', 0, rm),
  });
  return () => install({ open: real.open, mkdir, rename, link, rm });
}
