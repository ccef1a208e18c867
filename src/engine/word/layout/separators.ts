// Writes the level lines that nothing has used as paragraphs with a border: between blocks, or in the cell that holds them.
import type { Box, WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { area } from '../../base/geometry';
import { byTop, holds, holdsCentre, inside } from '../measures/boxes';
import { isWhite } from '../measures/colours';
import { best } from '../measures/numbers';
import { wordFont } from '../scan/wordFonts';
import { freeRules, type PageWork } from './pageWork';
import { segments } from './tables/grid';

// In points.
const SHORTEST = 30;
/** What lies so close to the edge of a cell is its border. */
const EDGE = 2;

/** A white one would only take up room. */
export function separators(work: PageWork): WordParagraph[] {
  const drawn = work.pictures.filter(({ drawing }) => drawing);
  const visible = freeRules(work).filter(({ color }) => !isWhite(color));
  return segments(visible, false)
    .map(({ start, end, position, width, color }) => ({ x0: start, x1: end, y0: position, width, color }))
    .filter(({ x0, x1, y0 }) => x1 - x0 >= SHORTEST && !drawn.some(({ bbox }) => inside(bbox, (x0 + x1) / 2, y0)))
    .map(({ x0, x1, y0, width, color }) => {
      const half = Math.max(width, 0.5) / 2;
      return {
        type: 'paragraph',
        id: work.nextId(),
        bbox: [x0, y0 - half, x1, y0 + half],
        lines: [],
        rtl: false,
        align: 'left',
        leading: 0,
        size: 1,
        ...wordFont(),
        bold: false,
        rule: { width, color },
      };
    });
}

/** Where tables overlap, the smallest of those that are drawn gets the line. */
export function placeSeparators(tables: WordTable[], lines: WordParagraph[]): { tables: WordTable[]; between: WordParagraph[] } {
  function holderOf({ bbox }: WordParagraph): WordTable | undefined {
    const around = tables.filter(table => holdsCentre(table.bbox, bbox, EDGE));
    const ruled = around.filter(table => table.ruled);
    return best(ruled.length ? ruled : around, table => -area(table.bbox));
  }
  const holders = new Map(lines.map(line => [line, holderOf(line)]));
  const linesOf = (table?: WordTable) => lines.filter(line => holders.get(line) === table);
  return { tables: tables.map(table => withLines(table, linesOf(table))), between: linesOf() };
}

/** As those to write on in the boxes of a form. */
function withLines(table: WordTable, lines: WordParagraph[]): WordTable {
  if (!lines.length) return table;
  const cells = table.cells.map(cell => {
    const [left, top, right, bottom] = cell.bbox;
    const inner: Box = [left - EDGE, top + EDGE, right + EDGE, bottom - EDGE];
    const own = lines.filter(({ bbox }) => holds(inner, bbox, 0));
    if (!own.length) return cell;
    const { tables, between } = placeSeparators(
      cell.blocks.filter(block => block.type === 'table'),
      own,
    );
    const others = cell.blocks.filter(block => block.type !== 'table');
    return { ...cell, blocks: [...others, ...tables, ...between].sort(byTop) };
  });
  return { ...table, cells };
}
