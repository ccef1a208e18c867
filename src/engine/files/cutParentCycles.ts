// A field that is its own parent, or its parent's: the PDF library gives up on such a page, and other readers show it.
import type { PDFDocument } from 'mupdf';
import { lib } from '../../mupdf/library';
import { keyPointer, pagePointer } from '../../mupdf/objects/pageEntries';
import { catalogOf, get } from '../base/pdfObjects';

/** Through pointers, since every file with comments or fields is looked through while it is opened. */
export function cutParentCycles(pdf: PDFDocument): void {
  const parentKey = keyPointer(pdf, 'Parent');
  const sound = new Set<number>();
  for (const list of nodeLists(pdf)) {
    for (let position = 0, length = lib._wasm_pdf_array_len(list); position < length; position++) {
      const above = new Set<number>();
      let node = lib._wasm_pdf_array_get(list, position);
      for (let number = lib._wasm_pdf_to_num(node); number && !sound.has(number); number = lib._wasm_pdf_to_num(node)) {
        above.add(number);
        const parent = lib._wasm_pdf_dict_get(node, parentKey);
        if (above.has(lib._wasm_pdf_to_num(parent))) lib._wasm_pdf_dict_del(node, parentKey);
        else node = parent;
      }
      for (const number of above) sound.add(number);
    }
  }
}

function* nodeLists(pdf: PDFDocument): Generator<number> {
  for (let index = 0, count = pdf.countPages(); index < count; index++)
    yield lib._wasm_pdf_dict_get(pagePointer(pdf, index), keyPointer(pdf, 'Annots'));
  yield get(get(catalogOf(pdf), 'AcroForm'), 'Fields').pointer;
}
