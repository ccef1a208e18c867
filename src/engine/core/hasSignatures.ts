// Tells whether a document is digitally signed.
import type { PDFDocument, PDFObject } from 'mupdf';
import { get, isPresent, resolved } from '../base/pdfObjects';
import { fieldNodes, inherited, typeOf } from '../forms/fieldTree';

const [LESS, GREATER] = [60, 62];

const signatures = (pdf: PDFDocument) =>
  fieldNodes(pdf)
    .filter(node => typeOf(node) === 'signature')
    .map(node => inherited(node, 'V'))
    .filter(isPresent);

/** True when a signature field holds a signature. */
export function hasSignatures(pdf: PDFDocument): boolean {
  return signatures(pdf).length > 0;
}

/** Whether a signature may still be valid in this file. After a change was saved, none stands where it says. */
export function mayHaveValidSignature(pdf: PDFDocument, file: Uint8Array): boolean {
  return signatures(pdf).some(value => standsWhereItSays(get(value, 'ByteRange'), file));
}

/** What isn't signed between the two ranges is the signature itself, in angle brackets. */
function standsWhereItSays(ranges: PDFObject, file: Uint8Array): boolean {
  if (!ranges.isArray() || ranges.length !== 4) return true;
  // As text, because `asNumber` has seven digits.
  const [start = 0, length = 0, next = 0] = [0, 1, 2].map(index => Number(resolved(ranges.get(index)).toString()));
  const has = (sign: number, at: number) => file[at - 1] === sign || file[at] === sign;
  return has(LESS, start + length) && has(GREATER, next);
}
