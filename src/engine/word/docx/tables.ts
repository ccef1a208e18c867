// Writes a table with a fixed grid, and with the insets that its text shows.
import type { Table, TableCell } from 'docx';
import type { WordCell, WordTable } from '../../../shared/word/pageLayout';
import { extent } from '../measures/blocks';
import { neighbours } from '../measures/groups';
import { isNear, sum } from '../measures/numbers';
import { insetsOf, type Insets } from './heights';
import { writeStacked } from './paragraphs';
import { borderOf, hex, twips } from './units';
import type { Area, Writer } from './writer';

export function writeTable(writer: Writer, table: WordTable, area: Area): Table {
  const { docx, counts } = writer;
  const { xs, ys, rtl } = table;
  const insets = insetsOf(table);
  const inReadingOrder = <Item>(items: Item[]) => (rtl ? items.toReversed() : items);
  const columnWidths = inReadingOrder(neighbours(xs).map(([from, to]) => twips(Math.max(1, to - from))));
  const rows = neighbours(ys).map(([top, bottom], row) => {
    const cells = inReadingOrder(table.cells.filter(cell => cell.row === row));
    return new docx.TableRow({
      children: cells.map(cell => writeCell(writer, cell, table, insets)),
      height: { value: twips(Math.max(1, bottom - top)), rule: 'atLeast' },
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
    margins: { top: twips(insets.top), bottom: 0, left: twips(insets.side), right: twips(insets.side) },
    borders: { top: none, bottom: none, left: none, right: none, insideHorizontal: none, insideVertical: none },
    ...(rtl && { visuallyRightToLeft: true }),
  });
}

function writeCell(writer: Writer, cell: WordCell, { xs, rtl, box }: WordTable, insets: Insets): TableCell {
  const { docx } = writer;
  const { bbox, blocks, borders, fill, col, colSpan, rowSpan } = cell;
  const [x0, x1] = [xs[col]!, xs[col + colSpan]!];
  const area = { left: x0 + insets.side, right: x1 - insets.side, isCell: true };
  const firstBefore = box && blocks[0] ? extent(blocks[0])[0] - bbox[1] - insets.top : 0;
  const empty = () => new docx.Paragraph({ spacing: { before: 0, after: 0 }, run: { size: 2 } });
  const [left, right] = rtl ? [borders.right, borders.left] : [borders.left, borders.right];

  return new docx.TableCell({
    children: blocks.length ? writeStacked(writer, blocks, area, firstBefore) : [empty()],
    width: { size: twips(x1 - x0), type: 'dxa' },
    borders: { top: borderOf(borders.top), bottom: borderOf(borders.bottom), left: borderOf(left), right: borderOf(right) },
    verticalAlign: verticalAlignOf(cell),
    ...(colSpan > 1 && { columnSpan: colSpan }),
    ...(rowSpan > 1 && { rowSpan }),
    ...(fill && { shading: { fill: hex(fill), type: 'clear', color: 'auto' } }),
  });
}

function verticalAlignOf({ bbox, blocks }: WordCell): 'center' | 'bottom' | undefined {
  if (!blocks[0]) return undefined;
  const above = extent(blocks[0])[0] - bbox[1];
  const below = bbox[3] - extent(blocks.at(-1)!)[1];
  if (above > 4 && isNear(above, below, 3)) return 'center';
  return above > below + 6 && below < 4 ? 'bottom' : undefined;
}
