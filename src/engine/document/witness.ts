// The protection witness: an empty one-page file that accepts the same passwords as the document it was made from.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { pdfText } from '../../shared/pdfText';

const DEEPEST_VALUE = 6;

/** None for a document without protection, and when anything fails. */
export function protectionWitness(pdf: PDFDocument): Uint8Array | undefined {
  return attempt(() => {
    const trailer = pdf.getTrailer();
    const encrypt = trailer.get('Encrypt');
    if (!encrypt.isDictionary()) return undefined;
    const id = trailer.get('ID');
    const text = witnessFile(print(encrypt), id.isArray() ? ` /ID ${print(id)}` : '');
    return Uint8Array.from(text, character => character.charCodeAt(0));
  });
}

/** MuPDF's answer to the password (0: refused); none when there is no witness or it does not open. */
export function witnessAnswer(witness: Uint8Array | undefined, password: string): number | undefined {
  if (!witness) return undefined;
  return attempt(() =>
    destroyAfter(mupdf.Document.openDocument(witness, 'application/pdf'), file => file.authenticatePassword(password)),
  );
}

function witnessFile(encrypt: string, idEntry: string): string {
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 72 72] >>',
    encrypt,
  ];
  return pdfText(objects, ` /Encrypt 4 0 R${idEntry}`);
}

/** The value with everything that it refers to written in place. */
function print(reference: PDFObject, depth = 0): string {
  if (depth > DEEPEST_VALUE) return 'null';
  const value = reference.resolve();
  if (!value.isDictionary() && !value.isArray()) return value.toString(true, true);
  const entries: string[] = [];
  value.forEach((entry, key) => entries.push((typeof key === 'string' ? `/${key} ` : '') + print(entry, depth + 1)));
  return value.isArray() ? `[${entries.join(' ')}]` : `<<${entries.join('')}>>`;
}
