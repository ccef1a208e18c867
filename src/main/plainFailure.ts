// Puts the operating system's complaints, such as "EACCES: permission denied, open '/…'", into sentences for the user.
import { messageOf } from '../shared/errorCodes';
import { isDiskFull } from './files/disk';

const NO_RIGHT = 'You do not have permission to use this file or folder.';
const GONE = 'The file is no longer there. It may have been moved, renamed or deleted.';
const FULL = 'There is not enough space on the disk.';
const UNREADABLE_NAME =
  'Its name, or that of a folder around it, has letters in an old encoding. Rename it, and open the file again.';

const SENTENCES: Record<string, string> = {
  EACCES: NO_RIGHT,
  EPERM: NO_RIGHT,
  ENOENT: GONE,
  ENOTDIR: GONE,
  ENOSPC: FULL,
  EDQUOT: FULL,
  EROFS: 'The disk is read-only.',
  EISDIR: 'That is a folder, not a file.',
  ENAMETOOLONG: 'The name is too long.',
  ERR_FS_FILE_TOO_LARGE: 'The file is too large to open.',
};

/** Names that aren't in UTF-8 have lost some of their bytes by the time they reach us, and then name nothing. */
export const hasUnreadableName = (path: string) => path.includes('\uFFFD');

/** An error of our own has no code, and stays as it is. Only a lack of space behind it is told too: the user can mend that. */
export function plainFailure(error: unknown): unknown {
  const { code } = (error ?? {}) as NodeJS.ErrnoException;
  if (code === 'ENOENT' && hasUnreadableName(messageOf(error))) return new Error(UNREADABLE_NAME, { cause: error });
  if (typeof code !== 'string') return isDiskFull(error) ? new Error(`${messageOf(error)} ${FULL}`, { cause: error }) : error;
  return new Error(SENTENCES[code] ?? 'The file could not be read or written.', { cause: error });
}
