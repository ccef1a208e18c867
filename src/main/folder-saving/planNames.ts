// Tells beforehand what would become of each name in a folder.
import { join } from 'node:path';
import { batchNames, numberedName } from '../../shared/fileNames';
import type { PlannedFile } from '../../shared/files';
import { inodeOf, isTaken, statusOf } from '../files/disk';
import type { OpenTest } from '../files/OpenFiles';

export interface Entry {
  /** "file": a regular one, also behind a link. "other": a folder, a device, a link to nothing. */
  kind: 'none' | 'file' | 'other';
  readOnly?: boolean;
  /** Of the file that a write would replace: for a link, the one behind it. */
  id?: string;
}

export async function entryAt(path: string): Promise<Entry> {
  if (!(await isTaken(path))) return { kind: 'none' };
  const [status, id] = await Promise.all([statusOf(path).catch(() => null), inodeOf(path)]);
  return status?.isFile ? { kind: 'file', readOnly: status.isReadOnly, id } : { kind: 'other' };
}

export async function planNames(folder: string, names: string[], isOpen: OpenTest): Promise<PlannedFile[]> {
  const planned: PlannedFile[] = [];
  const takenInPlan = new Set<string>();
  const isFree = async (name: string) => !takenInPlan.has(name.toLowerCase()) && !(await isTaken(join(folder, name)));

  for (const name of batchNames(names)) {
    let numbered = name;
    for (let number = 2; !(await isFree(numbered)); number++) numbered = numberedName(name, number);
    takenInPlan.add(numbered.toLowerCase());
    const path = join(folder, name);
    const entry = await entryAt(path);
    const locked = await whyLocked(entry, () => isOpen(path));
    planned.push({ name, exists: entry.kind !== 'none', numbered, ...(locked && { locked }) });
  }
  return planned;
}

async function whyLocked({ kind, readOnly }: Entry, isOpen: () => Promise<boolean>): Promise<PlannedFile['locked']> {
  if (kind === 'none') return undefined;
  if (kind === 'other') return 'not-a-file';
  if (await isOpen()) return 'open';
  return readOnly ? 'read-only' : undefined;
}
