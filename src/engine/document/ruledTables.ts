// What a page draws with lines that touch: the cells that they make, and the lines themselves.
import type { Device } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { RuledTable } from '../../shared/operations/core';
import { drawnTables, type DrawnTable } from '../drawn/drawnTables';
import { readDrawing } from '../drawn/readDrawing';
import type { Reading } from './readings';

const BYTES_OF_CELL = 200;
const BYTES_OF_RULE = 60;

/** As the page is shown. */
export const DRAWN_TABLES: Reading<DrawnTable[]> = {
  name: 'drawn tables',
  of: 'content',
  kept: 'text',
  sizeOf: tables =>
    tables.reduce((sum, { cells, rules }) => sum + cells.length * BYTES_OF_CELL + rules.length * BYTES_OF_RULE, 0),
  make: ({ pdf, index }) =>
    destroyAfter(pdf.loadPage(index), page => {
      const paint = (device: Device) => page.runPageContents(device, mupdf.Matrix.identity);
      return drawnTables(attempt(() => readDrawing(page.getBounds(), paint).rules) ?? []);
    }),
};

/** For whoever copies the page's text. */
export const RULED_TABLES: Reading<RuledTable[]> = {
  name: 'ruled tables',
  of: 'content',
  kept: 'text',
  sizeOf: tables => tables.reduce((sum, { cells }) => sum + cells.length, 0) * BYTES_OF_CELL,
  make: ({ read }) =>
    read(DRAWN_TABLES).map(({ cells }) => ({
      cells: cells.map(({ row, col, rowSpan, colSpan, bbox }) => ({ row, col, rowSpan, colSpan, bbox })),
    })),
};
