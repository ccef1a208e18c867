// How high Word sets each block. What overlapped on the page cannot there, so the text may stand lower than it did; the
// gaps that follow are then made smaller until it is back in its place.
import { clamp } from '../../../shared/clamp';
import type { WordBlock, WordCell, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { ASCENT, extent, isParagraph } from '../measures/blocks';
import { height } from '../measures/boxes';
import { neighbours } from '../measures/groups';
import { largest, median, sum } from '../measures/numbers';

export interface Insets {
  side: number;
  top: number;
}

/** In points: the line of a spacer or of a rule. */
export const HAIRLINE = 1;

/** The spacing of the lines, as a multiple of the font's own. */
export function lineFactor({ leading, size, lineHeight }: WordParagraph): number {
  return size * lineHeight > 0 ? clamp(leading / (size * lineHeight), 0.75, 2.5) : 1;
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
  const ownHeight = (runs: WordParagraph['lines'][number]['runs']) => largest(runs.map(run => run.size * run.lineHeight));
  return lineFactor(block) * sum(block.lines.map(({ runs }) => ownHeight(runs)));
}

function tableHeight(table: WordTable): number {
  const { top } = insetsOf(table);
  const needed = ({ blocks, rowSpan }: WordCell) => (rowSpan > 1 ? 0 : top + stackHeight(blocks));
  const rows = neighbours(table.ys).map(([from, to], row) => {
    const cells = table.cells.filter(cell => cell.row === row);
    return Math.max(to - from, largest(cells.map(needed))) + largest([0, ...cells.map(cell => cell.borders.top?.width ?? 0)]);
  });
  return sum(rows);
}

function stackHeight(blocks: (WordParagraph | WordPicture)[]): number {
  const top = blocks[0] ? extent(blocks[0])[0] : 0;
  return blocks.reduce(bottomAfter, top) - top;
}

/** The margins of all cells, as most of them show. */
export function insetsOf({ cells, ruled }: WordTable): Insets {
  const measured = (ruled ? cells : []).flatMap(({ bbox, blocks: [first] }) => {
    if (!first || !isParagraph(first) || !first.lines.length || first.align === 'centre') return [];
    return { side: Math.min(bbox[2] - first.bbox[2], first.bbox[0] - bbox[0]), top: extent(first)[0] - bbox[1] };
  });
  return {
    side: clamp(median(measured.map(({ side }) => side)), 0, 12),
    top: clamp(median(measured.map(({ top }) => top)), 0, 8),
  };
}
