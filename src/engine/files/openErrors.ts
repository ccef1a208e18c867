// Puts failures to open a file into the codes that the window turns into plain words.
import { DAMAGED_FILE, hasCode, LOCKED_BY_CERTIFICATE, messageOf, UNSUPPORTED_FILE } from '../../shared/errorCodes';
import type { OperationRequest } from '../document/operations';

const UNDECODABLE = /brotli compression not enabled/i;
const UNKNOWN_LOCK = /unknown encryption handler/i;

export function damagedFile(error: unknown): Error {
  if (error instanceof Error && (hasCode(error, DAMAGED_FILE) || hasCode(error, UNSUPPORTED_FILE))) return error;
  return new Error(`${DAMAGED_FILE}: ${messageOf(error).slice(0, 200)}`, { cause: error });
}

/** None unless the failure, or anything that MuPDF has logged, shows a sound file that this build cannot decode. */
export function unsupportedFile(request: OperationRequest, error: unknown): Error | undefined {
  const texts = [messageOf(error), ...request.diagnostics()];
  if (texts.some(text => UNKNOWN_LOCK.test(text))) return new Error(LOCKED_BY_CERTIFICATE, { cause: error });
  const isUndecodable = texts.some(text => UNDECODABLE.test(text));
  return isUndecodable ? new Error(`${UNSUPPORTED_FILE}: it uses Brotli compression`, { cause: error }) : undefined;
}
