// Which files the program opens, told by their extension; and by their content where they have none.
import { basename, extname } from 'node:path';
import { PICTURE_EXTENSIONS } from '../../shared/fileNames';
import type { FileDescriptor } from '../../shared/files';
import { firstBytesOf } from './disk';

export const OPENABLE_EXTENSIONS = ['pdf', ...PICTURE_EXTENSIONS];

/** Undefined for a file that the program does not open. */
export function kindOf(path: string): FileDescriptor['kind'] | undefined {
  const extension = extname(path).slice(1).toLowerCase();
  if (!OPENABLE_EXTENSIONS.includes(extension)) return undefined;
  return extension === 'pdf' ? 'pdf' : 'image';
}

/** What a mail program or a browser has stored without an ending. That of "Invoice 12.5" is none. */
const hasNoExtension = (path: string) => !/\.[a-z]\w*$/i.test(basename(path));

/** Whether it is worth looking at the file at all. */
export const mayBeOpened = (path: string) => kindOf(path) !== undefined || hasNoExtension(path);

export async function kindOfFile(path: string): Promise<FileDescriptor['kind'] | undefined> {
  return kindOf(path) ?? (hasNoExtension(path) && (await firstBytesOf(path)).includes('%PDF-') ? 'pdf' : undefined);
}
