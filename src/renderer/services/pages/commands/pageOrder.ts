// Where moved pages land. Gap 0 lies before the first page, and the page count behind the last.
import { clamp } from '../../../../shared/clamp';
import type { PageInfo } from '../../../../shared/documents';
import { indicesOf } from '../selection';

/** The ids of all pages, the moved ones gathered at the gap in their page order. Null when the order stays. */
export function orderAfterMove(pages: PageInfo[], ids: number[], before: number): number[] | null {
  const chosen = new Set(ids);
  const current = pages.map(page => page.id);
  const staying = (part: number[]) => part.filter(id => !chosen.has(id));
  const order = [
    ...staying(current.slice(0, before)),
    ...current.filter(id => chosen.has(id)),
    ...staying(current.slice(before)),
  ];
  return order.every((id, index) => id === current[index]) ? null : order;
}

/** The gap that takes the pages `delta` places on. Null when they cannot move that way. */
export function nudgeGap(pages: PageInfo[], ids: number[], delta: number): number | null {
  const indices = indicesOf(pages, ids);
  if (!indices.length) return null;
  const edge = delta < 0 ? indices[0]! : indices.at(-1)! + 1;
  const gap = clamp(edge + delta, 0, pages.length);
  return orderAfterMove(pages, ids, gap) ? gap : null;
}
