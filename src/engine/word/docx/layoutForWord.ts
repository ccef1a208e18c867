// Chooses how a page is laid out: so that its text flows, or, where Word would tear a form apart that way, line by line in its place.
import type { PageLayout, WordBlock, WordTable } from '../../../shared/word/pageLayout';
import { meet } from '../../base/boxes';
import { layoutInPlace } from '../layout/layoutInPlace';
import { layoutPage } from '../layout/layoutPage';
import { blocksOf, paragraphsOf } from '../measures/blocks';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';
import { withMovedLinesTold } from './movedLines';

/** Of a page's lines. */
const MOST_TORN = 0.05;
/** Lines that slipped by chance. */
const FEWEST_TORN = 3;
/** In points. */
const LEAST_OVERLAP = 3;

export function layoutForWord(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout {
  const page = withMovedLinesTold(layoutPage(primitives, index, tools));
  return (isTorn(page) && layoutInPlace(primitives, index, tools)) || page;
}

/** Tables that overlap can't in Word: the boxes of one would stand below the text that belongs in them. */
function isTorn({ readOtherwise = 0, ...page }: PageLayout): boolean {
  const grids = blocksOf(page).filter(isGrid);
  const overlap = (a: WordTable, index: number) => grids.slice(index + 1).some(b => meet(a.bbox, b.bbox, -LEAST_OVERLAP));
  const lines = paragraphsOf(page).flatMap(paragraph => paragraph.lines);
  return grids.length > 0 && (grids.some(overlap) || readOtherwise >= Math.max(FEWEST_TORN, MOST_TORN * lines.length));
}

const isGrid = (block: WordBlock): block is WordTable => block.type === 'table' && block.ruled;
