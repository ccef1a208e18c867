// Small questions to the file system, for which a missing file is an answer and not a failure.
import { lstat, mkdir, readdir, readlink, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

const MOST_CAUSES = 5;
const MOST_LINKS = 40;

/** The system's code of an error ("ENOENT"), or that of the nearest of its causes. */
export function errorCodeOf(error: unknown): string | undefined {
  for (let depth = 0; error && depth < MOST_CAUSES; depth++) {
    const { code, cause } = error as { code?: unknown; cause?: unknown };
    if (typeof code === 'string') return code;
    error = cause;
  }
  return undefined;
}

/** What `work` answers, or null when its file does not exist. */
export async function unlessMissing<T>(work: Promise<T>): Promise<T | null> {
  try {
    return await work;
  } catch (error) {
    if (errorCodeOf(error) === 'ENOENT' || errorCodeOf(error) === 'ENOTDIR') return null;
    throw error;
  }
}

/** Whether anything has this name, a link to nothing included. */
export async function isTaken(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null)) !== null;
}

export const isReadOnly = (mode: number) => (mode & 0o222) === 0;

export async function namesIn(folder: string): Promise<string[]> {
  return (await unlessMissing(readdir(folder))) ?? [];
}

/** The stores hold the user's documents, so nobody else may look into their folders. */
export async function makePrivateFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
}

/** Tries every file, then fails if one of them is still there. */
export async function deleteFiles(folder: string, names: string[]): Promise<void> {
  const results = await Promise.allSettled(names.map(name => rm(join(folder, name), { force: true })));
  for (const result of results) if (result.status === 'rejected') throw result.reason;
}

/** Where a path leads when all links are followed, also when no file is there yet. */
export async function realPathOf(path: string): Promise<string> {
  let current = resolve(path);
  for (let links = 0; links < MOST_LINKS; links++) {
    const folder = await realpath(dirname(current)).catch(() => dirname(current));
    current = join(folder, basename(current));
    const linked = await readlink(current).catch(() => null);
    if (linked === null) break;
    current = resolve(folder, linked);
  }
  return current;
}

/** The same text for all names of one file on this platform. */
export async function comparablePath(path: string, platform: string): Promise<string> {
  const real = await realPathOf(path);
  return platform === 'win32' || platform === 'darwin' ? real.normalize('NFC').toLowerCase() : real;
}
