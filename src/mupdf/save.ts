// Copies and writes whole documents. Saving changes the document that is saved, so only throw-away copies ever are, each once.
import type { PDFDocument, PDFObject } from 'mupdf';
import { messageOf } from '../shared/errorCodes';
import { attempt } from './attempt';
import { copier } from './copier';
import { destroyAfter } from './destroyAfter';
import { mupdf } from './library';
import { readObjects } from './readObjects';
import { followReferences, ROOTS } from './references';

/** MuPDF's write options by name, such as `encrypt`, `user-password` and `permissions`. */
export type WriteOptions = Record<string, string | number | boolean>;

/** The bytes of a full new file: compressed, with object streams and without encryption unless `options` say otherwise. */
export function save(doc: PDFDocument, options: WriteOptions = {}): Uint8Array<ArrayBuffer> {
  const allOptions = { compress: true, objstms: true, ...options };
  try {
    return destroyAfter(deepCopy(doc), copy => write(copy, allOptions));
  } catch (error) {
    if (!messageOf(error).includes('index out of bounds')) throw error;
    return destroyAfter(deepCopy(doc), copy => {
      if (!padDecodeParms(copy)) throw error;
      return write(copy, allOptions);
    });
  }
}

/** A copy of what the catalog and Info reach, and of nothing else: no encryption, no file id, no removed content. */
export function deepCopy(doc: PDFDocument): PDFDocument {
  const copy = copyDocument(doc);
  try {
    destroyAfter(copy.getTrailer(), trailer => {
      const keys: string[] = [];
      trailer.forEach((_value, key) => keys.push(String(key)));
      for (const key of keys) if (key !== 'Size' && !ROOTS.includes(key)) trailer.delete(key);
    });
    sweep(copy);
    return copy;
  } catch (error) {
    copy.destroy();
    throw error;
  }
}

/** An independent, unencrypted copy with the same object numbers. The document and its journal stay as they are. */
export function copyDocument(doc: PDFDocument): PDFDocument {
  readObjects(doc); // so that no repair happens in the middle of writing
  const reopen = () =>
    destroyAfter(
      doc.saveToBuffer({ encrypt: 'none' }),
      buffer => mupdf.Document.openDocument(buffer, 'application/pdf') as PDFDocument,
    );
  return attempt(reopen) ?? copyObjectByObject(doc);
}

/** Frees every object that the catalog and Info do not reach. The write option "garbage" recurses, and long chains crash it. */
export function sweep(doc: PDFDocument): number {
  const reached = followReferences(doc);
  let freed = 0;
  for (let number = 1; number < reached.length; number++) {
    if (reached[number]) continue;
    doc.deleteObject(number);
    freed++;
  }
  return freed;
}

/** Gives each stream as many decode parameters as filters, without which MuPDF cannot compress it. Answers how many it mended. */
export function padDecodeParms(doc: PDFDocument): number {
  let mended = 0;
  for (let number = 1, count = doc.countObjects(); number < count; number++) {
    if (destroyAfter(doc.newIndirect(number), object => object.isStream() && padStream(object))) mended++;
  }
  return mended;
}

function padStream(stream: PDFObject): boolean {
  const parameters = stream.get('DecodeParms');
  const filters = stream.get('Filter');
  if (!parameters.isArray()) return false;
  if (!filters.isArray() && parameters.length === 0) {
    stream.delete('DecodeParms');
    return true;
  }
  const isShort = parameters.length < filters.length;
  while (parameters.length < filters.length) parameters.push(null);
  return isShort;
}

function write(copy: PDFDocument, options: WriteOptions): Uint8Array<ArrayBuffer> {
  // As an object: in an option text a comma would end a password.
  return destroyAfter(copy.saveToBuffer(options), buffer => buffer.asUint8Array().slice());
}

/** For a document that MuPDF cannot write because one of its objects is unreadable. */
function copyObjectByObject(doc: PDFDocument): PDFDocument {
  const copy = new mupdf.PDFDocument();
  try {
    const copyTrailer = copy.getTrailer();
    for (const key of ROOTS) copyTrailer.delete(key);
    sweep(copy);
    const objects = copier(doc, copy, { keepNumbers: true, tolerant: true });
    for (const key of ROOTS) {
      const value = doc.getTrailer().get(key);
      if (value.isDictionary()) copyTrailer.put(key, objects.copy(value));
    }
    return copy;
  } catch (error) {
    copy.destroy();
    throw error;
  }
}
