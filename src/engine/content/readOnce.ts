// Keeps a page that draws one resource thousands of times from asking the PDF library as often.
import type { PDFObject } from 'mupdf';

/**
 * Remembers what `read` answers for a handle. Each look into the library makes new handles, which are freed only after the call.
 * A handle belongs to one reading of a page, so no answer outlives a change of the document.
 */
export function readOnce<Answer>(read: (object: PDFObject) => Answer): (object: PDFObject) => Answer {
  const answers = new WeakMap<PDFObject, Answer>();
  return object => {
    if (!object.pointer) return read(object); // the one null object serves all documents
    if (!answers.has(object)) answers.set(object, read(object));
    return answers.get(object)!;
  };
}
