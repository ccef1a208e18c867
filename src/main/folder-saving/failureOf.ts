// Turns a failed write into a reason that the window can explain.
import type { SaveFailure } from '../../shared/files';
import { errorCodeOf, isDiskFull } from '../files/disk';
import { SaveError } from '../files/writing/SaveError';

const FOLDER_CODES = ['EACCES', 'EPERM', 'EROFS', 'ENOENT'];

export function failureOf(error: unknown): SaveFailure['reason'] {
  const code = errorCodeOf(error) ?? '';
  if (isDiskFull(error)) return 'full';
  if (code === 'ENAMETOOLONG') return 'name';
  if (error instanceof SaveError && error.reason) return error.reason;
  return FOLDER_CODES.includes(code) ? 'folder' : 'other';
}
