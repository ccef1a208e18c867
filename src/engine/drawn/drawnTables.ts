// The tables that a page draws with lines, or what looks like one, such as a form or the frame of a chart.
import type { Box, WordCell } from '../../shared/word/pageLayout';
import type { Rule } from './drawing';
import { gridOf, touchingSegments, type Segment } from './grid';

export interface DrawnTable {
  cells: WordCell[];
  /** Its lines, without their thickness. */
  rules: Box[];
}

/** A frame around something is a table of one cell. */
export function drawnTables(rules: Rule[], fewestCells = 2): DrawnTable[] {
  return touchingSegments(rules).flatMap(group => {
    const cells = gridOf(group)?.cells ?? [];
    return cells.length < fewestCells ? [] : { cells, rules: group.map(boxOf) };
  });
}

const FEWEST_RULES = 4;
/** In points. */
const SAME_EDGE = 3;

/** The rows of tables that have level lines only, as browsers print them. Their text tells the columns. */
export function drawnRows(rules: Rule[]): Box[][] {
  const tables: Segment[][] = [];
  for (const [rule, ...others] of touchingSegments(rules)) {
    if (rule!.vertical || others.length) continue;
    const isAlike = ([first]: Segment[]) =>
      Math.abs(first!.start - rule!.start) < SAME_EDGE && Math.abs(first!.end - rule!.end) < SAME_EDGE;
    const table = tables.find(isAlike);
    if (table) table.push(rule!);
    else tables.push([rule!]);
  }
  return tables
    .filter(({ length }) => length >= FEWEST_RULES)
    .map(table => {
      const ys = table.map(({ position }) => position).sort((a, b) => a - b);
      return ys.slice(1).map((y, at): Box => [table[0]!.start, ys[at]!, table[0]!.end, y]);
    });
}

const boxOf = ({ vertical, position, start, end }: Segment): Box =>
  vertical ? [position, start, position, end] : [start, position, end, position];
