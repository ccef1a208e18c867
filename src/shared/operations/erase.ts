// Arguments and result of the eraser for logos and stamps.
import type { OpResult } from '../documents';
import type { Rect } from '../pageSpaces';
import type { OnPage } from './core';

export interface EraseRequest extends OnPage {
  /** Its corners may come in either order. */
  rect: Rect<'shown'>;
  /** "all" is every page of the same size. */
  scope: 'page' | 'all';
}

export interface EraseReport extends OpResult {
  /** Pages that look different inside the box. */
  erasedPages: number;
  /** Pages of another size, and blocked ones. */
  skippedPages: number;
  /** The indexes of the blocked ones of the same size. */
  blockedPages: number[];
  /** The indexes of those that show something else in the box, or nothing. They stay as they are. */
  otherPages: number[];
  removedAnnotations: number;
}

export interface EraseOperations {
  'erase.area'(args: EraseRequest): EraseReport;
}
