// Copies and writes whole documents. Saving changes the document that is saved, so only throw-away copies ever are, each once.
import type { PDFDocument, PDFObject } from 'mupdf';
import { messageOf } from '../../shared/errorCodes';
import { attempt } from '../attempt';
import { copier } from '../objects/copier';
import { decryptCopies } from './cryptFilter';
import { destroyAfter, destroyOnFailure } from '../destroyAfter';
import { lacksMemory, lib, mupdf, trapped } from '../library';
import { readObjects } from '../objects/readObjects';
import { followReferences, NULL, ROOTS, type Visit } from '../objects/references';
import { reopenPdf, writePdf, type WriteOptions } from './wholeFiles';

/** Of the trailer, a copy keeps only these. */
const KEPT_IN_TRAILER = ['Size', 'ID', ...ROOTS];
/** MuPDF would draw the file id's second half anew, and no two saves of one document would be equal. */
const SAME_ID = { 'regenerate-id': false };
/** MuPDF's compact printing writes the empty name and what follows it as one name, and always prints object streams so. */
const SPACED_OUT = { pretty: true, objstms: false };
/** With these a form's maker has allowed Adobe's free reader to save it. */
const USAGE_RIGHTS = ['UR3', 'UR'];
const PDF_A_PART = /pdfaid:part\s*(?:>|=\s*["'])\s*(\d)/;

/**
 * The bytes of a full new file: compressed, with object streams and without encryption unless `options` say otherwise.
 * `prepare` may change the copy that is written.
 */
export function save(
  doc: PDFDocument,
  options: WriteOptions = {},
  prepare?: (copy: PDFDocument) => void,
): Uint8Array<ArrayBuffer> {
  const write = (copy: PDFDocument) => {
    prepare?.(copy);
    return saveThrowAway(copy, options);
  };
  try {
    return destroyAfter(copyDocument(doc), write);
  } catch (error) {
    if (!messageOf(error).includes('index out of bounds')) throw error;
    return destroyAfter(copyDocument(doc), copy => {
      if (!padDecodeParms(copy)) throw error;
      return write(copy);
    });
  }
}

/** As `save`, without the copy: for a document that was made to be saved, and is of no use afterwards. */
export function saveThrowAway(doc: PDFDocument, options: WriteOptions = {}): Uint8Array<ArrayBuffer> {
  const { hasEmptyName } = tidy(doc);
  if (options.encrypt && options.encrypt !== 'none') unpackEmptyStreams(doc);
  const allOptions = {
    compress: true,
    objstms: claimedPdfA(doc) !== 1, // which forbids them
    ...SAME_ID,
    ...options,
    ...(hasEmptyName && SPACED_OUT),
  };
  // As an object: in an option text a comma would end a password.
  return writePdf(doc, allOptions);
}

/** An independent, unencrypted copy with the same object numbers. The document and its journal stay as they are. */
export function copyDocument(doc: PDFDocument): PDFDocument {
  readObjects(doc); // so that no repair happens in the middle of writing
  let copy: PDFDocument;
  try {
    copy = reopenPdf(doc, { encrypt: 'none', ...SAME_ID, ...SPACED_OUT });
  } catch (error) {
    // The other way takes the whole file into MuPDF's heap, which would stay as large for good.
    if (trapped(error) || lacksMemory(error)) throw error;
    return copyObjectByObject(doc);
  }
  return destroyOnFailure(copy, () => decryptCopies(doc, copy));
}

/** Frees every object that the catalog and Info do not reach. The write option "garbage" recurses, and long chains crash it. */
function sweep(doc: PDFDocument, visit?: Visit): number {
  const reached = followReferences(doc, visit);
  let freed = 0;
  for (let number = 1; number < reached.length; number++) {
    if (reached[number]) continue;
    doc.deleteObject(number);
    freed++;
  }
  return freed;
}

/** Leaves what is worth writing, in a form that MuPDF writes correctly. */
function tidy(doc: PDFDocument): { hasEmptyName: boolean } {
  destroyAfter(doc.getTrailer(), trailer => {
    const keys: string[] = [];
    trailer.forEach((_value, key) => keys.push(String(key)));
    for (const key of keys) if (!KEPT_IN_TRAILER.includes(key)) trailer.delete(key);
    // They are signed, so that in a file written anew they only make that reader complain at each opening, and refuse to save.
    const permissions = trailer.get('Root', 'Perms');
    if (permissions.isDictionary()) for (const key of USAGE_RIGHTS) permissions.delete(key);
    const id = trailer.get('ID');
    if (id.isArray()) trailer.put('ID', [id.get(0).resolve(), id.get(1).resolve()]); // the sweep frees what only the id reaches
    if (!trailer.get('ID', 0).isString() || !trailer.get('ID', 1).isString()) trailer.delete('ID');
  });
  let hasEmptyName = false;
  sweep(doc, (value, key) => {
    hasEmptyName ||= isEmptyName(key) || isEmptyName(value);
    return plainValueBehind(value);
  });
  return { hasEmptyName };
}

function isEmptyName(value: number): boolean {
  return lib._wasm_pdf_is_name(value) !== 0 && lib.HEAPU8[lib._wasm_pdf_to_name(value)] === 0;
}

/** In an object stream MuPDF writes nothing between such values, so that they run together: they must not be objects. */
function plainValueBehind(reference: number): number | undefined {
  if (!lib._wasm_pdf_is_indirect(reference)) return undefined;
  const value = lib._wasm_pdf_resolve_indirect(reference);
  const isPlain = value === NULL || lib._wasm_pdf_is_bool(value) || lib._wasm_pdf_is_real(value) || lib._wasm_pdf_is_name(value);
  return isPlain ? value : undefined;
}

/** The part of the archive standard that the document says it keeps to; 0 for none. */
export function claimedPdfA(doc: PDFDocument): number {
  const metadata = doc.getTrailer().get('Root', 'Metadata');
  const text = metadata.isStream() ? attempt(() => destroyAfter(metadata.readStream(), data => data.asString())) : undefined;
  return Number(PDF_A_PART.exec(text ?? '')?.[1] ?? 0);
}

/** Gives each stream as many decode parameters as filters, without which MuPDF cannot compress it. Answers how many it mended. */
function padDecodeParms(doc: PDFDocument): number {
  let mended = 0;
  for (let number = 1, count = doc.countObjects(); number < count; number++) {
    if (destroyAfter(doc.newIndirect(number), object => object.isStream() && padStream(object))) mended++;
  }
  return mended;
}

/** MuPDF states that such a stream were as long as if it had been encrypted, unless it packs it itself. */
function unpackEmptyStreams(doc: PDFDocument): void {
  for (let number = 1, count = doc.countObjects(); number < count; number++) {
    destroyAfter(doc.newIndirect(number), object => {
      if (!object.isStream() || object.get('Length').asNumber() !== 0) return;
      if (destroyAfter(object.readRawStream(), data => data.getLength()) > 0) return;
      for (const key of ['Filter', 'DecodeParms']) object.delete(key);
    });
  }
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

/** For a document that MuPDF cannot write because one of its objects is unreadable. */
function copyObjectByObject(doc: PDFDocument): PDFDocument {
  return destroyOnFailure(new mupdf.PDFDocument(), copy => {
    const copyTrailer = copy.getTrailer();
    for (const key of ROOTS) copyTrailer.delete(key);
    sweep(copy);
    const objects = copier(doc, copy, { keepNumbers: true, tolerant: true });
    for (const key of [...ROOTS, 'ID']) {
      const value = doc.getTrailer().get(key);
      if (value.isDictionary() || value.isArray()) copyTrailer.put(key, objects.copy(value));
    }
  });
}
