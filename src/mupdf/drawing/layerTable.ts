// MuPDF's table of a document's layers. It is read from /OCProperties once, and no exported call drops it or tells which
// object a layer is, so both are done in its memory.
import type { PDFDocument } from 'mupdf';
import { lib } from '../library';

/** In bytes, in the C structures of mupdf 1.28.1. The test of reading layers anew fails when an update moves them. */
const OFFSET = { tableInDocument: 172, countInTable: 8, entriesInTable: 12, numberInEntry: 4 };
const ENTRY_BYTES = 12;

const wordAt = (address: number) => lib.HEAPU32[address >>> 2]!;

/** The object number of each layer, in the order of MuPDF's layer indexes. Nothing while MuPDF has not read the table. */
export function layerNumbers(pdf: PDFDocument): number[] | undefined {
  const table = wordAt(pdf.pointer + OFFSET.tableInDocument);
  if (!table) return undefined;
  const entries = wordAt(table + OFFSET.entriesInTable);
  const length = wordAt(table + OFFSET.countInTable);
  return Array.from({ length }, (_, layer) => wordAt(entries + layer * ENTRY_BYTES + OFFSET.numberInEntry));
}

/** The next question about layers reads them again. The old table, a few bytes a layer, is never freed. */
export function forgetLayerTable(pdf: PDFDocument): void {
  lib.HEAPU32[(pdf.pointer + OFFSET.tableInDocument) >>> 2] = 0;
}
