// Puts the operating system's complaints, such as "EACCES: permission denied, open '/…'", into sentences for the user.
import { messageOf } from '../shared/errorCodes';
import { errorCodeOf } from './files/disk';

const NO_RIGHT = 'You do not have permission to use this file or folder.';
const GONE = 'The file is no longer there. It may have been moved, renamed or deleted.';
const FULL = 'There is not enough space on the disk.';
const TOO_LONG = 'The name is too long.';
const REFUSED_NAME = 'The drive may not take this name. Memory sticks take none with : ? * " < > or |.';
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
  ENAMETOOLONG: TOO_LONG,
  ERR_FS_FILE_TOO_LARGE: 'The file is too large to open.',
};

/** The causes that the user can mend. */
const MENDABLE: Record<string, string> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  ENAMETOOLONG: TOO_LONG,
  EINVAL: REFUSED_NAME,
};

/** Names that aren't in UTF-8 have lost some of their bytes by the time they reach us, and then name nothing. */
export const hasUnreadableName = (path: string) => path.includes('\uFFFD');

/** An error of our own has no code, and stays as it is. Only what the user can mend is told behind it. */
export function plainFailure(error: unknown): unknown {
  const { code } = (error ?? {}) as NodeJS.ErrnoException;
  if (code === 'ENOENT' && hasUnreadableName(messageOf(error))) return new Error(UNREADABLE_NAME, { cause: error });
  if (typeof code !== 'string') {
    const mendable = MENDABLE[errorCodeOf(error) ?? ''];
    return mendable ? new Error(`${messageOf(error)} ${mendable}`, { cause: error }) : error;
  }
  return new Error(SENTENCES[errorCodeOf(error)!] ?? 'The file could not be read or written.', { cause: error });
}
