// The JSON files of the stores.
import { readFile, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { makePrivateFolder } from './disk';
import { saveAtomically } from './writing/saveAtomically';

/** A file that is missing or damaged, or none, reads as `fallback`. What it holds is for the caller to check. */
export async function readJSON(path: string, fallback: unknown): Promise<unknown> {
  try {
    // A pipe would never end.
    return (await stat(path)).isFile() ? JSON.parse(await readFile(path, 'utf8')) : fallback;
  } catch {
    return fallback;
  }
}

export async function writeJSON(path: string, value: unknown): Promise<void> {
  await makePrivateFolder(dirname(path));
  await saveAtomically(path, Buffer.from(JSON.stringify(value, null, 2)), written => JSON.parse(written.toString()));
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
