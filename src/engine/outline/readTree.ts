// The bookmarks as the window gets them.
import type { PDFDocument } from 'mupdf';
import type { OutlineNode } from '../../shared/operations/outline';
import { targetFinder } from './targets';
import { walkOutline, type Chain } from './walkOutline';

/**
 * Walks the outline once and turns the items it read into plain nodes, level by level, with one
 * finder resolving their targets; siblings that the walk left unread do not appear.
 */
export function readTree(pdf: PDFDocument): OutlineNode[] {
  const targetOf = targetFinder(pdf);
  const nodesOf = (chain: Chain): OutlineNode[] =>
    chain.items.map(({ id, key, object, title, open, children }) => ({
      ...(key !== undefined && { key }),
      id,
      title,
      ...targetOf(object),
      open,
      children: nodesOf(children),
    }));
  return nodesOf(walkOutline(pdf));
}
