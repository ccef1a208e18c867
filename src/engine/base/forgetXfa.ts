// XFA data hold the text of all pages and the values of all fields once more, and readers that know them prefer them.
import type { PDFDocument } from 'mupdf';
import { deleteEntries } from './dictionaries';
import { catalogOf, get } from './pdfObjects';

export function forgetXfa(pdf: PDFDocument): void {
  deleteEntries(get(catalogOf(pdf), 'AcroForm'), key => key === 'XFA');
  deleteEntries(catalogOf(pdf), key => key === 'NeedsRendering');
}
