// Makes one line with tab stops, or a table, of blocks that stand side by side.
import type { Span, TabStop, WordBlock, WordCell, WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, byTop, byTopThenLeft, middleX } from '../../base/boxes';
import { neighbours } from '../../base/groups';
import { isNear, mean } from '../../base/numbers';
import { WORD_GAP } from '../../paragraphs/lineText';
import { isParagraph, withMarkerAsText } from '../measures/blocks';
import { tabBefore, withSpaceBehind } from '../measures/texts';
import type { NextId } from '../scan/primitives';
import { arrange, isRunningText, linesOf, type Arrangement } from './arrange';
import { cutParagraph, withLines } from './paragraphs/lineMeasures';
import { layoutTable } from './tables/layoutTable';

/** In text sizes. A wider gap on one line parts two entries, as a label and its value; a smaller one, two words. */
const WIDEST_SPACE = 0.5;

/** Writes what `arrange` chose, in an area that is not the whole page: a cell, or one of Word's columns. */
export function inArea(blocks: WordBlock[], span: Span, body: number, nextId: NextId): WordBlock[] {
  return arrange(blocks, body).flatMap(arrangement => written(arrangement, span, nextId));
}

/** As blocks that follow one another. */
export function written(arrangement: Arrangement, span: Span, nextId: NextId): WordBlock[] {
  switch (arrangement.way) {
    case 'flow':
      return arrangement.blocks;
    case 'line':
      return [tabbed(arrangement.pieces, span, nextId)];
    case 'lines':
      return linesOf(arrangement.blocks.flatMap(block => singleLines(block, nextId)).sort(byTopThenLeft)).flatMap(line =>
        written(line, span, nextId),
      );
    case 'grid':
      return [
        layoutTable(arrangement.blocks, nextId) ?? linesOf(arrangement.blocks).flatMap(line => written(line, span, nextId)),
      ].flat();
    default:
      return [rowTable(arrangement.columns, arrangement.lists, nextId)];
  }
}

function singleLines(block: WordBlock, nextId: NextId): WordBlock[] {
  if (!isParagraph(block) || block.lines.length < 2 || isRunningText(block)) return [block];
  return cutParagraph(block, () => true, nextId).map(one => withLines(one, line => ({ ...line, softEnd: undefined })));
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
  const seam = isTab ? [last, tabBefore(added[0]!)] : [gap > WORD_GAP ? withSpaceBehind(last) : last];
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
