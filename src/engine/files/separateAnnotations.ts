// Where a program has copied a page by its references, both copies hold the same comments and links, and a change on one page
// would be a change on the other.
import type { PDFDocument, PDFObject } from 'mupdf';
import { lib } from '../../mupdf/library';
import { keyPointer, pagePointer } from '../../mupdf/objects/pageEntries';
import { prepareForNewObjects } from '../../mupdf/objects/references';
import { copyEntries } from '../base/dictionaries';
import { get, subtypeOf } from '../base/pdfObjects';

/** By which an annotation leads to others of its page. */
const TO_OTHERS = ['Popup', 'Parent', 'IRT'];

/** Gives each page after the first of such copies annotations of its own. Fields stay one: their value is the same everywhere. */
export function separateAnnotations(pdf: PDFDocument): void {
  const met = new Set<number>();
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    const numbers = annotationNumbers(pdf, index);
    if (numbers.some(number => met.has(number))) copyAnnotations(pdf, pdf.findPage(index), met);
    for (const number of numbers) met.add(number);
  }
}

/** With that of their list. */
function annotationNumbers(pdf: PDFDocument, pageIndex: number): number[] {
  const list = lib._wasm_pdf_dict_get(pagePointer(pdf, pageIndex), keyPointer(pdf, 'Annots'));
  if (!list) return [];
  const numbers = [lib._wasm_pdf_to_num(list)];
  for (let position = 0, length = lib._wasm_pdf_array_len(list); position < length; position++)
    numbers.push(lib._wasm_pdf_to_num(lib._wasm_pdf_array_get(list, position)));
  return numbers.filter(number => number > 0);
}

function copyAnnotations(pdf: PDFDocument, page: PDFObject, met: ReadonlySet<number>): void {
  prepareForNewObjects(pdf);
  const copies = new Map<number, PDFObject>();
  const list = pdf.newArray();
  get(page, 'Annots').forEach(annotation => {
    const number = annotation.asIndirect();
    const isShared = met.has(number) && annotation.isDictionary() && subtypeOf(annotation) !== 'Widget';
    // A tag leads to the first of them.
    if (isShared) copies.set(number, pdf.addObject(copyEntries(pdf, annotation, key => key !== 'StructParent')));
    list.push(copies.get(number) ?? annotation);
  });
  for (const copy of copies.values()) {
    if (copy.get('P').isDictionary()) copy.put('P', page);
    for (const key of TO_OTHERS) {
      const other = copies.get(copy.get(key).asIndirect());
      if (other) copy.put(key, other);
    }
  }
  page.put('Annots', list);
}
