// The cells that a page draws with lines.
import type { Device } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { RuledTable } from '../../shared/operations/core';
import { drawnRows, drawnTables } from '../drawn/drawnTables';
import { readDrawing } from '../drawn/readDrawing';
import type { Reading } from './readings';

const BYTES_OF_CELL = 200;

export const RULED_TABLES: Reading<RuledTable[]> = {
  name: 'ruled tables',
  of: 'content',
  kept: 'text',
  sizeOf: tables => tables.reduce((sum, { cells }) => sum + cells.length, 0) * BYTES_OF_CELL,
  make: ({ pdf, index }) =>
    destroyAfter(pdf.loadPage(index), page => {
      const paint = (device: Device) => page.runPageContents(device, mupdf.Matrix.identity);
      const rules = attempt(() => readDrawing(page.getBounds(), paint).rules) ?? [];
      const tables = drawnTables(rules, 1).map(({ cells }) => ({
        cells: cells.map(({ row, col, rowSpan, colSpan, bbox }) => ({ row, col, rowSpan, colSpan, bbox })),
      }));
      const rows = drawnRows(rules).map(boxes => ({
        cells: boxes.map((bbox, row) => ({ row, col: 0, rowSpan: 1, colSpan: 1, bbox })),
      }));
      return [...tables, ...rows];
    }),
};
