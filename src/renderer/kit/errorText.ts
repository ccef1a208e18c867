// The sentence of a failure that the user reads.
import { messageOf } from '../../shared/errorCodes';

/** Without "Error: ", the prefix of a failed request to the main process, and MuPDF's log after a sentence of the engine. */
export function errorText(error: unknown): string {
  return messageOf(error)
    .replace(/^Error: /, '')
    .replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
    .replace(/(?<=[.?]) \(.*\)$/s, '');
}
