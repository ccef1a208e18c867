// Writes several PDF files into a folder, one after the other, and stops at the first failure.
import { join } from 'node:path';
import { batchNames, nameAndNumberedForms, safePdfName, utf8Length } from '../../shared/fileNames';
import type { SaveFailure } from '../../shared/files';
import type { OpenTest } from '../files/OpenFiles';
import { isNameTaken, saveAtomically } from '../files/writing/saveAtomically';
import { verifyPdf } from '../files/writing/verifyPdf';
import { failureOf } from './failureOf';
import { entryAt } from './planNames';

export interface FileToWrite {
  name: string;
  bytes: ArrayBuffer;
  expectedPageCount: number;
}
export interface WrittenFile {
  name: string;
  path: string;
  size: number;
  replaced: boolean;
}
export interface WriteOptions {
  verify?: typeof verifyPdf;
  isOpen?: OpenTest;
  save?: typeof saveAtomically;
}

/** With the ending of its temporary file, such a name still fits where names are shortest (encrypted home folders). */
const SHORT_NAME_BYTES = 92;
const MOST_NUMBERS = 99_999;

/** `replace` holds the names whose existing files the user has agreed to replace; every other taken name gets a number. */
export async function writeFiles(
  folder: string,
  files: FileToWrite[],
  replace: string[],
  { verify = verifyPdf, isOpen = async () => false, save = saveAtomically }: WriteOptions = {},
): Promise<{ written: WrittenFile[]; failed?: SaveFailure }> {
  const batch = new Batch(folder, replace, { verify, isOpen, save });
  const names = batchNames(files.map(file => file.name));
  for (const name of names) await batch.refuseReplacingOpen(name);

  for (const [index, file] of files.entries()) {
    const planned = names[index]!;
    let failed = await batch.write(file, planned);
    if (failed?.reason === 'name' && utf8Length(planned) > SHORT_NAME_BYTES) {
      failed = await batch.write(file, safePdfName(file.name, SHORT_NAME_BYTES));
    }
    if (failed) return { written: batch.written, failed };
  }
  return { written: batch.written };
}

class Batch {
  readonly written: WrittenFile[] = [];
  private readonly writtenNames = new Set<string>();
  /** A file system may take two names that we tell apart for the same file. */
  private readonly writtenIds = new Set<string>();
  private readonly replaceable: Set<string>;

  constructor(
    private readonly folder: string,
    replace: string[],
    private readonly options: Required<WriteOptions>,
  ) {
    this.replaceable = new Set(replace.map(name => safePdfName(name).toLowerCase()));
  }

  async refuseReplacingOpen(name: string): Promise<void> {
    if ((await this.wouldReplace(name)) && (await this.options.isOpen(join(this.folder, name)))) {
      throw new Error(`${name} is open in Pellix PDF, so it cannot be replaced. Close it first, or keep both files.`);
    }
  }

  /** Writes under the planned name or the first free numbered form of it. Answers the failure, if there is one. */
  async write(file: FileToWrite, planned: string): Promise<SaveFailure | undefined> {
    for (const name of nameAndNumberedForms(planned, MOST_NUMBERS)) {
      if (this.writtenNames.has(name.toLowerCase())) continue;
      const path = join(this.folder, name);
      const replaced = name === planned && (await this.wouldReplace(name));
      if (!replaced && (await entryAt(path)).kind !== 'none') continue;
      if (replaced && (await this.options.isOpen(path))) return { name, reason: 'open' };
      try {
        await this.save(file, { name, path, size: file.bytes.byteLength, replaced });
        return undefined;
      } catch (error) {
        if (!isNameTaken(error)) return { name, reason: failureOf(error) };
      }
    }
    return { name: planned, reason: 'other' };
  }

  private async wouldReplace(name: string): Promise<boolean> {
    if (!this.replaceable.has(name.toLowerCase())) return false;
    const { kind, id } = await entryAt(join(this.folder, name));
    return kind === 'file' && !(id && this.writtenIds.has(id));
  }

  private async save({ bytes, expectedPageCount }: FileToWrite, target: WrittenFile): Promise<void> {
    const { save, verify } = this.options;
    await save(target.path, new Uint8Array(bytes), readBack => verify(readBack, expectedPageCount), {
      mustBeNew: !target.replaced,
      isDocument: true,
    });
    this.written.push(target);
    this.writtenNames.add(target.name.toLowerCase());
    const { id } = await entryAt(target.path);
    if (id) this.writtenIds.add(id);
  }
}
