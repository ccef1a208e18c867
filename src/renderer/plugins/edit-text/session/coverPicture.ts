// The picture that hides a paragraph while its editor is open: the same piece of the page, without it.
import { clamp } from '../../../../shared/clamp';
import type { Rect } from '../../../../shared/pageSpaces';
import { pageSize } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { tabFor } from '../../../state/store';
import { CSS_DPI } from '../../../viewer/layout/rows';

export interface CoverPicture {
  address: string;
  area: Rect<'shown'>;
}

/** In points: letters reach a little beyond their boxes. */
const MARGIN = 2;
/** More would keep the caret waiting. */
const MOST_PIXELS = 500_000;

/** What to ask of the engine. As sharp as the page, so that rules, pictures and neighbours inside the box don't blur. */
export function coverRequest(page: PageGeometry, [x0, y0, x1, y1]: Rect<'shown'>): { area: Rect<'shown'>; scale: number } {
  const [width, height] = pageSize(page);
  const [left, top] = [clamp(x0 - MARGIN, 0, width - 1), clamp(y0 - MARGIN, 0, height - 1)];
  const [right, bottom] = [clamp(x1 + MARGIN, left + 1, width), clamp(y1 + MARGIN, top + 1, height)];
  const onScreen = (tabFor(page.docId)?.zoom ?? 1) * CSS_DPI * devicePixelRatio;
  const affordable = Math.sqrt(MOST_PIXELS / ((right - left) * (bottom - top)));
  return { area: [left, top, right, bottom], scale: Math.min(onScreen, affordable) };
}
