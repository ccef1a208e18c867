// The size of an attached file. MuPDF can only unpack a stream whole, and a few kilobytes can unpack to gigabytes: so what
// a filter would give is counted first, without keeping it.
import type { PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { elements, isPresent, nameOf, resolved, streamBytes } from '../base/pdfObjects';
import { MAX_ATTACHMENT } from './fileSpec';
import { unpackedLength } from './unpackedLength';

interface Filter {
  name: string;
  parameters: PDFObject;
}

/** The stated size; else the measured one, which stops at the largest size of an attachment and is kept in `measured`. */
export function fileSize(stream: PDFObject, measured: Map<string, number>): number {
  const stated = resolved(stream.get('Params', 'Size'));
  // As text, because `asNumber` has seven digits.
  if (stated.isNumber() && stated.asNumber() >= 0) return Math.trunc(Number(stated.toString()));
  const key = `${stream.asIndirect()} ${stream.get('Length').toString()}`;
  const size = measured.get(key) ?? Math.min(MAX_ATTACHMENT, attempt(() => measure(stream)) ?? 0);
  measured.set(key, size);
  return size;
}

function measure(stream: PDFObject): number {
  const filters = filtersOf(stream);
  // The stored bytes of such a stream are still encrypted, and only its own document has the key.
  if (filters.some(({ name }) => name === 'Crypt')) return destroyAfter(stream.readStream(), buffer => buffer.getLength());

  let data = destroyAfter(stream.readRawStream(), buffer => buffer.asUint8Array().slice());
  for (const filter of filters) {
    const length = unpackedLength(data, filter.name, filter.parameters, MAX_ATTACHMENT);
    const isFinal = filter === filters.at(-1) && !isPresent(filter.parameters.get('Predictor'));
    if (length !== undefined && (isFinal || length >= MAX_ATTACHMENT)) return length;
    data = unpack(data, filter, stream);
  }
  return data.length;
}

function filtersOf(stream: PDFObject): Filter[] {
  const asList = (value: PDFObject) => (value.isArray() ? elements(value) : [value].filter(isPresent));
  const parameters = asList(stream.get('DecodeParms'));
  return asList(stream.get('Filter')).map((name, at) => ({
    name: nameOf(name),
    parameters: parameters[at] ?? mupdf.PDFObject.Null,
  }));
}

/** Applies one filter, in a document of its own. */
function unpack(data: Uint8Array, { name, parameters }: Filter, source: PDFObject): Uint8Array<ArrayBuffer> {
  return destroyAfter(new mupdf.PDFDocument(), scratch => {
    const dictionary = { Filter: name, DecodeParms: copier(source._doc, scratch).copy(parameters) };
    const stream = destroyAfter(new mupdf.Buffer(data), buffer => scratch.addRawStream(buffer, dictionary));
    return streamBytes(stream);
  });
}
