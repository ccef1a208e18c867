// Tells whether a document is digitally signed.
import type { PDFDocument, PDFObject } from 'mupdf';
import { nameOf } from '../resources/scanResources';

/** True when a signature field holds a signature. */
export function hasSignatures(pdf: PDFDocument): boolean {
  const lists = [pdf.getTrailer().get('Root', 'AcroForm', 'Fields')];
  const seen = new Set<number>();
  // Kids may lead back to an ancestor, through a field or through a list.
  const isNew = (object: PDFObject) => !object.isIndirect() || seen.size < seen.add(object.asIndirect()).size;

  for (const list of lists) {
    if (!isNew(list)) continue;
    for (let index = 0; index < list.length; index++) {
      const field = list.get(index);
      if (!field.isDictionary() || !isNew(field)) continue;
      if (nameOf(field.get('FT')) === 'Sig' && !field.get('V').resolve().isNull()) return true;
      lists.push(field.get('Kids'));
    }
  }
  return false;
}
