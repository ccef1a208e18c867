// The Info dictionary of the trailer.
import type { PDFDocument } from 'mupdf';
import { DESCRIPTION_FIELDS, INFO_KEYS, type Description, type DescriptionField } from '../../shared/description';
import { firstCharacters } from '../firstCharacters';
import { textOf } from '../pdfObjects';

const LONGEST_TEXT = 2000;

/** The whole text, which the package's `getMetaData` would cut. */
export function infoText(pdf: PDFDocument, key: string): string {
  return textOf(pdf.getTrailer().get('Info', key));
}

export function readDescription(pdf: PDFDocument): Description {
  return Object.fromEntries(DESCRIPTION_FIELDS.map(field => [field, infoText(pdf, INFO_KEYS[field])])) as Description;
}

export function writeDescription(pdf: PDFDocument, description: Description, fields: DescriptionField[]): void {
  const trailer = pdf.getTrailer();
  if (!trailer.get('Info').isDictionary()) trailer.put('Info', pdf.addObject({}));
  const info = trailer.get('Info');
  for (const field of fields) {
    const text = firstCharacters(description[field].trim(), LONGEST_TEXT);
    if (text) info.put(INFO_KEYS[field], pdf.newString(text));
    else info.delete(INFO_KEYS[field]);
  }
}

/** For before the journal starts. It does not record the trailer, so changes of an Info that stands in there could not be undone. */
export function makeInfoIndirect(pdf: PDFDocument): void {
  const trailer = pdf.getTrailer();
  const info = trailer.get('Info');
  if (info.isDictionary() && !info.isIndirect()) trailer.put('Info', pdf.addObject(info));
}
