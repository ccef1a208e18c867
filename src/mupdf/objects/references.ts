// Follows the references of a document, without recursion: MuPDF's own walks crash on long chains.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../destroyAfter';
import { brokenObjectCount } from '../diagnostics';
import { lib } from '../library';
import { hasDoubtfulObjects, readObjects } from './readObjects';

/** The trailer's entries from which everything worth saving is reached. */
export const ROOTS = ['Root', 'Info'];

/** The pointer of the null object. */
export const NULL = 0;

/**
 * Gets a value's pointer, its key's when it stands in a dictionary, and that of the dictionary or array around it.
 * May answer a plain value to take its place.
 */
export type Visit = (value: number, key: number, around: number) => number | undefined;

/** Those that may get new objects, and whether they lacked any before. */
const readyDocuments = new WeakMap<PDFDocument, boolean>();

/** Call it before objects are added to an opened file. Reads all of it, since a repair that came later would discard them. */
export function prepareForNewObjects(doc: PDFDocument): void {
  if (readyDocuments.has(doc)) return;
  readObjects(doc);
  const lacks = lacksObjects(doc); // no reference will tell
  followReferences(doc);
  readyDocuments.set(doc, lacks);
}

/** Whether the file, which has been read whole, refers to objects that are lost to damage. */
export function lacksObjects(doc: PDFDocument): boolean {
  const known = readyDocuments.get(doc);
  if (known !== undefined) return known;
  if (!doc.wasRepaired()) return hasDoubtfulObjects(doc) && reachesBrokenObject(doc);
  // A repair drops what it cannot parse, and leaves no trace of it but the references.
  let lacks = false;
  walkValues(doc, value => {
    lacks ||= lib._wasm_pdf_is_indirect(value) !== 0 && lib._wasm_pdf_resolve_indirect(value) === NULL;
    return undefined;
  });
  return lacks;
}

/** Such an object is tried anew each time that it is met. */
function reachesBrokenObject(doc: PDFDocument): boolean {
  const before = brokenObjectCount();
  walkValues(doc, () => undefined);
  return brokenObjectCount() > before;
}

/**
 * Answers 1 at the number of each object that the catalog and Info reach. A reference beyond the last object, as a file
 * has whose end is lost, is made null on the way: it would lead to whatever object is given that number next.
 */
export function followReferences(doc: PDFDocument, visit: Visit = () => undefined): Uint8Array {
  const count = doc.countObjects();
  const isBeyond = (value: number) => lib._wasm_pdf_is_indirect(value) && lib._wasm_pdf_to_num(value) >= count;
  return walkValues(doc, (value, key, around) => (isBeyond(value) ? NULL : visit(value, key, around)));
}

/**
 * Shows `visit` every value that the catalog and Info reach, references too. Answers 1 at the number of each object reached.
 * Works on pointers, which is several times faster than on wrappers.
 */
export function walkValues(doc: PDFDocument, visit: Visit): Uint8Array {
  const reached = new Uint8Array(doc.countObjects());
  const waiting: number[] = [];

  /** Answers what takes the value's place, if anything does. */
  function meet(value: number, key = NULL, around = NULL): number | undefined {
    const replacement = visit(value, key, around);
    if (replacement !== undefined) return replacement;
    if (!lib._wasm_pdf_is_indirect(value)) return void waiting.push(value);
    const number = lib._wasm_pdf_to_num(value);
    if (reached[number] === 0) waiting.push(lib._wasm_pdf_resolve_indirect(value));
    reached[number] = 1;
    return undefined;
  }

  destroyAfter(doc.getTrailer(), trailer => {
    for (const key of ROOTS) if (meet(trailer._get([key])) !== undefined) trailer.delete(key);
  });
  for (let value = waiting.pop(); value !== undefined; value = waiting.pop()) {
    for (let index = lib._wasm_pdf_array_len(value) - 1; index >= 0; index--) {
      const replacement = meet(lib._wasm_pdf_array_get(value, index), NULL, value);
      if (replacement !== undefined) lib._wasm_pdf_array_put(value, index, replacement);
    }
    for (let index = lib._wasm_pdf_dict_len(value) - 1; index >= 0; index--) {
      const key = lib._wasm_pdf_dict_get_key(value, index);
      const replacement = meet(lib._wasm_pdf_dict_get_val(value, index), key, value);
      if (replacement !== undefined) lib._wasm_pdf_dict_put(value, key, replacement);
    }
  }
  return reached;
}
