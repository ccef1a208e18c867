// The sentence of a failure that the user reads.

/** Without "Error: " and without the prefix that a failed request to the main process carries. */
export function errorText(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return message.replace(/^Error: /, '').replace(/^Error invoking remote method '[^']*': (Error: )?/, '');
}
