// Gives annotations that are written in place an object of their own. MuPDF keeps the appearances that it makes up for display
// apart from the document, but only for numbered objects: one in place gets references that lead nowhere once it is saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from './destroyAfter';
import { prepareForNewObjects } from './references';

/** Must come before the page is loaded, which is when MuPDF makes up the appearances. */
export function numberAnnotations(pdf: PDFDocument, pageIndex: number): void {
  if (!withAnnotations(pdf, pageIndex, positionsInPlace).length) return;
  prepareForNewObjects(pdf);
  // With the journal on, this is a page that a change has just brought in: the numbering joins that change.
  pdf.beginImplicitOperation();
  try {
    withAnnotations(pdf, pageIndex, list => {
      for (const position of positionsInPlace(list)) list.put(position, pdf.addObject(list.get(position)));
    });
  } finally {
    pdf.endOperation();
  }
}

function withAnnotations<Result>(pdf: PDFDocument, pageIndex: number, work: (list: PDFObject) => Result): Result {
  return destroyAfter(pdf.findPage(pageIndex), page => destroyAfter(page.get('Annots'), work));
}

/** Links are often written in place, and may stay so: they get no appearance. */
function positionsInPlace(list: PDFObject): number[] {
  const isInPlace = (entry: PDFObject) => !entry.isIndirect() && entry.isDictionary() && entry.get('Subtype').asName() !== 'Link';
  return [...Array(list.length).keys()].filter(position => destroyAfter(list.get(position), isInPlace));
}
