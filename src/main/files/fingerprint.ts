// What a file holds at one moment, so that a change by another program can be noticed. Its date says nothing: synchronising
// programs, network shares and memory sticks change that by themselves.
import { createHash } from 'node:crypto';
import { open, readFile, stat } from 'node:fs/promises';
import { PART_BYTES, sha256 } from './bytes';
import { unlessMissing } from './disk';
import { onDrive } from './drives/onDrive';

export interface Fingerprint {
  size: number;
  sha256: string;
}

export const takeFingerprint = onDrive('takeFingerprint', async (path: string): Promise<Fingerprint> => {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const hash = createHash('sha256');
    const part = Buffer.allocUnsafe(Math.min(size + 1, PART_BYTES));
    for (let read = await file.read(part); read.bytesRead; read = await file.read(part)) {
      hash.update(part.subarray(0, read.bytesRead));
    }
    return { size, sha256: hash.digest('hex') };
  } finally {
    await file.close();
  }
});

/** Reads the file once for both. One that is longer than `longest` is not kept in memory. */
export const takeContents = onDrive(
  'takeContents',
  async (path: string, longest: number): Promise<{ fingerprint: Fingerprint; bytes?: Buffer }> => {
    const { size } = await stat(path);
    if (size > longest) return { fingerprint: await takeFingerprint(path) };
    const bytes = await readFile(path);
    return { fingerprint: { size, sha256: await sha256(bytes) }, bytes };
  },
);

/** Null when the file does not exist. */
export function fingerprintAtPath(path: string): Promise<Fingerprint | null> {
  return unlessMissing(takeFingerprint(path));
}

export function sameFingerprint(a: Fingerprint | null, b: Fingerprint | null): boolean {
  return a?.sha256 === b?.sha256;
}
