// Turns a failed write into a reason that the window can explain.
import { messageOf } from '../../shared/errorCodes';
import type { SaveFailure } from '../../shared/files';
import { errorCodeOf, isDiskFull } from '../files/disk';

type Reason = SaveFailure['reason'];

/** Words of the messages of `saveAtomically`. */
const REASON_BY_WORDS: [words: string, reason: Reason][] = [
  ['destination folder', 'folder'],
  ['read-only', 'read-only'],
  ['not a file', 'not-a-file'],
  ['locked', 'locked'],
];

export function failureOf(error: unknown): Reason {
  const code = errorCodeOf(error);
  if (isDiskFull(error)) return 'full';
  if (code === 'ENAMETOOLONG') return 'name';
  const told = REASON_BY_WORDS.find(([words]) => messageOf(error).includes(words));
  if (told) return told[1];
  if (code === undefined) return 'check'; // only the read-back fails without a code of the system
  return ['EACCES', 'EPERM', 'EROFS', 'ENOENT'].includes(code) ? 'folder' : 'other';
}
