// Copies and writes whole documents. Saving changes the document that is saved, so only throw-away copies ever are.
import type { PDFDocument } from 'mupdf';
import { lib, mupdf } from './library';

/** An independent copy of a live document; the live one, its object numbers and its journal stay as they are. */
export function copyDocument(doc: PDFDocument): PDFDocument {
  const buffer = doc.saveToBuffer({ encrypt: 'none' });
  try {
    return mupdf.Document.openDocument(buffer, 'application/pdf') as PDFDocument;
  } finally {
    buffer.destroy();
  }
}

/** Frees every object that Root and Info do not reach. Does not recurse, unlike the save option "garbage". */
export function sweep(doc: PDFDocument): number {
  const count = doc.countObjects(),
    seen = new Uint8Array(count),
    trailer = doc.getTrailer(),
    stack: number[] = [];
  const root = trailer.get('Root'),
    info = trailer.get('Info');
  stack.push(root.pointer, info.pointer);
  while (stack.length) {
    let o = stack.pop()!;
    if (!o) continue;
    if (lib._wasm_pdf_is_indirect(o)) {
      const n = lib._wasm_pdf_to_num(o);
      if (n <= 0 || n >= count || seen[n]) continue;
      seen[n] = 1;
      o = lib._wasm_pdf_resolve_indirect(o);
      if (!o) continue;
    }
    if (lib._wasm_pdf_is_array(o))
      for (let i = lib._wasm_pdf_array_len(o) - 1; i >= 0; i--) stack.push(lib._wasm_pdf_array_get(o, i));
    else if (lib._wasm_pdf_is_dict(o))
      for (let i = lib._wasm_pdf_dict_len(o) - 1; i >= 0; i--) stack.push(lib._wasm_pdf_dict_get_val(o, i));
  }
  for (const o of [root, info, trailer]) o.destroy();
  let freed = 0;
  for (let n = 1; n < count; n++)
    if (!seen[n]) {
      doc.deleteObject(n);
      freed++;
    }
  return freed;
}

/** The bytes of a full new file. `options` are write options such as {encrypt, "user-password", "owner-password", permissions}. */
export function save(doc: PDFDocument, options: Record<string, unknown> = {}): Uint8Array<ArrayBuffer> {
  const copy = copyDocument(doc);
  try {
    const trailer = copy.getTrailer();
    trailer.delete('ID');
    trailer.destroy();
    sweep(copy);
    const buffer = copy.saveToBuffer({ compress: true, objstms: true, ...options });
    try {
      return buffer.asUint8Array().slice();
    } finally {
      buffer.destroy();
    }
  } finally {
    copy.destroy();
  }
}
