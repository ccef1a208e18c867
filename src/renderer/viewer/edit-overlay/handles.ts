// The eight handles of a frame: where they stand, and which side of the page's box each of them moves.
import type { CSSProperties } from 'react';
import type { Rect } from '../../../shared/pageSpaces';
import { transformPoint, transformRect, type ResizeHandle } from '../../geometry';
import type { PageGeometry } from '../../host/types';

/** Clockwise. */
export const handles: readonly ResizeHandle[] = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'];
const SAME_PLACE = 0.01;

/** From 0 to 1, across and down the frame. */
function sharesOf(handle: ResizeHandle): [x: number, y: number] {
  const share = (low: string, high: string) => (handle.includes(low) ? 0 : handle.includes(high) ? 1 : 0.5);
  return [share('w', 'e'), share('n', 's')];
}

/** Handles are named as the page is shown; on a turned page they move another side of the box in page space. */
export function userHandle(page: PageGeometry, box: Rect<'page'>, handle: ResizeHandle): ResizeHandle {
  // A hairline has both of its sides in one place, so the question is put to a box with some room.
  const roomy: Rect<'page'> = [box[0], box[1], box[2] + 1, box[3] + 1];
  const [left, top, right, bottom] = transformRect(page.pageToView, roomy);
  const [across, down] = sharesOf(handle);
  const [x, y] = transformPoint(page.viewToPage, [left + across * (right - left), top + down * (bottom - top)]);
  const isAt = (value: number, edge: number) => Math.abs(value - edge) <= SAME_PLACE;
  const vertical = isAt(y, roomy[1]) ? 'n' : isAt(y, roomy[3]) ? 's' : '';
  const horizontal = isAt(x, roomy[0]) ? 'w' : isAt(x, roomy[2]) ? 'e' : '';
  return (vertical + horizontal) as ResizeHandle;
}

/** Pointers are not turned with the view, so each handle takes that of the place where it is seen. */
export function handleStyle({ viewRotation = 0 }: PageGeometry, handle: ResizeHandle): CSSProperties {
  const [across, down] = sharesOf(handle);
  const seenAs = handles[(handles.indexOf(handle) + viewRotation / 45) % handles.length];
  return { left: `${across * 100}%`, top: `${down * 100}%`, cursor: `${seenAs}-resize` };
}
