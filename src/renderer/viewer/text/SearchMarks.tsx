// Marks the search hits of one page.
import { memo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { SearchHit } from '../../../shared/operations/core';
import { pageSize } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { useApp } from '../../state/store';
import { quadBounds } from '../quadBounds';

const NONE: SearchHit[] = [];
const hitsByPage = new WeakMap<SearchHit[], Map<number, SearchHit[]>>();

/** A list may hold 100,000 hits, so it is gone through once for all pages. */
function hitsOfPage(hits: SearchHit[], pageId: number): SearchHit[] {
  if (!hits.length) return NONE;
  if (!hitsByPage.has(hits))
    hitsByPage.set(
      hits,
      Map.groupBy(hits, hit => hit.pageId),
    );
  return hitsByPage.get(hits)!.get(pageId) ?? NONE;
}

export const SearchMarks = memo(function SearchMarks({ page }: { page: PageGeometry }) {
  const hits = useApp(useShallow(state => hitsOfPage(state.hits, page.pageId)));
  const current = useApp(state => hits.indexOf(state.hits[state.hitIndex]!));
  if (!hits.length) return null;
  const boxes = hits.flatMap((hit, index) => hit.quads.map(quad => ({ box: quadBounds(quad), isCurrent: index === current })));
  return (
    <svg className="page-marks" viewBox={`0 0 ${pageSize(page).join(' ')}`} aria-hidden>
      {boxes.map(({ box: [x0, y0, x1, y1], isCurrent }, index) => (
        <rect key={index} className="hit" aria-current={isCurrent} x={x0} y={y0} width={x1 - x0} height={y1 - y0} rx={1} />
      ))}
    </svg>
  );
});
