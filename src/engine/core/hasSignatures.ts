// Tells whether a document is digitally signed.
import type { PDFDocument, PDFObject } from 'mupdf';
import { elements, isPresent, nameOf } from '../base/pdfObjects';

/** True when a signature field holds a signature. */
export function hasSignatures(pdf: PDFDocument): boolean {
  const lists = [pdf.getTrailer().get('Root', 'AcroForm', 'Fields')];
  const seen = new Set<number>();
  // Kids may lead back to an ancestor, through a field or through a list.
  const isNew = (object: PDFObject) => !object.isIndirect() || seen.size < seen.add(object.asIndirect()).size;

  for (const list of lists) {
    if (!isNew(list)) continue;
    for (const field of elements(list)) {
      if (!field.isDictionary() || !isNew(field)) continue;
      if (nameOf(field.get('FT')) === 'Sig' && isPresent(field.get('V'))) return true;
      lists.push(field.get('Kids'));
    }
  }
  return false;
}
