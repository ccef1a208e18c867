// Finds the user's place again in a new list of search hits.
import type { PageInfo } from '../../shared/documents';
import type { SearchHit } from '../../shared/operations/core';

/** At the hit with this index; or between it and the one before, where the hit that the user was at is gone. */
export interface Place {
  index: number;
  isBetween: boolean;
}

/** In points. Smaller moves come of rounding. */
const SAME_SPOT = 1;

/** `stood` is the hit that the user was at last, and `former` the place in the former list, the `before`. */
export function placeAmongHits(
  hits: SearchHit[],
  stood: SearchHit,
  before: SearchHit[],
  former: Place,
  pages: PageInfo[],
): Place {
  // The page may have been moved since, or deleted.
  const page = pages.find(({ id }) => id === stood.pageId);
  const next = hits.findIndex(hit => hit.pageIndex >= (page ?? { index: stood.pageIndex }).index);
  const first = next < 0 ? hits.length : next;
  const isOnPage = (hit: SearchHit) => hit.pageId === stood.pageId;
  const here = hits.filter(isOnPage);
  const same = here.findIndex(hit => isSameSpot(hit, stood));
  if (same >= 0) return { index: first + same, isBetween: false };

  const rank = before.slice(0, former.index).filter(isOnPage).length;
  const hasMoved = before[former.index] === stood && here.length >= before.filter(isOnPage).length;
  if (hasMoved) return { index: first + rank, isBetween: false };

  const earlier = before.filter(isOnPage).slice(0, rank);
  const passed = here.findLastIndex(hit => earlier.some(other => isSameSpot(hit, other)));
  return { index: first + passed + 1, isBetween: true };
}

function isSameSpot(a: SearchHit, b: SearchHit): boolean {
  const [ax = 0, ay = 0] = a.quads[0] ?? [];
  const [bx = 0, by = 0] = b.quads[0] ?? [];
  return Math.hypot(ax - bx, ay - by) <= SAME_SPOT;
}
