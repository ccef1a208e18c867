// Tells a failure whole in the terminal, or in the log of the desktop session, for whoever looks after the computer.
// The user sees only a sentence of it.
import { messageOf } from '../shared/errorCodes';

export function logFailure(what: string, error: unknown): void {
  console.error(`${new Date().toISOString()} ${what}: ${withCauses(error)}`);
}

/** On one line, down to the system's own words. */
function withCauses(error: unknown): string {
  const { cause } = (error ?? {}) as Error;
  return cause === undefined ? messageOf(error) : `${messageOf(error)} < ${withCauses(cause)}`;
}
