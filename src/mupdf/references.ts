// Follows the references of a document, without recursion: MuPDF's own walks crash on long chains.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from './destroyAfter';
import { lib } from './library';
import { readObjects } from './readObjects';

/** The trailer's entries from which everything worth saving is reached. */
export const ROOTS = ['Root', 'Info'];

const readyDocuments = new WeakSet<PDFDocument>();

/** Call it before objects are added to an opened file. Reads all of it, since a repair that came later would discard them. */
export function prepareForNewObjects(doc: PDFDocument): void {
  if (readyDocuments.has(doc)) return;
  readObjects(doc);
  followReferences(doc);
  readyDocuments.add(doc);
}

/**
 * Answers 1 at the number of each object that the catalog and Info reach. A reference beyond the last object, as a file
 * has whose end is lost, is made null on the way: it would lead to whatever object is given that number next.
 */
export function followReferences(doc: PDFDocument): Uint8Array {
  const reached = new Uint8Array(doc.countObjects());
  const waiting: number[] = []; // pointers, which is several times faster than wrappers

  /** False for a reference beyond the last object. */
  function meet(value: number): boolean {
    if (!lib._wasm_pdf_is_indirect(value)) {
      waiting.push(value);
      return true;
    }
    const number = lib._wasm_pdf_to_num(value);
    if (number >= reached.length) return false;
    if (reached[number] === 0) waiting.push(lib._wasm_pdf_resolve_indirect(value));
    reached[number] = 1;
    return true;
  }

  destroyAfter(doc.getTrailer(), trailer => {
    for (const key of ROOTS) if (!meet(trailer._get([key]))) trailer.delete(key);
  });
  for (let value = waiting.pop(); value !== undefined; value = waiting.pop()) {
    for (let index = lib._wasm_pdf_array_len(value) - 1; index >= 0; index--) {
      if (!meet(lib._wasm_pdf_array_get(value, index))) lib._wasm_pdf_array_put(value, index, 0);
    }
    for (let index = lib._wasm_pdf_dict_len(value) - 1; index >= 0; index--) {
      if (!meet(lib._wasm_pdf_dict_get_val(value, index)))
        lib._wasm_pdf_dict_put(value, lib._wasm_pdf_dict_get_key(value, index), 0);
    }
  }
  return reached;
}
