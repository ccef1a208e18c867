// Makes MuPDF read a file's objects now. Left alone it reads each when it needs it; when it then meets damage it rebuilds its
// table of objects, and every change made until then is gone.
import type { PDFDocument } from 'mupdf';
import { attempt } from './attempt';
import { brokenObjectCount } from './diagnostics';
import { lib } from './library';

const OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK = 16;

const complainedOf = new WeakSet<PDFDocument>();

/** Whether MuPDF has found fault with one of the objects read so far. */
export const hasDoubtfulObjects = (pdf: PDFDocument): boolean => complainedOf.has(pdf);

/** Reads for `budget` milliseconds. Answers the number to go on from, or 0 when all is read or the file has been repaired. */
export function readObjects(pdf: PDFDocument, from = 1, budget = Infinity): number {
  const count = pdf.countObjects();
  if (pdf.wasRepaired() || from >= count) return 0;
  if (budget <= 0) return from;
  const end = performance.now() + budget;
  for (let number = from; number < count; number++) {
    if (number % OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK === 0) {
      if (pdf.wasRepaired()) return 0;
      if (performance.now() > end) return number;
    }
    const reference = lib._wasm_pdf_new_indirect(pdf.pointer, number);
    const brokenBefore = brokenObjectCount();
    attempt(() => lib._wasm_pdf_resolve_indirect(reference)); // reads those too that lie packed in another
    if (brokenObjectCount() > brokenBefore) complainedOf.add(pdf);
    lib._wasm_pdf_drop_obj(reference);
  }
  return 0;
}
