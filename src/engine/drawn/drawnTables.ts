// The tables that a page draws with lines, or what looks like one, such as a form or the frame of a chart.
import type { Box, WordCell } from '../../shared/word/pageLayout';
import type { Rule } from './drawing';
import { gridOf, touchingSegments, type Segment } from './grid';

export interface DrawnTable {
  cells: WordCell[];
  /** Its lines, without their thickness. */
  rules: Box[];
}

export function drawnTables(rules: Rule[]): DrawnTable[] {
  return touchingSegments(rules).flatMap(group => {
    const cells = gridOf(group)?.cells ?? [];
    return cells.length < 2 ? [] : { cells, rules: group.map(boxOf) };
  });
}

const boxOf = ({ vertical, position, start, end }: Segment): Box =>
  vertical ? [position, start, position, end] : [start, position, end, position];
