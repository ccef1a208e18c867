// What passes between the bridge script in the page and the desktop runtime.

/** The function through which the script speaks. It takes the function off the global object before the page can see it. */
export const SEND_NAME = 'pellixSend';
/** Where the script leaves its `Receiver`, until the runtime has picked it up. */
export const RECEIVER_NAME = 'pellixReceiver';
export const CHANNEL_PREFIX = 'pellix:';
/** The runtime's own event: whether a dialog of the system stands over the window. */
export const COVERED_EVENT = 'covered';

/** One member of the bridge object: `recent.list` sends `recent-list`. */
export interface BridgeMember {
  kind: 'request' | 'event';
  path: string;
  channel: string;
  /** Several arguments travel as one object under these names. */
  names: readonly string[];
}

/** A key press that was kept from the browser, and that the page did not handle. */
export interface Shortcut {
  key: string;
  code: string;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
}

export interface PageRequest {
  kind: 'request';
  id: number;
  channel: string;
  payload?: unknown;
}
export type PageNotice =
  | { kind: 'shortcut'; shortcut: Shortcut }
  | { kind: 'blocked'; url: string }
  | { kind: 'resized'; screen: { width: number; height: number } }
  | { kind: 'blurred' };
export type FromPage = PageRequest | PageNotice;

/** From this size on, a buffer travels by way of a file. */
export const LARGE_BYTES = 4 * 2 ** 20;

/** Stands in a request for what JSON can't carry: a buffer, or a file. The number is its place among the attachments. */
export type RequestMark = { $bytes: number; size: number } | { $dropped: number };
/** Stands in an answer for a buffer: its bytes, or the place of the file input that holds them. */
export type AnswerMark = { $base64: string } | { $input: number };

/** The focused field, as far as its context menu cares. */
export interface FieldAtCaret {
  /** The word at the caret. Empty when there is none, or the field is not spell-checked. */
  word: string;
  canCopy: boolean;
  hasText: boolean;
}

/** What can change about the marks of wrong words while the browser runs. */
export interface SpellingMarks {
  shown: boolean;
  /** Accepted beside the words that the browser read at its start. */
  addedWords: string[];
}

/** What the runtime calls in the page. `id` names a request. */
export interface Receiver {
  /** The `Blob` or `File` behind a `RequestMark`. */
  attachment(id: number, index: number): object;
  /** Writes a large buffer into the file that the runtime reads. */
  writeOut(id: number, index: number): Promise<void>;
  /** A new file input, which the runtime fills. */
  addInput(id: number): object;
  /** A piece of a long answer. */
  append(id: number, json: string): void;
  /** Settles when the inputs' files have been read. */
  answer(id: number, json: string): Promise<void>;
  fail(id: number, message: string): void;
  emit(channel: string, payload: unknown[]): void;
  /** Null when the focus is not in an editable place. */
  fieldAtCaret(): FieldAtCaret | null;
  /** Answers false, and selects nothing, when another word is at the caret. */
  selectWordAtCaret(word: string): boolean;
  setSpellingMarks(marks: SpellingMarks): void;
}
