// Finds the user's place again in a new list of search hits.
import type { PageInfo } from '../../shared/documents';
import type { SearchHit } from '../../shared/operations/core';

/** The index of the hit that lies the fewest pages from `former`, and there closest to its spot. */
export function nearestHit(hits: SearchHit[], former: SearchHit, pages: PageInfo[]): number {
  // Its page may have been moved since, or deleted.
  const pageIndex = pages.find(page => page.id === former.pageId)?.index ?? former.pageIndex;
  let best = { index: 0, pages: Infinity, distance: Infinity };
  hits.forEach((hit, index) => {
    const pagesAway = Math.abs(hit.pageIndex - pageIndex);
    if (pagesAway > best.pages) return;
    const distance = distanceBetween(hit, former);
    if (pagesAway < best.pages || distance < best.distance) best = { index, pages: pagesAway, distance };
  });
  return best.index;
}

function distanceBetween(a: SearchHit, b: SearchHit): number {
  const [ax = 0, ay = 0] = a.quads[0] ?? [];
  const [bx = 0, by = 0] = b.quads[0] ?? [];
  return Math.hypot(ax - bx, ay - by);
}
