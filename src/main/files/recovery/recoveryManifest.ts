// The list of one document's recovery snapshots as it is stored, and the names of their files.
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { isRecord } from '../jsonFile';

export interface RecoverySnapshot {
  fileName: string;
  createdAt: number;
  revision: number;
  /** SHA-256 of the file as it lies on the disk. */
  checksum: string;
  encrypted: boolean;
  redacted?: boolean;
  /** Holds text that was still being typed, beyond its revision. */
  unsent?: boolean;
}

export interface RecoveryManifest {
  version: 2;
  id: string;
  name: string;
  originalPath?: string;
  /** In the order in which they were written. */
  snapshots: RecoverySnapshot[];
}

const isId = (text: string) => /^[A-Za-z0-9_-]{1,100}$/.test(text);

/** An id becomes part of file names, so it must not be able to name a path. */
export function validId(id: string): void {
  if (!isId(id)) throw new Error('Invalid recovery ID.');
}

export const manifestName = (id: string) => `${id}.json`;
export const newSnapshotName = (id: string, revision: number) => `${id}-${revision}-${randomUUID()}.pdf`;

/** The ids of the manifests among these file names. */
export function manifestIds(names: string[]): string[] {
  return names.flatMap(name => (name.endsWith('.json') ? [basename(name, '.json')] : [])).filter(isId);
}

/** The id for which a snapshot, whole or half-written, was made. A common start does not tell: "a-kept" begins like "a". */
export function idOfSnapshot(name: string): string | undefined {
  return /^(.+)-\d+-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\.pdf/.exec(name)?.[1];
}

function validSnapshotName(id: string, name: string): boolean {
  return basename(name) === name && name.startsWith(`${id}-`) && name.endsWith('.pdf');
}

/** What a manifest file holds, in today's form and without what makes no sense; null when it is not one of `id`. */
export function manifestFrom(stored: unknown, id: string): RecoveryManifest | null {
  if (!isRecord(stored) || stored.id !== id) return null;
  const current: Record<string, unknown> = stored.version === 1 ? fromVersion1(stored) : stored;
  if (current.version !== 2 || !Array.isArray(current.snapshots)) return null;
  const { name, originalPath } = current;
  return {
    version: 2,
    id,
    name: typeof name === 'string' ? name : 'Untitled.pdf',
    ...(typeof originalPath === 'string' && { originalPath }),
    snapshots: current.snapshots.filter(entry => isSnapshot(entry, id)),
  };
}

/** Version 1 held one snapshot, flat beside the other keys. */
function fromVersion1({ fileName, createdAt, revision, checksum, encrypted, ...others }: Record<string, unknown>) {
  return { ...others, version: 2, snapshots: [{ fileName, createdAt, revision, checksum, encrypted }] };
}

function isSnapshot(entry: unknown, id: string): entry is RecoverySnapshot {
  if (!isRecord(entry) || typeof entry.fileName !== 'string') return false;
  return validSnapshotName(id, entry.fileName) && Number.isInteger(entry.revision) && typeof entry.checksum === 'string';
}

/** The highest revision first; of equal ones, the one written last. */
export function newestFirst(snapshots: RecoverySnapshot[]): RecoverySnapshot[] {
  return snapshots.toReversed().sort((a, b) => b.revision - a.revision || b.createdAt - a.createdAt);
}
