// Lets a document's owner refuse a page before it is interpreted.
import type { PDFDocument } from 'mupdf';

/** Fails for a page that must not be read. It may answer the page's id, to be named if the page proves too complex. */
export type PageGate = (pageIndex: number) => number | void;

const gates = new WeakMap<PDFDocument, PageGate>();

export function setPageGate(doc: PDFDocument, gate?: PageGate): void {
  if (gate) gates.set(doc, gate);
  else gates.delete(doc);
}

export function passPageGate(doc: PDFDocument, pageIndex: number): number | undefined {
  return gates.get(doc)?.(pageIndex) ?? undefined;
}
