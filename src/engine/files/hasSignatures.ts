// Tells whether a document is digitally signed.
import type { PDFDocument } from 'mupdf';
import { isPresent } from '../base/pdfObjects';
import { fieldNodes, inherited, typeOf } from '../forms/fieldTree';

/** True when a signature field holds a signature. */
export function hasSignatures(pdf: PDFDocument): boolean {
  return fieldNodes(pdf).some(node => typeOf(node) === 'signature' && isPresent(inherited(node, 'V')));
}
