// Writes a table with a fixed grid, and with the insets that its text shows.
import type { ITableFloatOptions, Paragraph, Table, TableCell } from 'docx';
import { clamp } from '../../../shared/clamp';
import type { WordBlock, WordCell, WordTable } from '../../../shared/word/pageLayout';
import { neighbours } from '../../base/groups';
import { isNear, largest, median, sum } from '../../base/numbers';
import { extent, isParagraph, WRAP_DISTANCE } from '../measures/blocks';
import { CJK, paragraphText } from '../measures/texts';
import { borderAbove, stacked, stackHeight, type Stacked } from './heights';
import { spacer, writeBlock } from './paragraphs';
import { borderOf, hex, twips } from './units';
import type { Area, Writer } from './writer';

/** In points: what a cell keeps free at its sides, and what the border takes at its top. */
interface Insets {
  side: number;
  top: number;
  /** By so much its rows are lower than on the page. */
  foot: number;
}

/** `takeFrom` answers how much of a row's blank foot is wanted elsewhere on the page. */
export function writeTable(
  writer: Writer,
  table: WordTable,
  area: Area,
  takeFrom = (_blank: number, _isLast: boolean) => 0,
): Table {
  const { docx, counts } = writer;
  const { xs, ys, rtl } = table;
  const inset = sideInset(table);
  const inReadingOrder = <Item>(items: Item[]) => (rtl ? items.toReversed() : items);
  const columnWidths = inReadingOrder(neighbours(xs).map(([from, to]) => twips(Math.max(1, to - from))));
  const taken = ys.slice(1).map((_, row) => takeFrom(blankFoot(table, row), row === ys.length - 2));
  const rows = neighbours(ys).map(([top, bottom], row) => {
    const cells = inReadingOrder(
      table.cells.filter(cell => cell.row <= row && row < cell.row + cell.rowSpan).sort((a, b) => a.col - b.col),
    );
    const border = borderAbove(table, row);
    return new docx.TableRow({
      children: cells.map(cell => {
        const insets = { side: inset, top: border, foot: sum(taken.slice(cell.row, cell.row + cell.rowSpan)) };
        return writeCell(writer, cell, table, insets, cell.row < row);
      }),
      height: { value: twips(Math.max(1, bottom - top - border - taken[row]!)), rule: 'atLeast' },
    });
  });

  const none = borderOf();
  counts.tables++;
  return new docx.Table({
    rows,
    columnWidths,
    width: { size: sum(columnWidths), type: 'dxa' },
    layout: 'fixed',
    indent: { size: twips(rtl ? area.right - xs.at(-1)! : xs[0]! - area.left), type: 'dxa' },
    // Word would add a top margin to the height of each row.
    margins: { top: 0, bottom: 0, left: twips(inset), right: twips(inset) },
    borders: { top: none, bottom: none, left: none, right: none, insideHorizontal: none, insideVertical: none },
    ...(table.float && { float: besideText(table) }),
    ...(rtl && { visuallyRightToLeft: true }),
  });
}

/** In points: the room below what stands in a row. */
function blankFoot({ cells, ys }: WordTable, row: number): number {
  const inRow = cells.filter(cell => cell.row <= row && row < cell.row + cell.rowSpan);
  return ys[row + 1]! - largest([ys[row]!, ...inRow.flatMap(({ blocks }) => blocks.map(footOf))]);
}

/** Of what is written in it, if it is a box. */
const footOf = (block: WordBlock): number =>
  block.type === 'table' ? extent(block)[1] - blankFoot(block, block.ys.length - 2) : extent(block)[1];

/** At its place on the page. */
function besideText({ xs, ys }: WordTable): ITableFloatOptions {
  const distance = twips(WRAP_DISTANCE);
  return {
    horizontalAnchor: 'page',
    absoluteHorizontalPosition: twips(xs[0]!),
    verticalAnchor: 'page',
    absoluteVerticalPosition: twips(ys[0]!),
    leftFromText: distance,
    rightFromText: distance,
  };
}

