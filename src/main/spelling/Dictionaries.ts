// The dictionaries that come with the program, and their verified copies in the browser's profile.
import { statSync } from 'node:fs';
import { readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256 } from '../files/bytes';
import { deleteFiles, makePrivateFolder, namesIn } from '../files/disk';
import { isTemporaryName, sameBytesAs, saveAtomically } from '../files/writing/saveAtomically';
import { fewAtOnce } from './fewAtOnce';
import table from './shipped.json';

/** What the running program needs of a row. The table also tells where each word list comes from, and under which licence. */
export interface ShippedDictionary {
  code: string;
  name: string;
  file: string;
  bytes: number;
  sha256: string;
}

/** Written by `npm run dictionaries`. Its order is that of every list of languages. */
export const SHIPPED: readonly ShippedDictionary[] = table;
/** Another version of the runtime may look for other file names, and would try to download what it misses. */
const MADE_FOR = '45.3.2';

export class Dictionaries {
  readonly usable: boolean;
  private readonly known = new Map<string, { stamp: string; verdict: Promise<boolean> }>();

  constructor(
    private readonly bundleDir: string,
    private readonly profileDir: string,
    runtimeVersion: string,
    private readonly shipped = SHIPPED,
    madeFor = MADE_FOR,
  ) {
    this.usable = runtimeVersion === madeFor;
  }

  read(language: ShippedDictionary): Promise<Buffer | null> {
    return readVerified(this.bundleDir, language);
  }

  async copied(language: ShippedDictionary): Promise<boolean> {
    return (await readVerified(this.profileDir, language)) !== null;
  }

  /** Goes by the size alone, and reads nothing. */
  present(): ShippedDictionary[] {
    return this.usable ? this.shipped.filter(({ file, bytes }) => sizeOf(join(this.bundleDir, file)) === bytes) : [];
  }

  /** Those of which the program's own file or the profile's copy is intact. */
  async available(): Promise<ShippedDictionary[]> {
    if (!this.usable) return [];
    const verdicts = await fewAtOnce(this.shipped, language => this.isAvailable(language));
    return this.shipped.filter((_, index) => verdicts[index]);
  }

  /** Answers whether a verified copy is in the profile. Not twice at once for one language. */
  async install(code: string): Promise<boolean> {
    const language = this.shipped.find(row => row.code === code);
    if (!language || !this.usable) return false;
    if (await this.copied(language)) return true;
    const bytes = await this.read(language);
    if (!bytes) return false;
    try {
      await this.writeCopy(language.file, bytes);
      return true;
    } catch {
      return false;
    }
  }

  /** A file is hashed once for as long as it keeps its size and its time. */
  private async isAvailable(language: ShippedDictionary): Promise<boolean> {
    const status = await stat(join(this.bundleDir, language.file)).catch(() => null);
    if (!status) return false;
    const stamp = `${status.size}:${status.mtimeMs}`;
    const known = this.known.get(language.code);
    if (known?.stamp === stamp) return known.verdict;
    const verdict = this.read(language).then(bytes => bytes !== null || this.copied(language));
    this.known.set(language.code, { stamp, verdict });
    return verdict;
  }

  private async writeCopy(file: string, bytes: Buffer): Promise<void> {
    await makePrivateFolder(this.profileDir);
    const leftovers = (await namesIn(this.profileDir)).filter(name => name.startsWith(`${file}.`) && isTemporaryName(name));
    await deleteFiles(this.profileDir, leftovers);
    const target = join(this.profileDir, file);
    await rm(target, { force: true }); // it is damaged, and may be read-only
    await saveAtomically(target, bytes, sameBytesAs(bytes, 'The dictionary was not copied whole.'));
  }
}

async function readVerified(folder: string, language: ShippedDictionary): Promise<Buffer | null> {
  const path = join(folder, language.file);
  if (sizeOf(path) !== language.bytes) return null;
  const bytes = await readFile(path).catch(() => null);
  return bytes && (await sha256(bytes)) === language.sha256 ? bytes : null;
}

function sizeOf(path: string): number | undefined {
  try {
    return statSync(path).size;
  } catch {
    return undefined;
  }
}
