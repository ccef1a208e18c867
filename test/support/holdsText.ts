// Searches a whole file for a text that should be gone.
import type { PDFDocument } from 'mupdf';
import { latin } from '../../src/engine/base/pdfObjects';
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { mupdf } from '../../src/mupdf/library';

/** Plain, in UTF-16, in hexadecimal digits, or cut into pieces of a `TJ`. `unpacked` has one character per byte. */
export function holdsText(unpacked: string, text: string): boolean {
  const joined = unpacked.replace(/\)[-\d.\s]*\(|>[-\d.\s]*</g, '');
  const encodings = [Buffer.from(text), Buffer.from(text, 'utf16le').swap16()];
  const forms = encodings.flatMap(bytes => [
    bytes.toString('latin1'),
    bytes.toString('hex'),
    bytes.toString('hex').toUpperCase(),
  ]);
  return forms.some(form => unpacked.includes(form) || joined.includes(form));
}

/** Every object of a file, used or not, with its stream unpacked. The PDF library must have been started. */
export function unpackedText(bytes: Uint8Array | ArrayBuffer): string {
  return destroyAfter(mupdf.Document.openDocument(bytes, 'application/pdf') as PDFDocument, pdf => {
    const objects = Array.from({ length: pdf.countObjects() - 1 }, (_, index) => pdf.newIndirect(index + 1));
    return objects.map(object => `${object.resolve().toString()}\n${latin(object)}`).join('\n');
  });
}
