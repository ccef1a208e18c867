// Copies and thins out dictionaries and arrays. Keys keep their bytes, which the package would read and write as UTF-8.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lib } from '../../mupdf/library';
import { keyPointer } from '../../mupdf/objects/pageEntries';
import { walkValues } from '../../mupdf/objects/references';
import { latinText } from './latinText';

/** The key has one character per byte. */
export type EntryTest = (key: string, value: PDFObject) => boolean;

/** A new dictionary with the entries that pass. What they hold in place is copied, references stay as they are. */
export function copyEntries(pdf: PDFDocument, dictionary: PDFObject, keeps: EntryTest = () => true): PDFObject {
  const copy = pdf.newDictionary();
  const values = copier(pdf, pdf);
  for (const { key, value } of entriesThat(dictionary, keeps))
    lib._wasm_pdf_dict_put(copy.pointer, key, values.copy(value).pointer);
  return copy;
}

/** Keeps the stored bytes, of which another reader may unpack more than we can. */
export function copyStream(pdf: PDFDocument, stream: PDFObject, keeps: EntryTest = () => true): PDFObject {
  const entries = copyEntries(pdf, stream, (key, value) => key !== 'Length' && keeps(key, value));
  return destroyAfter(stream.readRawStream(), data => pdf.addRawStream(data, entries));
}

/** Answers how many it has deleted. */
export function deleteEntries(dictionary: PDFObject, goes: EntryTest): number {
  const found = entriesThat(dictionary, goes);
  for (const { key } of found) lib._wasm_pdf_dict_del(dictionary.pointer, key);
  return found.length;
}

/** For what was removed while tags, replies or actions may still lead to it: they keep nothing of it in the saved file. */
export function emptyDictionary(dictionary: PDFObject): void {
  deleteEntries(dictionary, key => key !== 'Type' && key !== 'Subtype');
  if (dictionary.isStream()) dictionary.writeRawStream('');
}

export function entryCount(dictionary: PDFObject): number {
  return lib._wasm_pdf_dict_len(dictionary.pointer);
}

/** The dictionary under the key, which is put there when the entry is missing or something else. */
export function dictionaryAt(holder: PDFObject, key: string): PDFObject {
  return holder.get(key).isDictionary() ? holder.get(key) : holder.put(key, {});
}

/** Gives the page resources of its own, and answers their list of this category, which may be changed without harm to others. */
export function ownResourceList(pdf: PDFDocument, page: PDFObject, category: string): PDFObject {
  return ownList(pdf, page.put('Resources', copyEntries(pdf, page.getInheritable('Resources'))), category);
}

/** The same for resources that belong to one page or form already. */
export function ownList(pdf: PDFDocument, resources: PDFObject, category: string): PDFObject {
  const list = resources.get(category);
  return list.isIndirect() ? resources.put(category, copyEntries(pdf, list)) : dictionaryAt(resources, category);
}

/** The array under the key, which is put there when the entry is missing or something else. */
export function arrayAt(holder: PDFObject, key: string): PDFObject {
  return holder.get(key).isArray() ? holder.get(key) : holder.put(key, []);
}

/** Answers how many it has deleted. */
export function deleteFromArray(array: PDFObject, goes: (element: PDFObject) => boolean): number {
  const lengthBefore = array.length;
  for (let index = lengthBefore - 1; index >= 0; index--) if (goes(array.get(index))) array.delete(index);
  return lengthBefore - array.length;
}

/** Every dictionary of the document that has this key, wherever it stands. */
export function dictionariesWith(pdf: PDFDocument, key: string): PDFObject[] {
  const wanted = keyPointer(pdf, key);
  const found = new Map<number, PDFObject>();
  walkValues(pdf, value => {
    if (!lib._wasm_pdf_dict_get(value, wanted)) return undefined;
    found.set(lib._wasm_pdf_resolve_indirect(value), pdf._fromPDFObjectKeep(value as PDFObject['pointer']));
    return undefined;
  });
  return [...found.values()];
}

function entriesThat(dictionary: PDFObject, passes: EntryTest): { key: number; value: PDFObject }[] {
  const found = [];
  for (let index = 0, count = dictionary.pointer && lib._wasm_pdf_dict_len(dictionary.pointer); index < count; index++) {
    const key = lib._wasm_pdf_dict_get_key(dictionary.pointer, index);
    const start = lib._wasm_pdf_to_name(key);
    const text = latinText(lib.HEAPU8, start, lib.HEAPU8.indexOf(0, start));
    const value = dictionary._doc._fromPDFObjectKeep(
      lib._wasm_pdf_dict_get_val(dictionary.pointer, index) as PDFObject['pointer'],
    );
    if (passes(text, value)) found.push({ key, value });
  }
  return found;
}
