// What a new password must not be.

/** No more of a password counts in a PDF file. */
const LONGEST_BYTES = 127;

export const CONTROL_CHARACTER = /[\x00-\x1f\x7f]/;
export const HAS_CONTROL_CHARACTER = 'Passwords cannot contain line breaks or control characters.';

export function passwordProblem(text: string): string | null {
  if (CONTROL_CHARACTER.test(text)) return HAS_CONTROL_CHARACTER;
  return new TextEncoder().encode(text).length > LONGEST_BYTES ? 'Use a password shorter than 128 bytes.' : null;
}
