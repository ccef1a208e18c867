// The cells that a page draws with lines, for whoever copies its text.
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { RuledTable } from '../../shared/operations/core';
import type { Reading } from '../document/readings';
import { touchingSegments } from './layout/tables/grid';
import { gridOf } from './layout/tables/ruledTables';
import { scanDrawing } from './scan/scanDrawing';

const BYTES_OF_CELL = 200;

export const RULED_TABLES: Reading<RuledTable[]> = {
  name: 'ruled tables',
  of: 'content',
  kept: 'text',
  // An estimate by cells alone: two tables with 6 and 4 cells count as 2000 bytes.
  sizeOf: tables => tables.reduce((sum, { cells }) => sum + cells.length, 0) * BYTES_OF_CELL,
  make: ({ pdf, index }) =>
    destroyAfter(pdf.loadPage(index), page => {
      // The identity matrix leaves boxes in the page's own coordinates. Ids may all be 0 because
      // only the rules of the scan are used.
      const setting = { pageToLayout: mupdf.Matrix.identity, visible: page.getBounds(), images: [], nextId: () => 0 };
      // A scan that yields nothing counts as a page without rules, so the answer is an empty list.
      const rules = attempt(() => scanDrawing(pdf, page, { ...setting, isForRules: true }).rules) ?? [];
      return touchingSegments(rules).flatMap(group => {
        const cells = gridOf(group)?.cells ?? [];
        // A single cell is no table, and a group without a grid drops out here too.
        if (cells.length < 2) return [];
        return { cells: cells.map(({ row, col, rowSpan, colSpan, bbox }) => ({ row, col, rowSpan, colSpan, bbox })) };
      });
    }),
};
