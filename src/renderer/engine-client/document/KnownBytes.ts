// Where bytes of a document can be had: those kept here, and what is known of the file on disk.
import type { RecoveryState } from '../../../shared/documents';
import type { Bytes } from '../workers/Bytes';

/** A snapshot. Its bytes are unprotected and its state holds the passwords. */
export interface KeptCopy {
  bytes: ArrayBuffer;
  revision: number;
  pages: number[];
  state: RecoveryState;
}

export class KnownBytes {
  /** What was opened. A large one is shared with the worker. */
  original?: Bytes;
  /** The page ids of the bytes that were opened. */
  openPages: number[] = [];
  copy?: KeptCopy;
  /** The page ids at each revision that was written. */
  readonly pagesAt = new Map<number, number[]>();
  /** The password that each save wrote: empty for none, undefined when it left the protection as it was. */
  readonly saves = new Map<number, string | undefined>();
  savedRevision?: number;
  savedPassword?: string;

  /** `diskOriginal`: the file on disk may still be the one that was opened. */
  constructor(public diskOriginal: boolean) {}

  get hasOriginal(): boolean {
    return this.original !== undefined || this.diskOriginal;
  }

  saved(revision: number, password: string | undefined): void {
    this.diskOriginal = false;
    this.savedRevision = revision;
    this.savedPassword = password ?? this.savedPassword;
  }

  dropCopy(): void {
    this.copy = undefined;
  }

  dropAll(): void {
    this.original = this.copy = undefined;
  }
}
