// The Filespec dictionary, which names a file and may hold it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { pdfDate } from '../base/pdfDate';
import { textOf } from '../base/pdfObjects';

export const MAX_ATTACHMENT = 512 * 2 ** 20;

const NAME_KEYS = ['UF', 'F', 'DOS', 'Unix', 'Mac'];
const MEDIA_TYPE = /^[\w.+-]+\/[\w.+-]+$/;

export function fileName(spec: PDFObject, fallback: string): string {
  return NAME_KEYS.map(key => textOf(spec.get(key))).find(Boolean) ?? fallback;
}

export function embeddedStream(spec: PDFObject): PDFObject | undefined {
  return [spec.get('EF', 'UF'), spec.get('EF', 'F')].find(stream => stream.isStream());
}

/** Adds a file to the document. The package's `addEmbeddedFile` would leave an undo step open for good. */
export function fileSpec(pdf: PDFDocument, name: string, mime: string | undefined, bytes: ArrayBuffer): PDFObject {
  const now = pdfDate(new Date());
  const dictionary = {
    Type: 'EmbeddedFile',
    ...(mime && MEDIA_TYPE.test(mime) && { Subtype: mime }),
    Params: { Size: bytes.byteLength, CreationDate: pdf.newString(now), ModDate: pdf.newString(now) },
  };
  const stream = destroyAfter(new mupdf.Buffer(bytes), buffer => pdf.addStream(buffer, dictionary));
  return pdf.addObject({ Type: 'Filespec', F: pdf.newString(name), UF: pdf.newString(name), EF: { F: stream, UF: stream } });
}
