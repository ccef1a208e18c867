// Where an image lies on its page.
import { clamp } from '../../shared/clamp';
import type { ImagesToPdfRequest } from '../../shared/operations/export';
import { PAPER } from '../../shared/paperSizes';

type Size = [width: number, height: number];

const PAGE_SIZES: Record<ImagesToPdfRequest['pageSize'], Size | undefined> = {
  fit: undefined,
  a4: PAPER.A4,
  letter: PAPER.Letter,
};
const WIDEST_MARGIN = 144;

export interface Placement {
  page: Size;
  scale: number;
  /** Of the image's lower left corner, from the page's. */
  offset: [x: number, y: number];
}

/** Centred, and never enlarged. A wide image turns the paper. */
export function placeImage([width, height]: Size, pageSize: ImagesToPdfRequest['pageSize'], margin: number): Placement {
  const paper = PAGE_SIZES[pageSize];
  if (!paper) return { page: [width, height], scale: 1, offset: [0, 0] };
  const page: Size = width > height ? [paper[1], paper[0]] : paper;
  const margins = 2 * clamp(margin || 0, 0, WIDEST_MARGIN);
  const scale = Math.min(1, (page[0] - margins) / width, (page[1] - margins) / height);
  return { page, scale, offset: [(page[0] - scale * width) / 2, (page[1] - scale * height) / 2] };
}
