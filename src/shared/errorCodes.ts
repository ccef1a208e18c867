// Conditions that code must recognise in another process, where an error's class is lost. They begin the error's message.

/** Followed by ":" and a page id. */
export const TOO_COMPLEX = 'PAGE_TOO_COMPLEX';
/** Followed by ":", a page id, a blank and the start of MuPDF's message. */
export const NOT_SHOWN = 'PAGE_NOT_SHOWN';
/** Both are followed by ": " and a detail. */
export const DAMAGED_FILE = 'DAMAGED_FILE';
export const UNSUPPORTED_FILE = 'UNSUPPORTED_FILE';
/** No password opens such a file. */
export const LOCKED_BY_CERTIFICATE = 'LOCKED_BY_CERTIFICATE';

export const PASSWORD_REQUIRED = 'PASSWORD_REQUIRED';
export const PASSWORD_INCORRECT = 'PASSWORD_INCORRECT';
export const ENCRYPTION_DECISION_REQUIRED = 'ENCRYPTION_DECISION_REQUIRED';
export const USER_PASSWORD_REQUIRED = 'USER_PASSWORD_REQUIRED';
export const OWNER_PASSWORD_REQUIRED = 'OWNER_PASSWORD_REQUIRED';
export const USER_PASSWORD_INCORRECT = 'USER_PASSWORD_INCORRECT';
export const OWNER_PASSWORD_INCORRECT = 'OWNER_PASSWORD_INCORRECT';
export const CANCELLED = 'CANCELLED';
export const STUCK = 'STUCK';
export const ENGINE_RESTARTED = 'ENGINE_RESTARTED';
export const FILE_CHANGED = 'FILE_CHANGED';
export const NOTHING_TO_REMOVE = 'NOTHING_TO_REMOVE';
export const NOTHING_TO_FLATTEN = 'NOTHING_TO_FLATTEN';

/** Sentences, so that they can be shown as they are. */
export const NO_MEMORY = 'There is not enough memory to do this.';
export const NO_MEMORY_TO_SAVE = 'There is not enough memory to save this document: remove a large attachment or some pages.';

/** What the user is told of a request that the main process would not take. */
export const REFUSED_CHOICES = 'That could not be done with these choices. Change them and try again.';

/** The message of whatever was thrown. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The engine appends MuPDF's warnings to a message, so a code is never compared with the whole of it. */
export function hasCode(error: unknown, code: string): boolean {
  const message = messageOf(error);
  return message.startsWith(code) && !/\w/.test(message.charAt(code.length));
}
