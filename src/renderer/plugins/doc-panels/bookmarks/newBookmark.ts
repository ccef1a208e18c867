// The bookmark for what the reader is looking at.
import type { OutlineNode } from '../../../../shared/operations/outline';
import { tabFor } from '../../../state/store';
import { shareAboveView } from '../../../viewer/pageElements';

/** The id of a bookmark that the document does not hold yet. */
export const NEW_ID = 'new-bookmark';
export const UNTITLED = 'Untitled bookmark';

/** None once the document is closed. */
export function newBookmark(docId: string): OutlineNode | undefined {
  const tab = tabFor(docId);
  const page = tab?.info.pages[tab.page];
  if (!page) return undefined;
  return {
    id: NEW_ID,
    title: `Page ${page.label || page.index + 1}`,
    pageIndex: page.index,
    pageId: page.id,
    top: viewTop(docId, page.index),
    open: false,
    children: [],
  };
}

/** Where the visible part of a page begins, in points from its top. In a rotated view that is no edge of the page, so 0. */
function viewTop(docId: string, pageIndex: number): number {
  const tab = tabFor(docId);
  const page = tab?.info.pages[pageIndex];
  if (!page || tab.rotation !== 0) return 0;
  return Math.round(shareAboveView(docId, pageIndex) * page.height);
}
