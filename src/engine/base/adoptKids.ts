// Some forms list a widget among a field's kids, and the widget doesn't name that field. It would have no name, no type and, on
// the page, no text.
import type { PDFDocument, PDFObject } from 'mupdf';
import { lib } from '../../mupdf/library';
import { keyPointer } from '../../mupdf/objects/pageEntries';
import { catalogOf, get } from './pdfObjects';

/** Into the document's own memory: use it at once. */
type Pointer = PDFObject['pointer'];

/** Gives such kids their `Parent`. With the journal on, they are of pages that a change has just brought in, and this joins it. */
export function adoptKids(pdf: PDFDocument): void {
  const strays = findStrays(pdf);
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
  return isStrayAt(node._doc, node.pointer);
}

/** Through pointers, since every form is looked through while it is opened. */
function findStrays(pdf: PDFDocument): { kid: PDFObject; parent: PDFObject }[] {
  const strays: { kid: Pointer; parent: Pointer }[] = [];
  const visited = new Set([0]);
  const fields = elementsAt(get(get(catalogOf(pdf), 'AcroForm'), 'Fields').pointer);
  for (const parent of fields) {
    const number = lib._wasm_pdf_to_num(parent);
    if (visited.has(number)) continue;
    visited.add(number);
    for (const kid of elementsAt(entryAt(pdf, parent, 'Kids'))) {
      if (isStrayAt(pdf, kid)) strays.push({ kid, parent });
      else fields.push(kid);
    }
  }
  return strays.map(({ kid, parent }) => ({ kid: pdf._fromPDFObjectKeep(kid), parent: pdf._fromPDFObjectKeep(parent) }));
}

function isStrayAt(pdf: PDFDocument, node: Pointer): boolean {
  const lacks = (key: string) => !entryAt(pdf, node, key);
  return Boolean(lib._wasm_pdf_is_dict(node)) && ['Parent', 'T', 'Kids'].every(lacks);
}

function entryAt(pdf: PDFDocument, node: Pointer, key: string): Pointer {
  return lib._wasm_pdf_dict_get(node, keyPointer(pdf, key)) as Pointer;
}

function elementsAt(array: Pointer): Pointer[] {
  const length: number = lib._wasm_pdf_array_len(array);
  return Array.from({ length }, (_, index) => lib._wasm_pdf_array_get(array, index) as Pointer);
}
