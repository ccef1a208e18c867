// The size that each page is given when pages are changed to a paper size.
import type { PageInfo } from '../../../../shared/documents';
import type { PageSize } from '../../../../shared/operations/pages';
import type { Orientation } from '../parts/units';

/** By page id. "auto" keeps each page the way it lies. */
export function targetSizes(pages: PageInfo[], paper: PageSize, orientation: Orientation | 'auto'): Record<number, PageSize> {
  const [short, long] = [Math.min(...paper), Math.max(...paper)];
  const becomesWide = (page: PageInfo) => (orientation === 'auto' ? page.width > page.height : orientation === 'landscape');
  return Object.fromEntries(pages.map(page => [page.id, becomesWide(page) ? [long, short] : [short, long]]));
}
