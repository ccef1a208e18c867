// What is copied of a table.
import type { Cell, CellTable } from '../../../shared/text/tableCells';

export interface CopiedCell extends Cell {
  /** It goes on below the cell in its column, though nothing else stands in its row. */
  isBeside?: true;
}

export interface CopiedTable extends Pick<CellTable, 'columns'> {
  rows: CopiedCell[][];
  /** The page draws its cells. */
  isRuled?: true;
  hasColumns?: boolean;
}
