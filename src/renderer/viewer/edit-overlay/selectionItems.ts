// Questions about selected items, and how they are found again after a change has given everything on the page a new id.
import type { OnPage } from '../../../shared/operations/core';
import type { Matrix, Rect } from '../../../shared/pageSpaces';
import { bounds, transformRect } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { isInSight } from '../pageElements';

export function itemKey({ providerId, id }: SelectionItem): string {
  return `${providerId} ${id}`;
}

export function pageKey({ docId, pageId }: OnPage): string {
  return `${docId}:${pageId}`;
}

export function isOnPage(item: OnPage, page: OnPage): boolean {
  return item.pageId === page.pageId && item.docId === page.docId;
}

export function boundsOf(items: SelectionItem[]): Rect<'page'> {
  return bounds(items.map(item => item.bounds));
}

/** Who has scrolled away from what is selected means the page with the arrows. `surface` covers the page. */
export function isAnyInSight(surface: Element, page: PageGeometry, items: SelectionItem[]): boolean {
  return items.some(item => isInSight(surface, page, transformRect(page.pageToView, item.bounds)));
}

export function transformItem(item: SelectionItem, matrix: Matrix<'page'>): SelectionItem {
  return { ...item, bounds: transformRect(matrix, item.bounds) };
}

/** By the id that an item had: what an edit says that it has become. */
export type NewIds = Record<string, string[]>;

/**
 * For each item, the one of `fresh` with its id, or with the one that it has got; else the topmost of its kind in its place.
 * Those that are gone drop out, and so does text that has become one with its neighbours: the next step would take them along.
 */
export function findAgain<Item extends SelectionItem>(items: SelectionItem[], fresh: Item[], newIds: NewIds = {}): Item[] {
  const byKey = new Map(fresh.map(item => [itemKey(item), item]));
  const byId = (item: SelectionItem) =>
    byKey.get(itemKey(item)) ?? byKey.get(itemKey({ ...item, id: newIds[item.id]?.[0] ?? item.id }));
  const free = new Set(fresh);
  for (const item of items) free.delete(byId(item)!);
  return items.flatMap(item => {
    const found = byId(item) ?? inPlaceOf(item, free);
    if (found) free.delete(found);
    return found ?? [];
  });
}

function inPlaceOf<Item extends SelectionItem>(item: SelectionItem, others: Iterable<Item>): Item | undefined {
  const [x0, y0, x1, y1] = item.bounds;
  // The box of what was turned or set anew is only near the box that was expected.
  let least = 1 + Math.min(x1 - x0, y1 - y0) / 2;
  let nearest: Item | undefined;
  for (const other of others) {
    if (other.kind !== item.kind || other.providerId !== item.providerId || wordsOf(other) !== wordsOf(item)) continue;
    const box = other.bounds;
    const distance = Math.abs(box[0] - x0) + Math.abs(box[1] - y0) + Math.abs(box[2] - x1) + Math.abs(box[3] - y1);
    if (distance <= least) [least, nearest] = [distance, other];
  }
  return nearest;
}

const wordsOf = ({ label }: SelectionItem) => label?.replace(/\s/g, '');
