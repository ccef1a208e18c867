// Reads page objects through pointers. Every change lists all pages, and wrappers would make that several times slower.
// A pointer is the document's: use it at once, and do not drop it.
import type { PDFDocument } from 'mupdf';
import { lib } from '../library';

/** A handful of keys, which are made once and kept. */
const keys = new Map<string, number>();

export function pagePointer(pdf: PDFDocument, index: number): number {
  return lib._wasm_pdf_lookup_page_obj(pdf.pointer, index);
}

export function pageObjectNumber(pdf: PDFDocument, index: number): number {
  return lib._wasm_pdf_to_num(pagePointer(pdf, index));
}

export function keyPointer(pdf: PDFDocument, key: string): number {
  if (!keys.has(key)) keys.set(key, lib._wasm_pdf_keep_obj(pdf.newName(key).pointer));
  return keys.get(key)!;
}