/** A cell that spans rows is written in each; `goesOn` in all but the first. The builder's own would be a full line high. */
function writeCell(writer: Writer, cell: WordCell, { xs, ys, rtl }: WordTable, insets: Insets, goesOn: boolean): TableCell {
  const { docx } = writer;
  const { blocks, borders, fill, row, col, colSpan, rowSpan } = cell;
  const [x0, x1] = [xs[col]!, xs[col + colSpan]!];
  const [top, bottom] = [ys[row]! + insets.top, ys[row + rowSpan]!];
  const verticalAlign = verticalAlignOf(cell);
  const stack = stacked(blocks, top, bottom);
  const spare = verticalAlign ? 0 : bottom - top - stackHeight(stack);
  const [left, right] = rtl ? [borders.right, borders.left] : [borders.left, borders.right];
  const turned = blocks.filter(isParagraph).filter(paragraph => paragraph.turned);
  const isTurned = turned.length > 0 && turned.length === blocks.length;
  // Its lines run along the height, and the margins of other cells may be wider than its column.
  const area = isTurned
    ? { left: 0, right: bottom - top, margin: 0 }
    : { left: x0 + insets.side, right: x1 - insets.side, margin: insets.side };
  const entries = (): Stacked[] =>
    isTurned
      ? turned.map(paragraph => ({ block: { ...paragraph, align: 'centre' as const }, before: 0 }))
      : startingWithin(stack, spare);

  return new docx.TableCell({
    children: blocks.length && !goesOn ? writeStack(writer, entries(), area, bottom - insets.foot) : [spacer(writer)],
    width: { size: twips(x1 - x0), type: 'dxa' },
    borders: { top: borderOf(borders.top), bottom: borderOf(borders.bottom), left: borderOf(left), right: borderOf(right) },
    verticalAlign: isTurned ? 'center' : verticalAlign,
    ...(isTurned && { textDirection: turned.some(paragraph => CJK.test(paragraphText(paragraph))) ? 'tbRl' : 'btLr' }),
    ...(isTurned && { margins: { left: 0, right: 0 } }),
    ...(colSpan > 1 && { columnSpan: colSpan }),
    ...(rowSpan > 1 && { verticalMerge: goesOn ? 'continue' : 'restart' }),
    ...(fill && { shading: { fill: hex(fill), type: 'clear', color: 'auto' } }),
  });
}

/** A cell must end in a paragraph, and one must stand between two tables. */
function writeStack(writer: Writer, stack: Stacked[], area: Area, foot: number): (Paragraph | Table)[] {
  const written = stack.flatMap(({ block, before }, index) => {
    if (block.type !== 'table') return writeBlock(writer, block, { area, before });
    // A box ends with the cell that holds it.
    const table = writeTable(writer, block, area, (blank, isLast) => (isLast ? clamp(block.ys.at(-1)! - foot, 0, blank) : 0));
    return before > 2 || stack[index - 1]?.block.type === 'table' ? [spacer(writer, {}, before), table] : table;
  });
  return stack.at(-1)!.block.type === 'table' ? [...written, spacer(writer)] : written;
}

function startingWithin([first, ...later]: Stacked[], spare: number): Stacked[] {
  return [{ ...first!, before: clamp(first!.before, 0, spare) }, ...later];
}

/** The margin of all cells, as most of them show. */
function sideInset({ cells, ruled }: WordTable): number {
  const measured = (ruled ? cells : []).flatMap(({ bbox, blocks: [first] }) => {
    if (!first || !isParagraph(first) || !first.lines.length || first.align === 'centre') return [];
    return Math.min(bbox[2] - first.bbox[2], first.bbox[0] - bbox[0]);
  });
  return clamp(median(measured), 0, 12);
}

function verticalAlignOf({ bbox, blocks }: WordCell): 'center' | 'bottom' | undefined {
  if (!blocks[0]) return undefined;
  const above = extent(blocks[0])[0] - bbox[1];
  const below = bbox[3] - extent(blocks.at(-1)!)[1];
  if (above > 4 && isNear(above, below, 3)) return 'center';
  return above > below + 6 && below < 4 ? 'bottom' : undefined;
}
