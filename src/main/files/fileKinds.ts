// Which files the program opens, told by their extension alone.
import { extname } from 'node:path';
import type { FileDescriptor } from '../../shared/files';

export const OPENABLE_EXTENSIONS = ['pdf', 'png', 'jpg', 'jpeg', 'webp', 'tif', 'tiff'];

/** Undefined for a file that the program does not open. */
export function kindOf(path: string): FileDescriptor['kind'] | undefined {
  const extension = extname(path).slice(1).toLowerCase();
  if (!OPENABLE_EXTENSIONS.includes(extension)) return undefined;
  return extension === 'pdf' ? 'pdf' : 'image';
}
