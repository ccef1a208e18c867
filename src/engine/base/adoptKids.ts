// Some forms list a widget among a field's kids, and the widget doesn't name that field. It would have no name and no type.
import type { PDFDocument, PDFObject } from 'mupdf';
import { catalogOf, elements, firstVisits, get } from './pdfObjects';

/** Gives such kids their `Parent`. With the journal on, they are of pages that a change has just brought in, and this joins it. */
export function adoptKids(pdf: PDFDocument): void {
  const strays: { kid: PDFObject; parent: PDFObject }[] = [];
  const isNew = firstVisits();
  const fields = elements(get(get(catalogOf(pdf), 'AcroForm'), 'Fields'));
  for (const parent of fields) {
    if (!parent.isIndirect() || !isNew(parent)) continue;
    for (const kid of elements(get(parent, 'Kids'))) {
      if (isStray(kid)) strays.push({ kid, parent });
      else fields.push(kid);
    }
  }
  if (strays.length === 0) return;
  pdf.beginImplicitOperation();
  try {
    for (const { kid, parent } of strays) kid.put('Parent', parent);
  } finally {
    pdf.endOperation();
  }
}

/** Nothing in it tells which field it belongs to. */
export function isStray(node: PDFObject): boolean {
  return node.isDictionary() && ['Parent', 'T', 'Kids'].every(key => node.get(key).isNull());
}
