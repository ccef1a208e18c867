// Arguments and results of the operations on bookmarks.
import type { OpResult } from '../documents';
import type { OnDocument } from './core';

/** One bookmark, as the engine answers it and as the window sends it back. */
export interface OutlineNode {
  /** Its object number. None for a new bookmark, and for one that is not an object of its own. */
  key?: number;
  id: string;
  title: string;
  pageIndex: number | null;
  /** Only for a link that leaves the document. */
  uri?: string;
  open: boolean;
  children: OutlineNode[];
  /** Only on a new bookmark: the page that it leads to, and how many points below the top of that page as shown. */
  pageId?: number;
  top?: number;
}

export interface OutlineOperations {
  'outline.get'(args: OnDocument): OutlineNode[];
  /** The tree takes the place of the one that `outline.get` answers now: what it lacks of that one is deleted. */
  'outline.set'(args: OnDocument & { tree: OutlineNode[]; label?: string }): OpResult;
}
