// Small questions to the file system, for which a missing file is an answer and not a failure.
import { lstat, mkdir, open, readdir, readFile, readlink, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { driveOf } from './drives/driveOf';
import { onDrive } from './drives/onDrive';

const MOST_CAUSES = 5;
const MOST_LINKS = 40;
const SOON_MS = 1500;
/** Node has no name for the error of a full quota. */
const NAMELESS_EDQUOT = 'Unknown system error -122';

/** The system's code of an error ("ENOENT"), or that of the nearest of its causes. */
export function errorCodeOf(error: unknown): string | undefined {
  for (let depth = 0; error && depth < MOST_CAUSES; depth++) {
    const { code, cause } = error as { code?: unknown; cause?: unknown };
    if (typeof code === 'string') return code === NAMELESS_EDQUOT ? 'EDQUOT' : code;
    error = cause;
  }
  return undefined;
}

export const isDiskFull = (error: unknown) => ['ENOSPC', 'EDQUOT'].includes(errorCodeOf(error) ?? '');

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
export const isTaken = onDrive('isTaken', async (path: string) => (await lstat(path).catch(() => null)) !== null);

export interface FileStatus {
  isFile: boolean;
  isReadOnly: boolean;
  size: number;
  mtimeMs: number;
}

export const statusOf = onDrive('statusOf', async (path: string): Promise<FileStatus> => {
  const status = await stat(path);
  return { isFile: status.isFile(), isReadOnly: isReadOnly(status.mode), size: status.size, mtimeMs: status.mtimeMs };
});

/** The same text for all hard links of a file; undefined when there is none, or on file systems without inode numbers. */
export const inodeOf = onDrive('inodeOf', async (path: string): Promise<string | undefined> => {
  const status = await stat(path, { bigint: true }).catch(() => undefined);
  return status?.ino ? `${status.dev}:${status.ino}` : undefined;
});

export const readWhole = onDrive('readWhole', (path: string): Promise<Buffer> => readFile(path));

const FIRST_BYTES = 1024;

export const firstBytesOf = onDrive('firstBytesOf', async (path: string): Promise<Buffer> => {
  const file = await open(path, 'r');
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(FIRST_BYTES), 0, FIRST_BYTES, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
});

export const isReadOnly = (mode: number) => (mode & 0o222) === 0;

export async function namesIn(folder: string): Promise<string[]> {
  return (await unlessMissing(readdir(folder))) ?? [];
}

/** The stores hold the user's documents, so nobody else may look into their folders. */
export async function makePrivateFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
}

const SET_ASIDE = '.unreadable-';

/** For a file that can't be decrypted: another keyring may still open it, so nothing is written over it. */
export async function setAside(path: string): Promise<void> {
  await unlessMissing(rename(path, `${path}${SET_ASIDE}${Date.now()}`));
}

/** The paths to which `setAside` has moved a file, the oldest first. */
export async function whatWasSetAside(path: string): Promise<string[]> {
  const names = await namesIn(dirname(path));
  return names
    .filter(name => name.startsWith(`${basename(path)}${SET_ASIDE}`))
    .sort()
    .map(name => join(dirname(path), name));
}

/** Tries every file, then fails if one of them is still there. */
export async function deleteFiles(folder: string, names: string[]): Promise<void> {
  const results = await Promise.allSettled(names.map(name => rm(join(folder, name), { force: true })));
  for (const result of results) if (result.status === 'rejected') throw result.reason;
}

/** Where a path leads when all links are followed, also when no file is there yet. */
export const realPathOf = onDrive('realPathOf', async (path: string): Promise<string> => {
  let current = resolve(path);
  for (let links = 0; links < MOST_LINKS; links++) {
    const folder = await realpath(dirname(current)).catch(() => dirname(current));
    current = join(folder, basename(current));
    const linked = await readlink(current).catch(() => null);
    if (linked === null) break;
    current = resolve(folder, linked);
  }
  return current;
});

/** For a question that has another answer, when a drive does not give it soon. */
export function inTime<T, Otherwise>(answer: Promise<T>, otherwise: Otherwise): Promise<T | Otherwise> {
  return Promise.race([answer, sleep(SOON_MS, otherwise, { ref: false })]);
}

/** What tells a file from all others, whatever it is called: `real` is the same text for all its paths on this platform. */
export async function identify(path: string, platform: string): Promise<{ real: string; id?: string }> {
  const [real, id] = await inTime(Promise.all([realPathOf(path), inodeOf(path)]), [driveOf(path).path, undefined]);
  return { real: platform === 'win32' || platform === 'darwin' ? real.normalize('NFC').toLowerCase() : real, id };
}
