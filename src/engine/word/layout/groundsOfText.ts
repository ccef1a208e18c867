// Gives cells, paragraphs and words the coloured grounds on which the page shows them, where nothing else has kept these.
import type { Colour, LayoutBand, WordBlock, WordCell, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, meet, middleY, overlapX, sharedArea } from '../../base/boxes';
import { colourGap } from '../../base/colours';
import { area } from '../../base/geometry';
import { groupBy } from '../../base/groups';
import { sum } from '../../base/numbers';
import type { Fill } from '../../drawn/drawing';
import { paragraphsIn } from '../measures/blocks';
import { hasInk } from '../measures/texts';
import { linesIn } from './pageWork';
import { lineSize, withLines } from './paragraphs/lineMeasures';
import { cutAround } from './paragraphs/runCuts';

/** Of its area. */
const MOST_OF_CELL = 0.6;
/** In text sizes: the ground of single words is no higher. */
const HIGHEST_OF_WORDS = 2.5;
/** Of each channel. */
const ALIKE = 0.1;

/** Some programs paint the ground of a cell in pieces. */
export function withGrounds(bands: LayoutBand[], fills: Fill[]): LayoutBand[] {
  // Pieces of one colour are taken together, so that their areas add up for a cell. Each block
  // then passes through the colours in turn, and a cell that one colour has filled is not filled
  // again by the next.
  const alike = groupBy(fills, ({ color }) => color.join());
  return fills.length
    ? bands.map(band => ({ ...band, blocks: band.blocks.map(block => alike.reduce(withGround, block)) }))
    : bands;
}

function withGround(block: WordBlock, fills: Fill[]): WordBlock {
  if (block.type === 'picture') return block;
  if (block.type === 'paragraph') return fills.reduce(onGround, block);
  const near = fills.filter(({ rect }) => meet(rect, block.bbox));
  if (!near.length) return block;
  // The caller hands over one colour at a time, so the first fill speaks for all of them.
  const { color } = near[0]!;
  const cells = block.cells.map((cell): WordCell => {
    // A fill that the cell already has stays. Where the cell as a whole gets none, its blocks are
    // looked at one by one, nested tables too.
    const isWhole = !cell.fill && standsOn(cell, near);
    const blocks = cell.blocks.map(own => (isWhole ? withoutShading(own, color) : withGround(own, near)));
    return { ...cell, blocks, ...(isWhole && { fill: color }) };
  });
  return { ...block, cells };
}

/**
 * The shared areas are summed: a cell of 100 by 20 needs 1200, which two strips of 100 by 7 reach
 * with 1400. A cell without lines is decided by area alone.
 */
function standsOn({ bbox, blocks }: WordCell, fills: Fill[]): boolean {
  const isOnOne = (line: WordLine) => fills.some(({ rect }) => holdsCentre(rect, line.bbox));
  return (
    sum(fills.map(({ rect }) => sharedArea(rect, bbox))) >= MOST_OF_CELL * area(bbox) &&
    linesIn(paragraphsIn(blocks)).every(isOnOne)
  );
}

function onGround(paragraph: WordParagraph, { rect, color }: Fill): WordParagraph {
  const { lines, turned, side } = paragraph;
  const isOn = ({ bbox }: WordLine) => middleY(bbox) > rect[1] && middleY(bbox) < rect[3] && overlapX(bbox, rect) > 0;
  if (turned || side || !lines.some(isOn)) return paragraph;
  // Each line is tested as a flat strip at its middle height, so letters may stick out above or
  // below the fill, but not sideways. A later fill that also holds every line replaces this
  // ground.
  if (lines.every(line => isOn(line) && holds(rect, [line.bbox[0], middleY(line.bbox), line.bbox[2], middleY(line.bbox)], 1)))
    return { ...withoutShading(paragraph, color), ground: { bbox: rect, color } };
  return withLines(paragraph, line => {
    // At a text size of 10, a fill up to 25 high can shade words; a higher one leaves the line as
    // it was.
    if (!isOn(line) || height(rect) > HIGHEST_OF_WORDS * lineSize(line)) return line;
    const { cut, within } = cutAround(line, rect[0], rect[2]);
    // Runs are matched by identity, so those in "within" must be the very objects of the cut line.
    return { ...cut, runs: cut.runs.map(run => (within.includes(run) && hasInk(run) ? { ...run, shading: color } : run)) };
  });
}

/** Light words have got a ground of their own. */
function withoutShading<Block extends WordBlock>(block: Block, ground: Colour): Block {
  if (block.type !== 'paragraph') return block;
  // A shading within 0.1 of the ground would hardly show on it and is dropped.
  const isSeen = (shading?: Colour) => shading !== undefined && colourGap(shading, ground) > ALIKE;
  return withLines(block, line => ({
    ...line,
    runs: line.runs.map(run => ({ ...run, shading: isSeen(run.shading) ? run.shading : undefined })),
  })) as Block;
}
