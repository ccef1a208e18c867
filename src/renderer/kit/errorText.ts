// The sentence of a failure that the user reads.
import { messageOf } from '../../shared/errorCodes';

/** Without "Error: " and without the prefix that a failed request to the main process carries. */
export function errorText(error: unknown): string {
  return messageOf(error)
    .replace(/^Error: /, '')
    .replace(/^Error invoking remote method '[^']*': (Error: )?/, '');
}
