// Gives annotations that are written in place an object of their own. MuPDF keeps the appearances that it makes up for display
// apart from the document, but only for numbered objects: one in place gets references that lead nowhere once it is saved.
import type { PDFDocument } from 'mupdf';
import { lib, textAt } from '../library';
import { keyPointer, pagePointer } from '../objects/pageEntries';
import { prepareForNewObjects } from '../objects/references';

/** Must come before the page is loaded, which is when MuPDF makes up the appearances. */
export function numberAnnotations(pdf: PDFDocument, pageIndex: number): void {
  if (!positionsInPlace(pdf, pageIndex).length) return;
  prepareForNewObjects(pdf);
  // With the journal on, this is a page that a change has just brought in: the numbering joins that change.
  pdf.beginImplicitOperation();
  try {
    const list = pdf.findPage(pageIndex).get('Annots');
    for (const position of positionsInPlace(pdf, pageIndex)) list.put(position, pdf.addObject(list.get(position)));
  } finally {
    pdf.endOperation();
  }
}

/** Links are often written in place, and may stay so: they get no appearance. */
function positionsInPlace(pdf: PDFDocument, pageIndex: number): number[] {
  const list = lib._wasm_pdf_dict_get(pagePointer(pdf, pageIndex), keyPointer(pdf, 'Annots'));
  const positions: number[] = [];
  for (let position = 0, count = list && lib._wasm_pdf_array_len(list); position < count; position++) {
    const entry = lib._wasm_pdf_array_get(list, position);
    if (lib._wasm_pdf_is_indirect(entry) || !lib._wasm_pdf_is_dict(entry)) continue;
    const subtype = lib._wasm_pdf_dict_get(entry, keyPointer(pdf, 'Subtype'));
    if (textAt(lib._wasm_pdf_to_name(subtype)) !== 'Link') positions.push(position);
  }
  return positions;
}
