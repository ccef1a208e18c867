// Takes out of the flow what stands level with the header or the footer, or beyond them, such as a logo. Text cannot flow
// there: the first would push the page down, and the second would go to a page of its own.
import type { PageLayout, WordBlock } from '../../../shared/word/pageLayout';
import { extent, isParagraph } from '../measures/blocks';
import { middleY } from '../measures/boxes';
import { largest, smallest } from '../measures/numbers';
import { runningOn, type RunningParts } from './runningLines';

/** In points. */
const TOLERANCE = 3;

/** Changes the pages. */
export function pinBesideRunning(pages: PageLayout[], running: RunningParts): void {
  pages.forEach((page, index) => {
    const { header = [], footer = [] } = runningOn(index, running);
    const [top, bottom] = [largest(header.flatMap(extent)), smallest(footer.flatMap(extent))];
    if (!page.scanned) pin(page, top, bottom + page.height - running.pageHeight);
  });
}

function pin(page: PageLayout, top: number, bottom: number): void {
  function isOutside({ type, bbox }: WordBlock): boolean {
    return type === 'paragraph'
      ? middleY(bbox) < top || middleY(bbox) > bottom
      : bbox[1] < top - TOLERANCE || bbox[3] > bottom - TOLERANCE;
  }

  /** Answers what stays in the band. */
  function pinned(block: WordBlock): WordBlock[] {
    if (isParagraph(block)) return [{ ...block, side: true }];
    if (block.type === 'table') return block.cells.flatMap(cell => cell.blocks.flatMap(pinned));
    page.overlays = [...(page.overlays ?? []), { ...block, behind: true }];
    return [];
  }

  for (const band of page.bands) {
    const parts = band.blocks.map(block => (isOutside(block) && canBePinned(block) ? pinned(block) : [block]));
    band.column = parts.flatMap((blocks, index) => blocks.map(() => band.column[index]!));
    band.blocks = parts.flat();
  }
  page.bands = page.bands.filter(band => band.blocks.length);
}

/** A table may go only where it does no more than hold a row of things side by side. */
function canBePinned(block: WordBlock): boolean {
  if (block.type === 'picture') return !block.float;
  if (isParagraph(block)) return !block.rule;
  return (
    !block.ruled && block.ys.length === 2 && block.cells.every(cell => cell.blocks.length <= 3 && cell.blocks.every(canBePinned))
  );
}
