// The files that are attached to a place on a page.
import type { PDFDocument, PDFObject } from 'mupdf';
import { elements, nameOf, objectId } from '../base/pdfObjects';

export interface FileAnnotation {
  number: number;
  pageIndex: number;
  spec: PDFObject;
}

/** Page by page. */
export function fileAnnotations(pdf: PDFDocument): FileAnnotation[] {
  const found: FileAnnotation[] = [];
  for (let pageIndex = 0, count = pdf.countPages(); pageIndex < count; pageIndex++) {
    for (const annotation of elements(pdf.findPage(pageIndex).get('Annots'))) {
      const number = objectId(annotation);
      if (number === null || nameOf(annotation.get('Subtype')) !== 'FileAttachment') continue;
      const spec = annotation.get('FS');
      if (spec.isDictionary()) found.push({ number, pageIndex, spec });
    }
  }
  return found;
}

/** Takes the annotation off its page, together with its pop-up. */
export function removeFileAnnotation(pdf: PDFDocument, { number, pageIndex }: FileAnnotation): void {
  const annotations = pdf.findPage(pageIndex).get('Annots');
  for (let at = annotations.length - 1; at >= 0; at--) {
    const entry = annotations.get(at);
    if (entry.isIndirect() && [entry, entry.get('Parent')].some(object => objectId(object) === number)) annotations.delete(at);
  }
  // A reply or the structure tree may still refer to the annotation, and would carry its file into the saved document.
  if (!fileAnnotations(pdf).some(other => other.number === number)) pdf.newIndirect(number).delete('FS');
}
