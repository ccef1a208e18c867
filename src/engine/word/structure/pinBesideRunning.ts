// Takes out of the flow what stands level with the header or the footer, or beyond them, such as a logo. Text cannot flow
// there: the first would push the page down, and the second would go to a page of its own.
import type { PageLayout, WordBlock } from '../../../shared/word/pageLayout';
import { byTop, middleY } from '../../base/boxes';
import { largest, smallest } from '../../base/numbers';
import { blocksOf, extent, isParagraph, paragraphsIn } from '../measures/blocks';
import { wordsIn } from '../measures/texts';
import { FARTHEST } from './footnotes';
import { removeFrom, runningOn, type RunningParts } from './runningLines';

/** In points. */
const TOLERANCE = 3;
/** Of the page: its foot begins below, where most margins lie. */
const FOOT = 0.9;
/** A line of running text has more. */
const MOST_WORDS_IN_FOOT = 10;

/** Changes the pages. */
export function pinBesideRunning(pages: PageLayout[], running: RunningParts): void {
  pages.forEach((page, index) => {
    const { header = [], footer = [] } = runningOn(index, running);
    const [top, bottom] = [largest(header.flatMap(extent)), smallest(footer.flatMap(extent))];
    if (!page.scanned) pin(page, top, bottom + page.height - running.pageHeight);
  });
}

/**
 * A letter has too few pages for a footer. What stands at its foot would go to a page of its own where Word sets the text longer, so
 * the last paragraph holds it. `body` is the size of most text. Changes the pages.
 */
export function pinFeet(pages: PageLayout[], body: number): void {
  for (const page of pages.filter(({ scanned }) => !scanned)) {
    const foot = footOf(page, body);
    const held = paragraphsIn(foot).map(paragraph => ({ ...paragraph, side: true }));
    const isFoot = held.some(({ rule }) => !rule) && held.every(paragraph => wordsIn(paragraph) <= MOST_WORDS_IN_FOOT);
    if (!isFoot || !foot.every(holdsOnlyText)) continue;
    removeFrom(page, new Set(foot));
    const { blocks, column } = page.bands.at(-1)!;
    const last = blocks.at(-1)!;
    const at = blocks.length - Number(isParagraph(last) && !last.rule);
    column.splice(at, 0, ...held.map(() => column.at(-1)!));
    blocks.splice(at, 0, ...held);
  }
}

const holdsOnlyText = (block: WordBlock): boolean =>
  isParagraph(block) || (block.type === 'table' && !block.ruled && block.cells.every(cell => cell.blocks.every(holdsOnlyText)));

/** What lies below the first gap that parts it from the text. */
function footOf(page: PageLayout, body: number): WordBlock[] {
  const blocks = blocksOf(page).sort(byTop);
  let end = Infinity;
  const at = blocks.findIndex(block => {
    const [top, bottom] = extent(block);
    const size = isParagraph(block) && !block.rule ? block.size : body;
    const isApart = top >= FOOT * page.height && top - end > FARTHEST * size;
    end = end === Infinity ? bottom : Math.max(end, bottom);
    return isApart;
  });
  return at < 0 ? [] : blocks.slice(at);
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
