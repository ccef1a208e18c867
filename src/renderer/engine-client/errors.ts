// The ways in which an engine call fails, in words that the window shows unchanged.
import { CANCELLED, ENGINE_RESTARTED, hasCode, messageOf, NOT_SHOWN, TOO_COMPLEX } from '../../shared/errorCodes';
import { FOR_EDITING } from './operationClasses';

export const RETRY_TEXT = 'Pellix PDF had to reopen this file. Please try that again.';
export const STOPPED_TEXT = 'That took too long and was stopped. Your changes are kept.';
const STOPPED_ONLY_TEXT = 'That took too long and was stopped.';
export const STOPPED_BY_FAULT = 'That could not be finished. Your changes are kept.';
export const STOPPED_BY_FAULT_ONLY = 'That could not be finished.';
export const OPEN_STUCK_TEXT = 'This file took too long to open and was stopped.';
export const LOST_TEXT = 'This file could not be reopened. Close it and open it again.';
export const CLOSED = 'Document is closed or unavailable.';
export const ENGINE_FAILED = 'PDF engine failed.';
export const UNEXPLAINED_TEXT = 'That could not be done. This part of the file may be damaged.';
const STALE_OBJECT_TEXT = 'The page has changed. Select the object again.';
export const TOO_COMPLEX_TEXT = 'This page is too complex to show.';
export const TOO_COMPLEX_TO_EDIT_TEXT = 'This page is too complex to edit.';
export const NOT_SHOWN_TEXT =
  'Part of this page uses a newer kind of PDF that Pellix PDF cannot show yet. The file itself is not changed.';

/** An error whose text form is its message alone. */
class PlainError extends Error {
  override toString(): string {
    return this.message;
  }
}

export class PageNotShownError extends PlainError {
  override readonly name = 'PageNotShownError';
  readonly code: typeof TOO_COMPLEX | typeof NOT_SHOWN;

  constructor(
    readonly reason: 'too-complex' | 'undecodable',
    readonly pageId?: number,
  ) {
    super(reason === 'too-complex' ? TOO_COMPLEX_TEXT : NOT_SHOWN_TEXT);
    this.code = reason === 'too-complex' ? TOO_COMPLEX : NOT_SHOWN;
  }
}

/** Only Edit mode can't read the page. */
export class PageNotEditableError extends PageNotShownError {
  constructor(pageId?: number) {
    super('too-complex', pageId);
    this.message = TOO_COMPLEX_TO_EDIT_TEXT;
  }
}

function tooComplex(method: string | undefined, pageId?: number): PageNotShownError {
  if (method !== undefined && FOR_EDITING.has(method)) return new PageNotEditableError(pageId);
  return new PageNotShownError('too-complex', pageId);
}

export class EngineRestartedError extends PlainError {
  override readonly name = 'EngineRestartedError';
  readonly code = ENGINE_RESTARTED;

  constructor(message = RETRY_TEXT) {
    super(message);
  }
}

const PAGE_CODE = new RegExp(`(${TOO_COMPLEX}|${NOT_SHOWN})(?::(\\d+))?`);

/** Why a page is not shown, when that is what the failure says. */
export function pageNotShown(error: unknown): PageNotShownError | null {
  if (error instanceof PageNotShownError) return error;
  const [, code, pageId] = PAGE_CODE.exec(messageOf(error)) ?? [];
  if (!code) return null;
  return new PageNotShownError(code === TOO_COMPLEX ? 'too-complex' : 'undecodable', pageId ? Number(pageId) : undefined);
}

/** Being cancelled is no failure: nobody needs to be told. */
export function wasCancelled(error: unknown): boolean {
  return hasCode(error, CANCELLED);
}

/** The person has closed the document while this was still being asked of it. */
export function wasClosed(error: unknown): boolean {
  return messageOf(error) === CLOSED;
}

/** The document could not be reopened. A guard event has told so, and with it what became of the unsaved work. */
export function wasLost(error: unknown): boolean {
  return messageOf(error) === LOST_TEXT;
}

const NO_SENTENCES = [
  // MuPDF's own messages begin in lower case and have no full stop.
  /^[a-z]+ [^.(]*(\(|$)/,
  // What the language says of a slip of ours.
  /^Cannot (read|set|destructure) propert|is not (a function|iterable|defined)|^Maximum call stack|^Offset is outside/,
  // What the engine's own checks say, for developers.
  /^(Expected|Invalid|Singular|Overlapping|Cannot) [^.(]*(\(|$)|was not (interpreted|resolved|created)/,
];

/** The error for the text of a worker's failure reply to the operation. */
export function errorOfReply(text: string, method?: string): Error {
  if (text.startsWith('Unknown or stale object id')) return new Error(STALE_OBJECT_TEXT, { cause: text });
  if (NO_SENTENCES.some(pattern => pattern.test(text))) return new Error(UNEXPLAINED_TEXT, { cause: text });
  const refused = pageNotShown(text);
  if (refused?.reason === 'too-complex') return tooComplex(method, refused.pageId);
  return refused ?? new Error(text || ENGINE_FAILED);
}

/** The error of a call whose worker was ended under it. */
export function stoppedError(method: string, blamedPage: number | undefined, failed: boolean): PlainError {
  if (blamedPage !== undefined) return tooComplex(method, blamedPage);
  return new EngineRestartedError(failed ? STOPPED_BY_FAULT : STOPPED_TEXT);
}

/** The same error without its promise that the changes are kept. */
export function withoutReassurance(error: Error): Error {
  if (error.message === STOPPED_TEXT) return new EngineRestartedError(STOPPED_ONLY_TEXT);
  if (error.message === STOPPED_BY_FAULT) return new EngineRestartedError(STOPPED_BY_FAULT_ONLY);
  return error;
}
