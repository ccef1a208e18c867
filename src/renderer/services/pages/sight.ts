// What a person can see of a document's pages in the lists that are on the screen: the grid and the strip.
import type { Dispose } from '../../host/types';

interface ListInSight {
  docId: string;
  /** False while the list is hidden, and for a tile that is scrolled out of it. */
  sees(pageId: number): boolean;
  show(pageId: number): void;
}

const lists = new Set<ListInSight>();

export function addListInSight(list: ListInSight): Dispose {
  lists.add(list);
  return () => lists.delete(list);
}

/** Whether a list shows at least one of the pages. */
export function isInSight(docId: string, pageIds: number[]): boolean {
  return [...lists].some(list => list.docId === docId && pageIds.some(list.sees));
}

/** Scrolls to the first of the pages, unless one of them is seen already. */
export function bringIntoSight(docId: string, pageIds: number[]): void {
  if (!pageIds.length || isInSight(docId, pageIds)) return;
  for (const list of lists) if (list.docId === docId) list.show(pageIds[0]!);
}
