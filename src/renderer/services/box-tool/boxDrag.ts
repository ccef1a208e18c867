// Dragging a box over a page: what a press, a move and a release do.
import type { Point, Rect } from '../../../shared/pageSpaces';
import { transformRect } from '../../geometry';
import type { PageGeometry } from '../../host/types';

/** In points. A smaller box is a click. */
const SMALLEST_SIDE = 3;

export interface Box {
  page: PageGeometry;
  start: Point<'page'>;
  end: Point<'page'>;
}

/** A box that is `drawn` has been let go, and is large enough to be used. */
export type BoxDrag = { kind: 'idle' } | ({ kind: 'dragging' | 'drawn' } & Box);

export const IDLE: BoxDrag = { kind: 'idle' };

export const liesOn = ({ page: own }: Box, page: PageGeometry) => own.docId === page.docId && own.pageId === page.pageId;

export function pressed(drag: BoxDrag, page: PageGeometry, point: Point<'page'>): BoxDrag {
  return drag.kind === 'drawn' ? drag : { kind: 'dragging', page, start: point, end: point };
}

export function moved(drag: BoxDrag, page: PageGeometry, end: Point<'page'>): BoxDrag {
  return drag.kind === 'dragging' && liesOn(drag, page) ? { ...drag, end } : drag;
}

export function released(drag: BoxDrag, page: PageGeometry, end: Point<'page'>): BoxDrag {
  if (drag.kind !== 'dragging') return drag;
  const isLargeEnough = [0, 1].every(axis => Math.abs(end[axis]! - drag.start[axis]!) >= SMALLEST_SIDE);
  return liesOn(drag, page) && isLargeEnough ? { ...drag, kind: 'drawn', end } : IDLE;
}

export function shownRect({ page, start, end }: Box): Rect<'shown'> {
  return transformRect(page.pageToView, [start[0], start[1], end[0], end[1]]);
}
