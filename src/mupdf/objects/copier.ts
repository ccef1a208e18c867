// Copies objects between documents. MuPDF's own graft recurses along references and silently drops the end of long chains.
import type { PDFDocument, PDFObject } from 'mupdf';
import { decryptCopy } from '../saving/cryptFilter';
import { lacksMemory, lib, trapped } from '../library';

export interface Copier {
  /** Source to target object numbers. Enter pairs beforehand to say what must not be copied. */
  numbers: Map<number, number>;
  /** Copies the object with everything that it refers to, and what several calls share only once. */
  copy(object: PDFObject): PDFObject;
}

export interface CopierOptions {
  /** For a target that holds nothing worth keeping: each object gets the number that it has in the source. */
  keepNumbers?: boolean;
  /** A stream whose data cannot be read arrives empty instead of failing the copy. */
  tolerant?: boolean;
  /** References to these source objects are dropped, unless `numbers` says what stands for them. */
  leftOut?: ReadonlySet<number>;
  /** By source object number, a dictionary of the source to copy in place of the object's own. A stream keeps its data. */
  standIns?: ReadonlyMap<number, PDFObject>;
}

/** When source and target are the same document, references stay as they are: only what an object holds in place is copied. */
export function copier(source: PDFDocument, target: PDFDocument, options: CopierOptions = {}): Copier {
  const { keepNumbers, tolerant, leftOut, standIns } = options;
  const numbers = new Map<number, number>();
  const waiting: number[] = [];

  /** 0 for a reference to an object that is not there or is left out. */
  function targetNumber(number: number): number {
    const known = numbers.get(number);
    if (known !== undefined) return known;
    if (number <= 0 || number >= source.countObjects() || leftOut?.has(number)) return 0;
    if (!keepNumbers && isNothing(number)) return 0;
    while (keepNumbers && target.countObjects() <= number) lib._wasm_pdf_create_object(target.pointer);
    const given = keepNumbers ? number : lib._wasm_pdf_create_object(target.pointer);
    numbers.set(number, given);
    waiting.push(number);
    return given;
  }

  /** The copy of such an object would look like one that an undo has taken away. */
  function isNothing(number: number): boolean {
    const reference = lib._wasm_pdf_new_indirect(source.pointer, number);
    const object = lib._wasm_pdf_resolve_indirect(reference);
    lib._wasm_pdf_drop_obj(reference);
    return object === 0;
  }

  /** Works on pointers, which is several times faster than on wrappers. The caller owns the one that is answered. */
  function copyValue(value: number): number {
    if (lib._wasm_pdf_is_indirect(value)) {
      // Made anew, it would lose its generation, and most readers would then find nothing there.
      if (source === target) return lib._wasm_pdf_keep_obj(value);
      const number = targetNumber(lib._wasm_pdf_to_num(value));
      return number && lib._wasm_pdf_new_indirect(target.pointer, number);
    }
    if (lib._wasm_pdf_is_array(value)) return copyArray(value);
    if (lib._wasm_pdf_is_dict(value)) return copyDictionary(value);
    return lib._wasm_pdf_keep_obj(value); // numbers, names and strings belong to no document
  }

  function copyArray(array: number): number {
    const copy = lib._wasm_pdf_new_array(target.pointer);
    for (let index = 0, length = lib._wasm_pdf_array_len(array); index < length; index++) {
      dropAfter(copyValue(lib._wasm_pdf_array_get(array, index)), item => lib._wasm_pdf_array_push(copy, item));
    }
    return copy;
  }

  function copyDictionary(dictionary: number): number {
    const copy = lib._wasm_pdf_new_dict(target.pointer);
    for (let index = 0, length = lib._wasm_pdf_dict_len(dictionary); index < length; index++) {
      const value = copyValue(lib._wasm_pdf_dict_get_val(dictionary, index));
      if (value) dropAfter(value, () => lib._wasm_pdf_dict_put(copy, lib._wasm_pdf_dict_get_key(dictionary, index), value));
    }
    return copy;
  }

  function copyNumbered(from: number, to: number): void {
    dropAfter(lib._wasm_pdf_new_indirect(source.pointer, from), original => {
      const body = copyValue(standIns?.get(from)?.pointer ?? lib._wasm_pdf_resolve_indirect(original));
      if (!body) return;
      dropAfter(body, () => lib._wasm_pdf_update_object(target.pointer, to, body));
      if (!lib._wasm_pdf_is_stream(original)) return;
      copyStreamData(original, to);
      decryptCopy(source, from, target, to);
    });
  }

  function copyStreamData(original: number, to: number): void {
    const data = tolerant ? rawDataOrNone(original) : lib._wasm_pdf_load_raw_stream(original);
    try {
      dropAfter(lib._wasm_pdf_new_indirect(target.pointer, to), copy =>
        lib._wasm_pdf_update_stream(target.pointer, copy, data, 1),
      );
    } finally {
      lib._wasm_drop_buffer(data);
    }
  }

  return {
    numbers,
    copy(object) {
      const copy = target._fromPDFObjectNew(copyValue(object.pointer) as PDFObject['pointer']);
      for (let number = waiting.pop(); number !== undefined; number = waiting.pop()) copyNumbered(number, numbers.get(number)!);
      return copy;
    },
  };
}

/** A lack of memory says nothing against the stream, so it still fails. */
function rawDataOrNone(stream: number): number {
  try {
    return lib._wasm_pdf_load_raw_stream(stream);
  } catch (error) {
    if (trapped(error) || lacksMemory(error)) throw error;
    return lib._wasm_new_buffer(0);
  }
}

function dropAfter(pointer: number, work: (pointer: number) => void): void {
  try {
    work(pointer);
  } finally {
    lib._wasm_pdf_drop_obj(pointer);
  }
}
