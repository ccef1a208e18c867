// Makes MuPDF read a file's objects now. Left alone it reads each when it needs it; when it then meets damage it rebuilds its
// table of objects, and every change made until then is gone.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../attempt';
import { brokenObjectCount } from '../diagnostics';
import { keyPointer } from './pageEntries';
import { lib } from '../library';

const OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK = 16;

/** Unpacking a stream with many thousands of them ends the worker. */
const MOST_FILTERS = 100;

/** Those whose packed objects aren't read ahead, so that the pages that need none of them can be. */
const hostile = new WeakSet<PDFDocument>();
const complainedOf = new WeakSet<PDFDocument>();

/** Whether MuPDF has found fault with one of the objects read so far. */
export const hasDoubtfulObjects = (pdf: PDFDocument): boolean => complainedOf.has(pdf);

/**
 * Reads for `budget` milliseconds, first the objects that stand by themselves, then those that lie packed in one of these. Answers
 * where to go on from, or 0 when all is read or the file has been repaired.
 */
export function readObjects(pdf: PDFDocument, from = 1, budget = Infinity): number {
  const count = pdf.countObjects();
  if (pdf.wasRepaired() || from >= 2 * count) return 0;
  if (budget <= 0) return from;
  const end = performance.now() + budget;
  for (let step = from; step < 2 * count; step++) {
    if (step % OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK === 0) {
      if (pdf.wasRepaired()) return 0;
      if (performance.now() > end) return step;
    }
    if (step >= count && hostile.has(pdf)) return 0;
    const reference = lib._wasm_pdf_new_indirect(pdf.pointer, step % count);
    const brokenBefore = brokenObjectCount();
    attempt(() => {
      if (step >= count) lib._wasm_pdf_resolve_indirect(reference);
      else if (lib._wasm_pdf_is_stream(reference) && hasEndlessFilters(pdf, reference)) hostile.add(pdf);
    });
    if (brokenObjectCount() > brokenBefore) complainedOf.add(pdf);
    lib._wasm_pdf_drop_obj(reference);
  }
  return 0;
}

const hasEndlessFilters = (pdf: PDFDocument, stream: number) =>
  lib._wasm_pdf_array_len(lib._wasm_pdf_dict_get(stream, keyPointer(pdf, 'Filter'))) > MOST_FILTERS;
