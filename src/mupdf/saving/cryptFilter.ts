// A stream may name a Crypt filter of its own. MuPDF then copies and writes it as it is stored, without the key that it needs.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../destroyAfter';
import { lib } from '../library';

const CRYPT = 'Crypt';
/** The one filter that reading a stream doesn't undo. */
const JPEG_2000 = 'JPXDecode';

/** Where the source's stream has a Crypt filter, its copy in the target gets the clear data and loses that filter. */
export function decryptCopy(source: PDFDocument, number: number, target: PDFDocument, copyNumber: number): void {
  destroyAfter(source.newIndirect(number), original => {
    const filters = destroyAfter(original.get('Filter'), listOf).map(filter => destroyAfter(filter, () => filter.asName()));
    if (filters[0] !== CRYPT) return;
    destroyAfter(target.newIndirect(copyNumber), copy => {
      const parameters = listOf(original.get('DecodeParms'));
      const method = parameters[0]?.isDictionary() ? parameters[0].get('Name').asName() : '';
      if (method === '' || method === 'Identity') return dropFirstFilter(copy);
      destroyAfter(original.readStream(), data => copy.writeStream(data));
      if (filters.includes(JPEG_2000)) copy.put('Filter', JPEG_2000);
    });
  });
}

/** For a copy in which every object has kept its number. */
export function decryptCopies(source: PDFDocument, copy: PDFDocument): void {
  for (let number = 1, count = source.countObjects(); number < count; number++) {
    const reference = lib._wasm_pdf_new_indirect(source.pointer, number);
    const isStream = lib._wasm_pdf_is_stream(reference);
    lib._wasm_pdf_drop_obj(reference);
    if (isStream) decryptCopy(source, number, copy, number);
  }
}

function listOf(value: PDFObject): PDFObject[] {
  if (value.isArray()) return Array.from({ length: value.length }, (_, index) => value.get(index));
  return value.isNull() ? [] : [value.resolve()];
}

function dropFirstFilter(stream: PDFObject): void {
  for (const key of ['Filter', 'DecodeParms']) {
    const rest = listOf(stream.get(key)).slice(1);
    if (rest.length) stream.put(key, rest);
    else stream.delete(key);
  }
}
