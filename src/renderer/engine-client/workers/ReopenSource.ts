// Bytes of a document that another worker can open, and what it must know of them.
import type { RecoveryState } from '../../../shared/documents';
import { forWorker, type Bytes } from './Bytes';

export interface ReopenSource {
  bytes: Bytes;
  /** Nobody else holds the bytes. */
  transfer: boolean;
  revision: number;
  /** The page ids in order, when they are known. */
  pages?: number[];
  password?: string;
  /** Only the bytes that were first opened can be anything but PDF. */
  mime?: string;
  /** Of a snapshot, whose bytes are unprotected. */
  state?: RecoveryState;
}

/** The bytes, free to be moved to a worker. */
export function movable({ bytes, transfer }: ReopenSource): Bytes {
  return transfer ? bytes : forWorker(bytes);
}
