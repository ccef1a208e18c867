// Lets a document's owner refuse a page before it is interpreted.
import type { PDFDocument } from 'mupdf';

/** Fails for a page that must not be read. */
export type PageGate = (pageIndex: number) => void;

const gates = new WeakMap<PDFDocument, PageGate>();

export function setPageGate(doc: PDFDocument, gate?: PageGate): void {
  if (gate) gates.set(doc, gate);
  else gates.delete(doc);
}

export function passPageGate(doc: PDFDocument, pageIndex: number): void {
  gates.get(doc)?.(pageIndex);
}
