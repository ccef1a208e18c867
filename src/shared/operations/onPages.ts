// What all operations on pages share.
import type { OpResult } from '../documents';
import type { OnDocument } from './core';

export interface OnPages extends OnDocument {
  pageIds: number[];
}
/** Without ids, or with none in the list, every page is meant. */
export interface OnPagesOrAll extends OnDocument {
  pageIds?: number[];
}

export interface PageOpResult extends OpResult {
  /** The ids of the pages that the change has made, when it has made any. */
  inserted?: number[];
  /** The names of the attached files that belonged only to pages that are gone, and so have gone with them. */
  removedFiles?: string[];
  elapsedMs: number;
}
