// The Info dictionary of the trailer, and what the XMP repeats of it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { DESCRIPTION_FIELDS, INFO_KEYS, type Description, type DescriptionField } from '../../shared/description';
import { firstCharacters } from '../base/firstCharacters';
import { pdfDate } from '../base/pdfDate';
import { catalogOf, entries, isPresent, streamBytes, textOf } from '../base/pdfObjects';
import { replaceInStream } from '../base/replaceInStream';
import { decodePDFText } from '../fonts/pdfText';
import { describeInXmp } from './xmpDescription';

const LONGEST_TEXT = 2000;

/** The whole text, which the package's `getMetaData` would cut. */
export function infoText(pdf: PDFDocument, key: string): string {
  return textOf(infoOf(pdf).get(key));
}

export function readDescription(pdf: PDFDocument): Description {
  return Object.fromEntries(DESCRIPTION_FIELDS.map(field => [field, infoText(pdf, INFO_KEYS[field])])) as Description;
}

export function writeDescription(pdf: PDFDocument, description: Description, fields: DescriptionField[]): void {
  if (!infoOf(pdf).isDictionary()) putInfo(pdf, pdf.addObject({}));
  const info = infoOf(pdf);
  for (const field of fields) {
    const text = firstCharacters(description[field].trim(), LONGEST_TEXT);
    if (text) info.put(INFO_KEYS[field], pdf.newString(text));
    else info.delete(INFO_KEYS[field]);
  }
  const metadata = catalogOf(pdf).get('Metadata');
  const bytes = metadata.isStream() ? attempt(() => streamBytes(metadata)) : undefined;
  if (bytes) metadata.writeStream(describeInXmp(packetText(bytes), readDescription(pdf), fields));
}

/** Only where a date stands: somebody may have removed it. */
export function dateModified(pdf: PDFDocument, date: Date): void {
  const info = infoOf(pdf);
  if (isPresent(info.get('ModDate'))) info.put('ModDate', pdf.newString(pdfDate(date)));
  const written = `$1${date.toISOString().slice(0, 19)}Z`;
  replaceInStream(catalogOf(pdf).get('Metadata'), packet => packet.replace(MODIFIED_IN_XMP, written));
}

/** An element, or an attribute of the one around it. */
const MODIFIED_IN_XMP = /(<(?:xmp|xap):ModifyDate>|\s(?:xmp|xap):ModifyDate\s*=\s*["'])[^<"']+/g;

function packetText(bytes: Uint8Array): string {
  const isWide = (bytes[0] === 0xfe && bytes[1] === 0xff) || (bytes[0] === 0xff && bytes[1] === 0xfe);
  return isWide ? decodePDFText(bytes) : new TextDecoder().decode(bytes);
}

/** For before the journal starts. It does not restore the trailer, so undo would miss an Info that stands in there. */
export function makeInfoIndirect(pdf: PDFDocument): void {
  const info = infoOf(pdf);
  if (info.isDictionary() && !info.isIndirect()) putInfo(pdf, pdf.addObject(Object.fromEntries(entries(info))));
}

function infoOf(pdf: PDFDocument): PDFObject {
  return pdf.getTrailer().get('Info');
}

/** Asks for the trailer only now: the first object that is added to a document gives it a new one. */
function putInfo(pdf: PDFDocument, info: PDFObject): void {
  pdf.getTrailer().put('Info', info);
}
