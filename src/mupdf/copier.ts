// Copies objects between documents.
import type { PDFDocument, PDFObject } from 'mupdf';
import { lib } from './library';

/** Copies objects with everything they refer to, as PDFGraftMap does, but without recursion along references.
 *  `numbers` maps source to target object numbers; enter pairs beforehand to say what must not be copied again. */
export function copier(source: PDFDocument, target: PDFDocument) {
  const numbers = new Map<number, number>(),
    queue: number[] = [],
    S = source.pointer,
    D = target.pointer;
  const number = (n: number) => {
    let t = numbers.get(n);
    if (t === undefined) {
      numbers.set(n, (t = lib._wasm_pdf_create_object(D) as number));
      queue.push(n);
    }
    return t;
  };
  const build = (o: number): number => {
    // answers a pointer that the caller owns
    if (!o) return 0;
    if (lib._wasm_pdf_is_indirect(o)) return lib._wasm_pdf_new_indirect(D, number(lib._wasm_pdf_to_num(o)));
    if (lib._wasm_pdf_is_array(o)) {
      const a = lib._wasm_pdf_new_array(D);
      for (let i = 0, n = lib._wasm_pdf_array_len(o); i < n; i++) {
        const v = build(lib._wasm_pdf_array_get(o, i));
        lib._wasm_pdf_array_push(a, v);
        lib._wasm_pdf_drop_obj(v);
      }
      return a;
    }
    if (lib._wasm_pdf_is_dict(o)) {
      const d = lib._wasm_pdf_new_dict(D);
      for (let i = 0, n = lib._wasm_pdf_dict_len(o); i < n; i++) {
        const v = build(lib._wasm_pdf_dict_get_val(o, i));
        if (v) lib._wasm_pdf_dict_put(d, lib._wasm_pdf_dict_get_key(o, i), v);
        lib._wasm_pdf_drop_obj(v);
      }
      return d;
    }
    return lib._wasm_pdf_keep_obj(o); // numbers, names, strings belong to no document
  };
  return {
    numbers,
    copy(object: PDFObject): PDFObject {
      const result = build(object.pointer);
      for (let n; (n = queue.pop()) !== undefined;) {
        const to = numbers.get(n)!,
          from = lib._wasm_pdf_new_indirect(S, n),
          body = build(lib._wasm_pdf_resolve_indirect(from));
        lib._wasm_pdf_update_object(D, to, body);
        lib._wasm_pdf_drop_obj(body);
        if (lib._wasm_pdf_is_stream(from)) {
          const raw = lib._wasm_pdf_load_raw_stream(from),
            ref = lib._wasm_pdf_new_indirect(D, to);
          lib._wasm_pdf_update_stream(D, ref, raw, 1);
          lib._wasm_drop_buffer(raw);
          lib._wasm_pdf_drop_obj(ref);
        }
        lib._wasm_pdf_drop_obj(from);
      }
      return target._fromPDFObjectNew(result as any);
    },
  };
}
