// A new document that takes the handles of its objects with it when it is destroyed. Left to their finalizers, those of a
// thousand short-lived documents hold megabytes of MuPDF's heap, which never shrinks.
import type { PDFDocument, PDFObject } from 'mupdf';
import { lib, mupdf } from '../library';

export function scratchDocument(): PDFDocument {
  const pdf = new mupdf.PDFDocument();
  const handles: PDFObject[] = [];
  const makeHandle = pdf._fromPDFObjectKeep.bind(pdf);
  const destroy = pdf.destroy.bind(pdf);
  pdf._fromPDFObjectKeep = pointer => {
    const handle = makeHandle(pointer);
    handles.push(handle);
    return handle;
  };
  // The package makes this one handle by itself.
  pdf.getTrailer = () => pdf._fromPDFObjectKeep(lib._wasm_pdf_trailer(pdf.pointer) as PDFObject['pointer']);
  pdf.destroy = () => {
    for (const handle of handles.splice(0)) handle.destroy();
    destroy();
  };
  return pdf;
}
