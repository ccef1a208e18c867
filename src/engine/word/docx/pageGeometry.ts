// The size, margins and border of a run of like pages, taken from how far their content reaches.
import { clamp } from '../../../shared/clamp';
import type { Border, PageFrame, PageLayout, WordBlock } from '../../../shared/word/pageLayout';
import { isNear, largest, smallest } from '../../base/numbers';
import { blocksOf, extent, noteParagraphsOf, isParagraph, paragraphsInCells, picturesIn } from '../measures/blocks';

/** In points. */
export interface Sides {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface SectionGeometry {
  width: number;
  height: number;
  margins: Sides;
  /** From the bottom edge: what a footer or a border may take without crowding the text. */
  freeFoot: number;
  /** `space` lies between the border and the text. */
  frame?: { border: Border; space: Sides };
}

/** Left free below the lowest content, for text that Word sets a little longer. */
export const SLACK = { least: 12, wanted: 36 };
/** What printers leave blank. */
const PRINTABLE_MARGIN = 18;
const LEAST_ROOM = 144;
/** The widest that Word allows. */
const MOST_BORDER_SPACE = 31;

/** No text begins above `highest`. */
export function geometryOf(pages: PageLayout[], highest: number): SectionGeometry {
  const { width, height, frame } = pages[0]!;
  const geometry = { width, height, ...marginsOf(pages, highest) };
  const hasSameFrame = (page: PageLayout) => page.frame?.rect.every((edge, side) => isNear(edge, frame!.rect[side]!, 2));
  return frame && pages.every(hasSameFrame) ? framed(geometry, frame) : geometry;
}

function marginsOf(pages: PageLayout[], highest: number): Pick<SectionGeometry, 'margins' | 'freeFoot'> {
  const { width, height } = pages[0]!;
  const isPinned = (block: WordBlock) => isParagraph(block) && block.side === true;
  const all = pages.flatMap(page => (page.scanned ? [] : [...blocksOf(page), ...noteParagraphsOf(page)]));
  const blocks = all.filter(block => !(block.type === 'picture' && block.float) && !isPinned(block));
  if (!blocks.length) {
    const usual = Math.min(72, width / 4, height / 4);
    return { margins: { left: usual, right: usual, top: usual, bottom: usual }, freeFoot: height };
  }
  const [xs, ys] = [blocks.flatMap(edgesOf), blocks.flatMap(extent)];
  // A logo beside a letter's head may reach into the margin, where no text should.
  const texts = blocks.flatMap(textEdgesOf);
  const left = clamp(smallest(xs) - 0.5, 0, width - LEAST_ROOM);
  const top = clamp(Math.max(smallest(ys) - 0.5, highest), 0, height - LEAST_ROOM);
  const lowest = largest(ys);
  const below = height - lowest;
  // Footnotes can't be set where a pinned page number stands.
  const pinned = all.filter(block => isPinned(block) && block.bbox[1] >= lowest).map(({ bbox }) => height - bbox[1]);
  const bottom = clamp(PRINTABLE_MARGIN, below - SLACK.wanted, below - SLACK.least);
  const margins = {
    left,
    right: clamp(width - largest(texts.length ? texts : xs) - 0.5, 0, width - left - LEAST_ROOM),
    top,
    bottom: clamp(largest([Math.min(bottom, Math.max(top, 54)), ...pinned]), 0, height - top - 72),
  };
  return { margins, freeFoot: below - SLACK.least };
}

function textEdgesOf(block: WordBlock): number[] {
  const holdsPicture = block.type === 'table' && !block.ruled && picturesIn([block]).length > 0;
  return holdsPicture ? paragraphsInCells(block).flatMap(edgesOf) : edgesOf(block);
}

function edgesOf(block: WordBlock): number[] {
  const ends = ({ bbox }: Pick<WordBlock, 'bbox'>) => [bbox[0], bbox[2]];
  if (isParagraph(block) && block.lines.length) return [...block.lines.flatMap(ends), ...(block.marker ? [block.marker.x] : [])];
  return block.type === 'table' && block.box ? block.cells.flatMap(cell => cell.blocks.flatMap(ends)) : ends(block);
}

function framed(
  { width, height, margins, freeFoot }: SectionGeometry,
  { rect: [x0, y0, x1, y1], border }: PageFrame,
): SectionGeometry {
  const allowed = (space: number) => clamp(space, 0, MOST_BORDER_SPACE);
  const space = {
    left: allowed(margins.left - x0),
    right: allowed(x1 - width + margins.right),
    top: allowed(margins.top - y0),
    bottom: 4,
  };
  const inside = {
    left: x0 + space.left,
    right: width - x1 + space.right,
    top: y0 + space.top,
    bottom: clamp(height - y1 + space.bottom, 0, freeFoot),
  };
  return { width, height, margins: inside, freeFoot, frame: { border, space } };
}
