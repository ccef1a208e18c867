// Writes a file so that, whatever fails, the target is either as it was or whole and verified.
import { execFile } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { access, constants, link, open, readFile, rename, rm, stat, writeFile, type FileHandle } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { cutToBytes, utf8Length } from '../../../shared/fileNames';
import { deleteFiles, errorCodeOf, isReadOnly, namesIn, realPathOf, unlessMissing } from '../disk';
import { onDrive } from '../drives/onDrive';
import { SaveError, SilentDriveError } from './SaveError';

/** Looks at the bytes as they were read back from the disk, and throws when they must not be kept. */
export type Verify = (written: Buffer) => unknown;

export interface SaveOptions {
  /** The last word before the target is replaced: throws to leave it alone. */
  beforeRename?(): Promise<void>;
  /** Never replaces anything: when the name is taken at the last moment, `isNameTaken` knows the failure. */
  mustBeNew?: boolean;
  /** A new file is for everyone whom the system's settings allow. Any other is for the user alone, as all in the data folder. */
  isDocument?: boolean;
}

const NOT_SAVED = 'The file could not be saved. The original is unchanged.';
const TEMPORARY_MARK = '.pellix-tmp-';
/** Not that of a leftover, which is deleted without a question. */
const ASIDE_MARK = '.earlier-';
const UUID_LENGTH = 36;
/** Where names are shortest: in encrypted folders. Elsewhere they may have 255 bytes. */
const LONGEST_NAME_BYTES = 143;
const DIGEST_LENGTH = 8;
/** Virus scanners and indexers hold a file for a moment. */
const BUSY_CODES = ['EBUSY', 'EPERM', 'EACCES'];
/** How network drives answer that rename nothing over a file. */
const NEVER_OVER_CODES = ['EPERM', 'EEXIST'];
const RETRY_DELAYS_MS = [100, 200, 400, 800, 1600];

export const isTemporaryName = (name: string) => name.includes(TEMPORARY_MARK);
export const isNameTaken = (error: unknown) => errorCodeOf(error) === 'EEXIST';

/** A verification that asks for exactly these bytes. */
export function sameBytesAs(bytes: Uint8Array, failure: string): Verify {
  return written => {
    if (!written.equals(bytes)) throw new Error(failure);
  };
}

export async function saveAtomically(
  target: string,
  bytes: Uint8Array,
  verify: Verify,
  { beforeRename, mustBeNew = false, isDocument = false }: SaveOptions = {},
): Promise<void> {
  const { path, existing } = mustBeNew ? await checkNewDestination(target) : await checkDestination(target);
  const temporary = temporaryPathFor(path);
  let isSilent = false;
  try {
    const written = await writeToDisk(temporary, bytes, existing && { ...existing, path }, isDocument);
    await checkWith(verify, written);
    await beforeRename?.();
    await moveIntoPlace(temporary, path, mustBeNew);
  } catch (error) {
    isSilent = error instanceof SilentDriveError;
    if (error instanceof SaveError) throw error;
    throw new SaveError(NOT_SAVED, { cause: new Error(path, { cause: error }) }); // the path is for the log
  } finally {
    if (!isSilent) await discard(temporary).catch(() => {});
  }
}

async function checkWith(verify: Verify, written: Buffer): Promise<void> {
  try {
    await verify(written);
  } catch (error) {
    throw new SaveError(NOT_SAVED, { reason: 'check', cause: error });
  }
}

interface Destination {
  /** The file behind a link, since a rename would replace the link itself. */
  path: string;
  existing?: Access;
}

/** Who may use a file. */
interface Access {
  uid: number;
  gid: number;
  mode: number;
}

