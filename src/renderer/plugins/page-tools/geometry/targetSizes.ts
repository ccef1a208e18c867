// The size that each page is given when pages are changed to a paper size.
import type { PageInfo } from '../../../../shared/documents';
import type { PageSize } from '../../../../shared/operations/pages';
import type { Orientation } from '../parts/units';

/** The upright pages and the wide ones, in the order in which they first occur. "auto" keeps each page the way it lies. */
export function groupsBySize(
  pages: PageInfo[],
  paper: PageSize,
  orientation: Orientation | 'auto',
): { size: PageSize; pageIds: number[] }[] {
  const [short, long] = [Math.min(...paper), Math.max(...paper)];
  const becomesWide = (page: PageInfo) => (orientation === 'auto' ? page.width > page.height : orientation === 'landscape');
  const byLandscape = Map.groupBy(pages, page => short < long && becomesWide(page));
  return [...byLandscape].map(([isLandscape, group]) => ({
    size: isLandscape ? [long, short] : [short, long],
    pageIds: group.map(page => page.id),
  }));
}
