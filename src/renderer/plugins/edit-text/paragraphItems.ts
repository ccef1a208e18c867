// A page's paragraphs as selection items, and which of them lies under a point.
import type { Point } from '../../../shared/pageSpaces';
import type { Paragraph } from '../../../shared/text/paragraphs';
import { contains, inverse, pRectToU, transformPoint, uToP } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';

export const PROVIDER = 'edit-text.paragraphs';
/** The id of the item that stands for a box while it is being written, so that the inspector shows its style. */
export const NEW_BOX = 'new';

export interface ParagraphItem extends SelectionItem {
  data: Paragraph;
}

export function paragraphItems(page: PageGeometry, paragraphs: Paragraph[]): ParagraphItem[] {
  const { docId, pageId } = page;
  return paragraphs.map(paragraph => ({
    id: paragraph.id,
    providerId: PROVIDER,
    kind: 'text',
    docId,
    pageId,
    bounds: pRectToU(page, paragraph.bbox),
    label: paragraph.text,
    isBeside: point => isInGap(paragraph, uToP(page, point)),
    data: paragraph,
  }));
}

/** Where text flows around a figure, the lines that reach so far to the side lie above and below it. */
function isInGap({ lines, leading, layoutToPage }: Paragraph, point: Point<'shown'>): boolean {
  const [x, y] = transformPoint(inverse(layoutToPage), point);
  const reaching = lines.filter(({ layoutBBox: [left, , right] }) => left <= x && x <= right);
  return reaching.every(({ layoutBBox: [, top, , bottom] }) => Math.max(top - y, y - bottom) > Math.max(leading, bottom - top));
}

/** Our own boxes lie close around their letters, and take a click that just misses them. */
export function hitParagraph(items: ParagraphItem[], point: Point<'page'>): ParagraphItem | null {
  const isNear = ({ data, bounds: [x0, y0, x1, y1] }: ParagraphItem) =>
    data.boxTag !== undefined && contains<'page'>([x0 - 2, y0 - 2, x1 + 2, y1 + 4], point);
  const hits = items.filter(item => contains(item.bounds, point));
  const meant = hits.filter(item => !item.isBeside?.(point));
  return likeliest(meant.length ? meant : hits) ?? items.findLast(isNear) ?? null;
}

/** The last one, but not a watermark over other text: the frame of tilted or much larger letters is mostly empty. */
function likeliest(hits: ParagraphItem[]): ParagraphItem | undefined {
  const level = hits.filter(({ data }) => !data.turned);
  const smallest = Math.min(...level.map(({ data }) => data.dominantStyle.size));
  return level.findLast(({ data }) => data.dominantStyle.size < 2 * smallest) ?? hits.at(-1);
}
