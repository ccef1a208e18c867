// Puts the operating system's complaints, such as "EACCES: permission denied, open '/…'", into sentences for the user.
import { messageOf } from '../shared/errorCodes';
import { isDiskFull } from './files/disk';

const NO_RIGHT = 'You do not have permission to use this file or folder.';
const GONE = 'The file is no longer there. It may have been moved, renamed or deleted.';
const FULL = 'There is not enough space on the disk.';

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

/** An error of our own has no code, and stays as it is. Only a lack of space behind it is told too: the user can mend that. */
export function plainFailure(error: unknown): unknown {
  const { code } = (error ?? {}) as NodeJS.ErrnoException;
  if (typeof code !== 'string') return isDiskFull(error) ? new Error(`${messageOf(error)} ${FULL}`, { cause: error }) : error;
  return new Error(SENTENCES[code] ?? 'The file could not be read or written.', { cause: error });
}
