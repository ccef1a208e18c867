// Reads the PDF library's objects without failing on what is missing or of another kind.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lib, mupdf } from '../../mupdf/library';
import type { Matrix, Rect } from './geometry';
import { latinText } from './latinText';

/**
 * The entry of a dictionary or of a stream's dictionary, else the null object.
 * The key has one character per byte, as the names of a content stream have.
 */
export function get(object: PDFObject, key: string): PDFObject {
  if (!object.isDictionary()) return mupdf.PDFObject.Null;
  return /[\x80-\xff]/.test(key) ? getByBytes(object, key) : object.get(key);
}

/** The package would look such a key up as UTF-8, which are other bytes. */
function getByBytes(dictionary: PDFObject, key: string): PDFObject {
  const count: number = lib._wasm_pdf_dict_len(dictionary.pointer);
  for (let index = 0; index < count; index++) {
    if (nameAt(lib._wasm_pdf_dict_get_key(dictionary.pointer, index)) === key)
      return dictionary._doc._fromPDFObjectKeep(lib._wasm_pdf_dict_get_val(dictionary.pointer, index) as PDFObject['pointer']);
  }
  return mupdf.PDFObject.Null;
}

function nameAt(pointer: number): string {
  const start: number = lib._wasm_pdf_to_name(pointer);
  return latinText(lib.HEAPU8, start, lib.HEAPU8.indexOf(0, start));
}

export function catalogOf(pdf: PDFDocument): PDFObject {
  return pdf.getTrailer().get('Root');
}

export function pageRefs(pdf: PDFDocument): PDFObject[] {
  return Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));
}

/** Without loading the page. */
export function annotationsOf(page: PDFObject): PDFObject[] {
  return elements(get(page, 'Annots')).filter(annotation => annotation.isDictionary());
}

export function subtypeOf(dictionary: PDFObject): string {
  return nameOf(get(dictionary, 'Subtype'));
}

/** A dictionary's keys with their values; none for anything else. */
export function entries(dictionary: PDFObject): [key: string, value: PDFObject][] {
  const found: [string, PDFObject][] = [];
  if (dictionary.isDictionary()) dictionary.forEach((value, key) => found.push([String(key), value]));
  return found;
}

/** An array's elements; none for anything else. */
export function elements(array: PDFObject): PDFObject[] {
  return Array.from({ length: array.length }, (_, index) => array.get(index));
}

/** An array's elements as numbers, 0 for those that are none. Width tables are long, so no handles are made for them. */
export function numbers(array: PDFObject): number[] {
  return Array.from({ length: array.length }, (_, index) => lib._wasm_pdf_to_real(lib._wasm_pdf_array_get(array.pointer, index)));
}

/** The first four numbers of an array as they stand; nothing when it has fewer. */
export function rectOf(array: PDFObject): Rect | undefined {
  return array.length < 4 ? undefined : (numbers(array).slice(0, 4) as Rect);
}

export function matrixOf(array: PDFObject): Matrix | undefined {
  return array.length < 6 ? undefined : (numbers(array).slice(0, 6) as Matrix);
}

/** The text of a name or a string; "" for anything else. */
export function s(object: PDFObject): string {
  if (object.isName()) return object.asName();
  return object.isString() ? object.asString() : '';
}

/** The text of a name; "" for anything else. */
export function nameOf(object: PDFObject): string {
  return object.isName() ? object.asName() : '';
}

/** A name with one character per byte; "" for anything else. As text, two that aren't UTF-8 may look the same. */
export function exactName(object: PDFObject): string {
  return object.isName() ? nameAt(object.pointer) : '';
}

/** The text of a string; "" for anything else. */
export function textOf(object: PDFObject): string {
  return object.isString() ? object.asString() : '';
}

/** The value of a number, else the fallback. */
export function n(object: PDFObject, fallback = 0): number {
  return object.isNumber() ? object.asNumber() : fallback;
}

export function resolved(object: PDFObject): PDFObject {
  return object.isIndirect() ? object.resolve() : object;
}

/** Equal for two handles of one dictionary, also of one that is written in place. */
export function identityOf(dictionary: PDFObject): number {
  return resolved(dictionary).pointer;
}

/** A reference to an object that doesn't exist counts as missing, too. */
export function isPresent(object: PDFObject): boolean {
  return !resolved(object).isNull();
}

/** The object's number, or null for a direct object. */
export function objectId(object: PDFObject): number | null {
  return object.isIndirect() ? object.asIndirect() : null;
}

/** For walks that must end on a circle: true the first time that it is asked about an object, and always for a direct one. */
export function firstVisits(): (object: PDFObject) => boolean {
  const visited = new Set<number>();
  return object => {
    const number = objectId(object);
    if (number === null) return true;
    if (visited.has(number)) return false;
    visited.add(number);
    return true;
  };
}

/** Files have two or three. Behind some thousands, the library is lost. */
const MOST_FILTERS = 100;

/** A copy of a stream's data with its filters applied. `admit` may refuse the length by failing, before the copy is made. */
export function streamBytes(stream: PDFObject, admit?: (length: number) => void): Uint8Array<ArrayBuffer> {
  const filters = get(stream, 'Filter');
  if (filters.isArray() && filters.length > MOST_FILTERS) throw new Error('A part of this file is packed too often to be read.');
  return destroyAfter(stream.readStream(), buffer => {
    admit?.(buffer.getLength());
    return buffer.asUint8Array().slice();
  });
}

/** A stream's data with one character per byte; "" for anything else, and for a stream that can't be decoded. */
export function latin(object: PDFObject): string {
  return (object.isStream() && attempt(() => latinText(streamBytes(object)))) || '';
}
