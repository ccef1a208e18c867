// Makes a picture object of an inline image, so that both can be treated alike.
import type { PDFDocument, PDFObject } from 'mupdf';
import { get, isPresent } from '../../base/pdfObjects';
import type { InlineImage } from '../../content/syntax/inlineImage';
import { name, type Operand } from '../../content/syntax/operands';
import { fullInlineName } from '../../content/syntax/vocabulary';

export function inlineAsObject(pdf: PDFDocument, { dict, data }: InlineImage, resources: PDFObject): PDFObject {
  function asObject(value: Operand): unknown {
    if (value === null || typeof value !== 'object') return value;
    if (Array.isArray(value)) return value.map(asObject);
    if (value.type === 'string') return pdf.newByteString(value.bytes);
    if (value.type === 'dict') return Object.fromEntries([...value.entries].map(([key, entry]) => [key, asObject(entry)]));
    return value.value === 'I' ? 'Indexed' : fullInlineName(value.value);
  }
  const entries = Object.fromEntries([...dict].map(([key, value]) => [key, asObject(value)]));
  const namedSpace = get(get(resources, 'ColorSpace'), name(dict.get('ColorSpace')));
  if (isPresent(namedSpace)) entries.ColorSpace = namedSpace;
  return pdf.addRawStream(data, { ...entries, Type: 'XObject', Subtype: 'Image' });
}
