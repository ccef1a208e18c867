// MuPDF keeps the appearances that it makes up while a page is loaded in a layer over the document, which is drawn but never saved,
// and goes with the next change. No exported call writes there, so the layer is switched on in the document's memory.
import type { PDFDocument } from 'mupdf';
import { lib } from '../library';

/** In bytes, in the C structure of mupdf 1.28.1. The test of drawings that leave no trace fails when an update moves them. */
const OFFSET = { layerInDocument: 204, usersOfLayer: 208 };

/** What `work` reads and writes is the layer. Does nothing where there is none: MuPDF begins it with its first appearance. */
export function beyondSaving(pdf: PDFDocument, work: () => void): void {
  if (!lib.HEAPU32[(pdf.pointer + OFFSET.layerInDocument) >>> 2]) return;
  const addUser = (change: number) => (lib.HEAPU32[(pdf.pointer + OFFSET.usersOfLayer) >>> 2]! += change);
  addUser(1);
  pdf.beginImplicitOperation(); // with the journal on, nothing is written without one; the layer leaves it empty
  try {
    work();
  } finally {
    pdf.endOperation();
    addUser(-1);
  }
}
