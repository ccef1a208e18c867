// The names of exported files and attachments, which may have any extension and may come out of a stranger's document.
import { extname, join } from 'node:path';
import {
  cutToBytes,
  isDeviceName,
  lastPathPart,
  MAX_FILE_NAME_BYTES,
  nameAndNumberedForms,
  utf8Length,
  withoutRefused,
  withoutTrailingDots,
} from '../../shared/fileNames';
import { isTaken } from '../files/disk';
import { isNameTaken, saveAtomically, type Verify } from '../files/writing/saveAtomically';

/** More than this after the last dot is the rest of a sentence, and no extension. */
const LONGEST_EXTENSION_BYTES = 20;
const HIGHEST_NUMBER = 9999;

export function safeFileName(name: string): string {
  const cleaned = withoutTrailingDots(withoutRefused(lastPathPart(name), ' ').trim());
  const visible = !cleaned || cleaned.startsWith('.') ? `Export${cleaned}` : cleaned;
  const extension = utf8Length(extname(visible)) <= LONGEST_EXTENSION_BYTES ? extname(visible) : '';
  const stem = visible.slice(0, visible.length - extension.length);
  const fitted = cutToBytes(isDeviceName(stem) ? `${stem}_` : stem, MAX_FILE_NAME_BYTES - utf8Length(extension));
  return withoutTrailingDots((fitted || 'Export') + extension);
}

/** Writes under the name or, where that is taken even at the last moment, under a numbered form. Answers the name used. */
export async function saveUnderFreeName(folder: string, wanted: string, bytes: Uint8Array, verify: Verify): Promise<string> {
  for (const name of nameAndNumberedForms(wanted, HIGHEST_NUMBER)) {
    const path = join(folder, name);
    if (await isTaken(path)) continue;
    try {
      await saveAtomically(path, bytes, verify, { mustBeNew: true, isDocument: true });
      return name;
    } catch (error) {
      if (!isNameTaken(error)) throw error;
    }
  }
  throw new Error('Too many files with this name in the folder.');
}
