// How high Word sets each block. What overlapped on the page cannot there, so the text may stand lower than it did; the
// gaps that follow are then made smaller until it is back in its place.
import type { WordBlock, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { height } from '../../base/boxes';
import { neighbours } from '../../base/groups';
import { isNear, largest, sum, toHalfPoints } from '../../base/numbers';
import { isMeasured } from '../fit/LetterWidths';
import { lineSize } from '../layout/paragraphs/lineMeasures';
import { ASCENT, extent, isParagraph } from '../measures/blocks';
import { runsOf } from '../measures/texts';

export interface Stacked<Block = WordBlock> {
  block: Block;
  /** In points. */
  before: number;
}

/** In points: the line of a spacer or of a rule. */
export const HAIRLINE = 1;
/** In text sizes. In a lower line, Word cuts the letters off. */
const LOWEST_LINE = 0.95;
const [LEAST_FACTOR, MOST_FACTOR] = [0.75, 2.5];
/** The letters that the measured families all have: Latin, Greek, Cyrillic and common signs. */
const COMMON_LETTERS = /^[\0-\u052f\u1e00-\u1eff\u2000-\u2122\u2212\u2588\ufb00-\ufb06]*$/;

/** The spacing of the lines, as a multiple of the font's own. Nothing where that would not give the page's distances. */
export function lineFactor(paragraph: WordParagraph): number | undefined {
  const { lines, leading, font, size, lineHeight } = paragraph;
  const isForeseen =
    isMeasured(font) &&
    !holdsPicture(paragraph) &&
    runsOf(paragraph).every(run => isMeasured(run.font) && COMMON_LETTERS.test(run.text));
  const ownHeights = lines.map(({ runs }) => largest(runs.map(run => run.size * run.lineHeight)));
  const factor = leading / (size * lineHeight);
  const isEven = ownHeights.every(own => isNear(own, size * lineHeight, 0.03 * size));
  // Word sets sizes in half points, and the lines follow.
  const rounding = size / Math.max(1, toHalfPoints(size));
  return isForeseen && isEven && factor >= LEAST_FACTOR && factor <= MOST_FACTOR ? factor * rounding : undefined;
}

/** The height of each line, in points. */
export function lineStep({ lines, leading, size }: WordParagraph): number {
  return Math.max(leading, lines.length === 1 ? LOWEST_LINE * lineSize(lines[0]!) : LEAST_FACTOR * size, HAIRLINE);
}

/** A single line shows no leading of its own. It gets no more than is left between `top` and `bottom`. */
export function squeezed<Block extends WordBlock>(block: Block, top: number, bottom = Infinity): Block {
  if (!isParagraph(block) || block.lines.length !== 1) return block;
  const { lines, leading, size, lineHeight } = block;
  if (extent(block)[0] >= top && extent(block)[1] <= bottom) return block;
  const foot = lines[0]!.baseline + (1 - ASCENT) * Math.min(leading, size * lineHeight);
  return { ...block, leading: Math.min(leading, Math.max(LOWEST_LINE * size, Math.min(foot, bottom) - top)) };
}

/** Left to itself, the line of a flat picture would be as high as one of text. The picture stands on its baseline. */
export function flatPictureLine({ bbox }: WordPicture): number | undefined {
  return height(bbox) < 10 ? height(bbox) / ASCENT : undefined;
}

/** Where a block ends that follows what reaches down to `cursor`. */
export function bottomAfter(cursor: number, block: WordBlock): number {
  return Math.max(cursor, extent(block)[0]) + setHeight(block);
}

function setHeight(block: WordBlock): number {
  if (block.type === 'table') return tableHeight(block);
  if (block.type === 'picture') return flatPictureLine(block) ?? height(block.bbox);
  if (block.rule) return HAIRLINE + block.rule.width;
  const step = lineStep(block);
  return sum(
    block.lines.map(({ runs }) => largest([step, ...runs.map(({ shows }) => (shows ? height(shows.picture.bbox) : 0))])),
  );
}

export const holdsPicture = (paragraph: WordParagraph) => runsOf(paragraph).some(({ shows }) => shows);

function tableHeight(table: WordTable): number {
  const rows = neighbours(table.ys).map(([from, to], row) => {
    const cells = table.cells.filter(cell => cell.row === row && cell.rowSpan === 1);
    const needed = cells.map(cell => stackHeight(stacked(cell.blocks, from, to)));
    return Math.max(to - from, largest(needed) + borderAbove(table, row));
  });
  return sum(rows);
}

/** Word adds it to the height that the row states. */
export function borderAbove({ cells }: WordTable, row: number): number {
  return largest([0, ...cells.filter(cell => cell.row === row).map(cell => cell.borders.top?.width ?? 0)]);
}

/** Blocks that follow each other between `top` and `bottom`, each with the space above it. */
export function stacked<Block extends WordBlock>(blocks: Block[], top: number, bottom = Infinity): Stacked<Block>[] {
  let cursor = top;
  return blocks.map(source => {
    const block = squeezed(source, cursor, bottom);
    const before = Math.max(0, extent(block)[0] - cursor);
    cursor = bottomAfter(cursor, block);
    return { block, before };
  });
}

/** Without the space above the first block. */
export function stackHeight(stack: Stacked[]): number {
  return sum(stack.map(({ block, before }, index) => (index ? before : 0) + setHeight(block)));
}