/** Fails as a write to `target` would, before any work is done. */
export const checkDestination = onDrive('checkDestination', async (target: string): Promise<Destination> => {
  const path = await realPathOf(target);
  await checkFolder(dirname(path));
  try {
    const status = await unlessMissing(stat(path));
    if (!status) return { path };
    if (!status.isFile()) throw new SaveError('The destination is not a file.', { reason: 'not-a-file' });
    if (isReadOnly(status.mode)) throw new SaveError('The file is read-only. Use Save As.', { reason: 'read-only' });
    await access(path, constants.W_OK);
    return { path, existing: { uid: status.uid, gid: status.gid, mode: status.mode } };
  } catch (error) {
    if (error instanceof SaveError) throw error;
    throw new SaveError('The file is locked or cannot be written. Use Save As.', { reason: 'locked', cause: error });
  }
});

/** Follows no link: one that appeared under the new name must not lead the file elsewhere. */
const checkNewDestination = onDrive('checkNewDestination', async (target: string): Promise<Destination> => {
  const path = resolve(target);
  await checkFolder(dirname(path));
  return { path };
});

async function checkFolder(folder: string): Promise<void> {
  try {
    if (!(await stat(folder)).isDirectory()) throw new Error('Not a folder.');
    await access(folder, constants.W_OK);
  } catch (error) {
    throw new SaveError('The destination folder is missing or cannot be written.', { reason: 'folder', cause: error });
  }
}

/** Deletes the temporary files that a killed program has left beside `target`. No write to it may be under way. */
export const deleteLeftovers = onDrive('deleteLeftovers', async (target: string, leastAgeMs = 0): Promise<void> => {
  const path = await realPathOf(target);
  const isLeftover = (name: string) => name === basename(temporaryPathFor(path, name.slice(-UUID_LENGTH)));
  const leftovers = (await namesIn(dirname(path))).filter(isTemporaryName).filter(isLeftover);
  const ages = await Promise.all(leftovers.map(async name => Date.now() - (await stat(join(dirname(path), name))).mtimeMs));
  await deleteFiles(
    dirname(path),
    leftovers.filter((_, index) => ages[index]! >= leastAgeMs),
  );
});

function temporaryPathFor(path: string, uuid: string = randomUUID()): string {
  const [name, ending] = [basename(path), TEMPORARY_MARK + uuid];
  const room = LONGEST_NAME_BYTES - ending.length;
  // Long names often differ only in what is cut off.
  const digest = () => createHash('sha256').update(name).digest('hex').slice(0, DIGEST_LENGTH);
  const beginning = utf8Length(name) > room ? cutToBytes(name, room - DIGEST_LENGTH) + digest() : name;
  return join(dirname(path), beginning + ending);
}

/** Answers the bytes as the disk holds them. */
const writeToDisk = onDrive(
  'writeToDisk',
  async (path: string, bytes: Uint8Array, existing: (Access & { path: string }) | undefined, isDocument: boolean) => {
    const file = await open(path, 'wx', isDocument && !existing ? 0o666 : 0o600);
    try {
      await file.writeFile(bytes);
      if (existing)
        await takeOverAccess(file, existing, isDocument ? (...kept) => copyAccessList(existing.path, file, ...kept) : undefined);
      await file.sync().catch(unlessUnsupported);
    } finally {
      await file.close();
    }
    return readFile(path);
  },
);

/** Some network drives can't be told to write at once. */
function unlessUnsupported(error: unknown): void {
  if (!['EINVAL', 'ENOTSUP', 'ENOSYS'].includes(errorCodeOf(error) ?? '')) throw error;
}

const discard = onDrive('discard', (temporary: string) => rm(temporary, { force: true }));

const moveIntoPlace = onDrive('moveIntoPlace', async (temporary: string, path: string, mustBeNew: boolean): Promise<void> => {
  await (mustBeNew ? giveNewName(temporary, path) : replace(temporary, path));
  await flushFolder(dirname(path)).catch(() => {}); // not every system lets a folder be opened
});

/**
 * Whoever could use the old file can use the new one, as far as the system lets us see to it: only root gives a file
 * away, and network shares and memory sticks may refuse all of it. The file then stays private, which must not fail the save.
 */
