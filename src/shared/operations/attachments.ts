// Arguments and results of the operations on attached files.
import type { OpResult } from '../documents';
import type { OnDocument } from './core';

export interface AttachmentInfo {
  /** "doc:" and its name in the document's tree of files, or "annot:" and the object number of its annotation. */
  id: string;
  name: string;
  description: string;
  size: number;
  /** A PDF date, as it is stored. */
  modified: string | null;
  /** Null for a file that is attached to the document as a whole. */
  pageIndex: number | null;
}

export interface AttachmentsOperations {
  'attachments.list'(args: OnDocument): AttachmentInfo[];
  /** Also answers the name that the file got. */
  'attachments.add'(args: OnDocument & { name: string; bytes: ArrayBuffer; mime?: string }): OpResult & { name: string };
  'attachments.read'(args: OnDocument & { id: string }): { name: string; bytes: ArrayBuffer };
  'attachments.remove'(args: OnDocument & { id: string }): OpResult;
}
