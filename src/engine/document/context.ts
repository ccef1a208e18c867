// What operations see of the worker: its open documents, their pages, and the one way to change them.
import type { PDFDocument } from 'mupdf';
import type { ChangedPages, EncryptionDecision, OpResult, PageInfo, RecoveryState } from '../../shared/documents';
import type { PasswordRole } from './protection';
import type { Reading } from './readings';
import type { DocumentRecord } from './record';

export type { DocumentRecord, PasswordRole };

/** Every member fails with "Document is closed or unavailable." for a document that this worker does not hold. */
export interface EngineContext {
  get(docId: string): DocumentRecord;
  /** Takes a document over, and answers its id. */
  add(
    pdf: PDFDocument,
    preferredId?: string,
    unsaved?: boolean,
    openingPassword?: string,
    openingPasswordRole?: PasswordRole,
  ): string;
  /** Forgets the document and destroys it. */
  remove(docId: string): void;
  /** What MuPDF's heap holds, in bytes; or its size, while that is small. The size alone never goes down. */
  memory(): number;

  pageIndex(docId: string, pageId: number): number;
  pageInfo(docId: string, index: number): PageInfo;
  pages(docId: string): PageInfo[];
  /** For walks over many pages: true for a blocked page, which the reply then names as skipped. */
  skipBlocked(docId: string, index: number): boolean;
  /** For work on one page: fails for a blocked one. */
  assertRunnable(docId: string, index: number): void;
  setBlocked(docId: string, pageIds: number[]): void;
  blockedLike(docId: string): number[];
  /** What was read of a page, or is now. Fails for a blocked one. */
  reading<Value>(docId: string, index: number, reading: Reading<Value>): Value;
  /** What was read of a page, if it is still kept: for who has a quicker way else. */
  knownReading<Value>(docId: string, index: number, reading: Reading<Value>): Value | undefined;
  /** For what a change has read of the page in the end, and of which document: a checkpoint may have replaced that since. */
  keepReading<Value>(docId: string, pdf: PDFDocument, index: number, reading: Reading<Value>, value: Value): void;

  /** One undo step, which the user reads as `label`. When `change` fails, the document is as before. */
  mutate(docId: string, label: string, changedPages: ChangedPages, change: (pdf: PDFDocument) => void): OpResult;
  /** The same for comments, marks and fields: it leaves what the pages themselves draw as it is. */
  mutateOverlays(docId: string, label: string, changedPages: ChangedPages, change: (pdf: PDFDocument) => void): OpResult;
  result(docId: string, changedPages: ChangedPages): OpResult;
  /** After a move along the journal, `from` a position; or a change of what is drawn that the journal does not hold. */
  travelled(docId: string, from?: number): OpResult;
  beginTransaction(docId: string, label: string): void;
  endTransaction(docId: string): OpResult;
  abortTransaction(docId: string): OpResult;
  clearHistory(docId: string): OpResult;
  dirty(docId: string): boolean;
  markSaved(docId: string, revision?: number, encryption?: EncryptionDecision): OpResult;
  recoveryState(docId: string): RecoveryState;
  restore(docId: string, state: Partial<RecoveryState>, fromRecoveryPoint: boolean): void;
}