async function takeOverAccess(file: FileHandle, { uid, gid, mode }: Access, copyList?: CopyList): Promise<void> {
  const unchanged = -1;
  const results = await Promise.allSettled([file.chown(unchanged, gid), file.chown(uid, unchanged)]);
  const [hasGroup, hasOwner] = results.map(({ status }) => status === 'fulfilled');
  const hasList = await copyList?.(hasGroup!, hasOwner ? undefined : uid).catch(() => false);
  // Another group than before gets no more than everyone has.
  const rights = hasGroup || hasList ? mode & 0o777 : mode & (0o707 | ((mode & 0o007) << 3));
  await file.chmod(rights).catch(() => {});
}

/** Answers whether the new file now names all who may use it. */
type CopyList = (hasGroup: boolean, formerOwner: number | undefined) => Promise<boolean>;

const run = promisify(execFile);

/**
 * A folder's owner may have given people rights by name, which Node can't read. The mode's middle digit is then the most that any
 * of them may do: alone it would let the whole group in. Who changes another's file by such a right becomes the owner of the new
 * one, and the former owner must not be locked out. The new file is given open: whoever else may write to the folder could put a
 * link to another file under its name.
 */
async function copyAccessList(
  from: string,
  { fd }: FileHandle,
  ...[hasGroup, formerOwner]: Parameters<CopyList>
): Promise<boolean> {
  const to = `/proc/${process.pid}/fd/${fd}`;
  if (hasGroup) await run('cp', ['--attributes-only', '--preserve=mode,xattr', '--', from, to]); // with the desktop's tags
  if (hasGroup && formerOwner === undefined) return true;
  const { stdout } = await run('getfacl', ['-cpnsE', '--', from]);
  const entries = stdout
    .trim()
    .split('\n')
    .filter(entry => entry && !entry.startsWith(`user:${formerOwner}:`));
  if (!entries.length) return false;
  const rightsOf = (whose: string) => entries.find(entry => entry.startsWith(whose))!.slice(whose.length);
  const kept = entries.map(entry => (!hasGroup && entry.startsWith('group::') ? `group::${rightsOf('other::')}` : entry));
  const added = formerOwner === undefined ? [] : [`user:${formerOwner}:${rightsOf('user::')}`];
  await run('setfacl', ['--set', [...kept, ...added].join(), '--', to]);
  return true;
}

/** A rename that waits while the file is held. */
export async function replace(temporary: string, path: string): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await rename(temporary, path);
    } catch (error) {
      if (NEVER_OVER_CODES.includes(errorCodeOf(error) ?? '') && (await replaceInTwoSteps(temporary, path))) return;
      const delay = BUSY_CODES.includes(errorCodeOf(error) ?? '') ? RETRY_DELAYS_MS[attempt] : undefined;
      if (delay === undefined) {
        throw new SaveError('The file is locked or could not be replaced. The original is unchanged.', {
          reason: 'locked',
          cause: error,
        });
      }
      await new Promise(resume => setTimeout(resume, delay));
    }
  }
}

/** The old file steps aside first. Answers false when it can't, because somebody holds it, say. */
async function replaceInTwoSteps(temporary: string, path: string): Promise<boolean> {
  const aside = join(dirname(path), basename(temporaryPathFor(path)).replace(TEMPORARY_MARK, ASIDE_MARK));
  try {
    await rename(path, aside);
  } catch {
    return false;
  }
  try {
    await rename(temporary, path);
  } catch (cause) {
    await rename(aside, path).catch(() => {
      throw new SaveError(`The drive failed. The earlier version is now called ${basename(aside)}.`, { cause });
    });
    return false;
  }
  await rename(aside, temporary).catch(() => {}); // from now on it is a leftover
  return true;
}

/** A hard link takes a name only if it is free. Where there are none (memory sticks), an empty file reserves the name. */
async function giveNewName(temporary: string, path: string): Promise<void> {
  try {
    return await link(temporary, path);
  } catch (error) {
    if (isNameTaken(error)) throw error;
  }
  await writeFile(path, '', { flag: 'wx', mode: 0o600 });
  try {
    await replace(temporary, path);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}

async function flushFolder(folder: string): Promise<void> {
  const opened = await open(folder, 'r');
  try {
    await opened.sync();
  } finally {
    await opened.close();
  }
}
