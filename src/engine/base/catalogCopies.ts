// What the catalog repeats of the pages' words and of their signatures, and would keep in the file when those go.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries } from './dictionaries';
import { catalogOf, get, nameOf } from './pdfObjects';

/** It holds every word of every page. */
export function forgetSearchIndex(pdf: PDFDocument): void {
  deleteEntries(get(catalogOf(pdf), 'PieceInfo'), key => key === 'SearchIndex');
}

/** Certifying signatures and certificates name their signers. Any change has broken what they vouch for. */
export function forgetSigners(pdf: PDFDocument): void {
  deleteEntries(catalogOf(pdf), key => key === 'Perms' || key === 'DSS');
}

export function isSignatureField(widget: PDFObject): boolean {
  return [widget, get(widget, 'Parent')].some(field => nameOf(get(field, 'FT')) === 'Sig');
}
