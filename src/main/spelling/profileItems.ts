// Compares and copies the items of a browser profile. An item is a file or a whole folder.
import { createHash, randomUUID, type Hash } from 'node:crypto';
import { cp, lstat, readdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorCodeOf } from '../files/disk';
import { replace } from '../files/writing/saveAtomically';

/** What can't be examined counts as being there. */
function missing(path: string): Promise<boolean> {
  return lstat(path).then(
    () => false,
    error => errorCodeOf(error) === 'ENOENT',
  );
}

/** Null when something in the item can't be read. */
export async function fingerprint(path: string): Promise<string | null> {
  if (await missing(path)) return 'missing';
  const hash = createHash('sha256');
  return addItem(hash, path, '.').then(
    () => hash.digest('hex'),
    () => null,
  );
}

async function addItem(hash: Hash, path: string, name: string): Promise<void> {
  if ((await lstat(path)).isDirectory()) {
    hash.update(`folder ${name}\n`);
    for (const entry of (await readdir(path)).sort()) await addItem(hash, join(path, entry), `${name}/${entry}`);
  } else {
    const bytes = await readFile(path);
    hash.update(`file ${name} ${bytes.length}\n`).update(bytes);
  }
}

/** Makes `to` a copy of `from`, or removes it when `from` is missing. After a failure `to` is as it was. */
export async function putCopy(from: string, to: string): Promise<boolean> {
  const name = join(dirname(to), `pellix-${randomUUID()}`);
  const [copy, setAside] = [`${name}.tmp`, `${name}.old`];
  try {
    const hasSource = !(await missing(from));
    if (hasSource) await cp(from, copy, { recursive: true, force: false, errorOnExist: true });
    if (!(await missing(to))) await replace(to, setAside);
    if (hasSource) await replace(copy, to);
  } catch {
    await remove(copy);
    await replace(setAside, to).catch(() => {});
    return false;
  }
  await remove(setAside);
  return true;
}

function remove(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true }).catch(() => {});
}
