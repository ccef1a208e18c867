// The sentence of a failure that the user reads.
import { messageOf, NO_MEMORY } from '../../shared/errorCodes';

export const WENT_WRONG = 'Something went wrong inside the program.';

/** What the language and the browser throw at a slip of ours. */
const SLIPS = [TypeError, RangeError, ReferenceError, SyntaxError, DOMException];
/** One of the codes that only code is to read, alone or with a detail. */
const BARE_CODE = /^[A-Z]{2,}(_[A-Z]+)+\b|^(CANCELLED|STUCK)\b/;

/** Without "Error: ", the prefix of a failed request to the main process, and the notes for developers after a sentence. */
export function bareMessage(error: unknown): string {
  return messageOf(error)
    .replace(/^Error: /, '')
    .replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
    .replace(/(?<=[.?]) \(.*\)$/s, '');
}

export function errorText(error: unknown): string {
  const text = bareMessage(error);
  if (text.includes('Array buffer allocation failed')) return NO_MEMORY;
  return BARE_CODE.test(text) || SLIPS.some(kind => error instanceof kind) ? WENT_WRONG : text;
}
