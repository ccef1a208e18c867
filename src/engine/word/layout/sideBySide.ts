// Writes blocks that stand side by side as one line with tab stops, or as a table.
import type { Box, Span, TabStop, WordBlock, WordCell, WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { isParagraph, leastBox, withMarkerAsText } from '../measures/blocks';
import { boxAround, byLeft, byTop, byTopThenLeft, middleX, overlapX, overlapY, type Boxed } from '../measures/boxes';
import { neighbours, stretches } from '../measures/groups';
import { isNear, mean } from '../measures/numbers';
import { tabBefore, withSpaceBehind } from '../measures/texts';
import type { NextId } from '../scan/primitives';
import { MOST_WORD_COLUMNS } from './tables/grid';
import { layoutTable } from './tables/layoutTable';

// In text sizes.
const NARROWEST_SPACE = 0.15;
const WIDEST_SPACE = 0.5;

/** In points. The lines below make up for less. */
const LEAST_DISPLACEMENT = 3;

const levelTolerance = ({ size }: WordParagraph) => Math.max(2, 0.15 * size);
const areApart = (row: WordBlock[]) => neighbours(row.toSorted(byLeft)).every(([a, b]) => b.bbox[0] >= a.bbox[2] - 0.5);

/** The groups of blocks whose heights chain into one stretch of the page, from the top. */
export function slabsOf<Thing extends Boxed>(blocks: Thing[]): Thing[][] {
  const overlapsSlab = ({ bbox }: Thing, slab: Thing[]) =>
    slab.some(earlier => bbox[1] < Math.max(earlier.bbox[3] - 1, earlier.bbox[1] + 0.1));
  return stretches(blocks.toSorted(byTopThenLeft), overlapsSlab);
}

/** Single lines that read from the left and share a baseline. */
export function areOneLine(blocks: WordBlock[], toleranceOf: (paragraph: WordParagraph) => number): blocks is WordParagraph[] {
  if (!blocks.every(isParagraph) || blocks.some(({ lines, rtl }) => lines.length !== 1 || rtl)) return false;
  return blocks.every(block => isNear(block.lines[0]!.baseline, blocks[0]!.lines[0]!.baseline, toleranceOf(block)));
}

/** `span` is the area in which the blocks stand. */
export function joinSideBySide(blocks: WordBlock[], span: Span, nextId: NextId): WordBlock[] {
  return slabsOf(blocks).flatMap(slab => {
    const row = slab.toSorted(byLeft);
    const fitInCells = row.length <= MOST_WORD_COLUMNS && !row.some(block => isParagraph(block) && block.rule);
    if (row.length < 2 || !areApart(row) || !fitInCells) return untangled(slab, span, nextId);
    if (areOneLine(row, levelTolerance)) return tabbed(row, span, nextId);
    const columns = row.map(({ bbox }): Span => [bbox[0], bbox[2]]);
    const alone = row.map(block => [block]);
    return rowTable(columns, alone, nextId);
  });
}

/** Where no row or column has taken them, blocks that stand side by side would each be set below the last. */
export function untangled(blocks: WordBlock[], span: Span, nextId: NextId): WordBlock[] {
  return slabsOf(blocks.map(block => ({ block, bbox: leastBox(block) }))).flatMap(boxed => {
    const slab = boxed.map(({ block }) => block);
    const lines = joinLevelLines(slab, span, nextId);
    const isTangled = displace(lines, () => true) && displace(slab, (a, b) => overlapX(a, b) < 1);
    return (isTangled && layoutTable(slab, nextId)) || lines;
  });
}

/** Whether two of the blocks for which `counts` holds need the same stretch of the page's height. */
function displace(blocks: WordBlock[], counts: (a: Box, b: Box) => boolean): boolean {
  const boxes = blocks.map(leastBox);
  return boxes.some((a, index) => boxes.slice(index + 1).some(b => overlapY(a, b) > LEAST_DISPLACEMENT && counts(a, b)));
}

function joinLevelLines(blocks: WordBlock[], span: Span, nextId: NextId): WordBlock[] {
  const areLevel = (row: WordBlock[]) => areOneLine(row, levelTolerance);
  return stretches(blocks, (block, [first]) => areLevel([first!, block])).flatMap(row =>
    row.length > 1 && areApart(row) ? [tabbed(row as WordParagraph[], span, nextId)] : row,
  );
}

export function tabbed(parts: WordParagraph[], span: Span, nextId: NextId): WordParagraph {
  const [first, ...later] = parts.toSorted(byLeft) as [WordParagraph, ...WordParagraph[]];
  return { ...later.map(withMarkerAsText).reduce((line, part) => appended(line, part, span), first), id: nextId() };
}

/** Pieces of one word or phrase, which the page drew out of turn, get no tab between them. */
function appended(before: WordParagraph, part: WordParagraph, span: Span): WordParagraph {
  const [line, added] = [before.lines[0]!, part.lines[0]!.runs];
  const bbox = boxAround([before, part]);
  const gap = (part.bbox[0] - before.bbox[2]) / part.size;
  const isTab = gap > WIDEST_SPACE;
  const last = line.runs.at(-1)!;
  const seam = isTab ? [last, tabBefore(added[0]!)] : [gap > NARROWEST_SPACE ? withSpaceBehind(last) : last];
  const tabs = [...(before.tabs ?? []), ...(isTab ? [tabStopOf(part, span)] : []), ...(part.tabs ?? [])];
  const joined = { ...before, bbox, lines: [{ ...line, bbox, runs: [...line.runs.slice(0, -1), ...seam, ...added] }] };
  return tabs.length
    ? { ...joined, align: 'left', tabs }
    : { ...joined, align: part.align === before.align ? part.align : 'left' };
}

function tabStopOf({ bbox, align, tabs }: WordParagraph, span: Span): TabStop {
  if (!tabs && (isNear(bbox[2], span[1], 4) || align === 'right')) return { x: bbox[2], align: 'right' };
  return !tabs && isNear(middleX(bbox), mean(span), 6) ? { x: middleX(bbox), align: 'centre' } : { x: bbox[0], align: 'left' };
}

export function rowTable(columns: Span[], byColumn: WordBlock[][], nextId: NextId): WordTable {
  const all = byColumn.flat();
  const [, top, , bottom] = boxAround(all);
  const [left, right] = [columns[0]![0] - 2, columns.at(-1)![1] + 2];
  const cells = columns.map(([x0, x1], col): WordCell => {
    const blocks = byColumn[col]!.toSorted(byTop);
    return { row: 0, col, rowSpan: 1, colSpan: 1, bbox: [x0, top, x1, bottom], borders: {}, blocks };
  });
  const paragraphs = all.filter(isParagraph);
  return {
    type: 'table',
    id: nextId(),
    bbox: [left, top - 1, right, bottom + 1],
    xs: [left, ...neighbours(columns).map(([before, after]) => (before[1] + after[0]) / 2), right],
    ys: [top - 1, bottom + 1],
    cells,
    ruled: false,
    rtl: 2 * paragraphs.filter(({ rtl }) => rtl).length > paragraphs.length,
  };
}
