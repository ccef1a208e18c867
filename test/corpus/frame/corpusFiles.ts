// The PDF and image files of a folder, with the passwords that its MANIFEST.tsv gives.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';

export interface CorpusFile {
  name: string;
  path: string;
  /** Empty for a file that opens without one. */
  password: string;
  ownerPassword?: string;
  /** The words of its row in the manifest, such as "word-conversion". None in a folder without one. */
  tags?: string[];
}

const OPENABLE = /\.(pdf|png|jpe?g|webp|tiff?)$/i;
const AT_ONCE = Math.max(1, Math.min(4, availableParallelism() >> 1));

/** A row of the manifest begins with a file's name; somewhere in it may stand "password=…" and "owner-password=…". */
export function corpusFiles(folder: string): CorpusFile[] {
  const manifest = join(folder, 'MANIFEST.tsv');
  const rows = existsSync(manifest) ? readFileSync(manifest, 'utf8').split('\n') : undefined;
  const names = readdirSync(folder).filter(name => OPENABLE.test(name));
  return names.sort().map(name => {
    const row = rows?.find(text => text.startsWith(`${name}\t`)) ?? '';
    return {
      name,
      path: join(folder, name),
      password: /\spassword=(?!\(none)(\S+)/.exec(row)?.[1] ?? '',
      ownerPassword: /\sowner-password=(\S+)/.exec(row)?.[1],
      tags: rows && row.split(/\s+/),
    };
  });
}

/** Works on a few files at a time. */
export async function forEachFile(files: CorpusFile[], work: (file: CorpusFile) => Promise<void>): Promise<void> {
  const waiting = files.values();
  async function takeFiles(): Promise<void> {
    for (const file of waiting) await work(file);
  }
  await Promise.all(Array.from({ length: AT_ONCE }, takeFiles));
}
