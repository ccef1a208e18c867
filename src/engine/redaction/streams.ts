// Makes the streams that take the place of changed ones.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { saveThrowAway } from '../../mupdf/saving/save';
import { openPdf } from '../../mupdf/saving/wholeFiles';
import { joinBytes } from '../../shared/joinBytes';
import { copyEntries } from '../base/dictionaries';
import { catalogOf, nameOf } from '../base/pdfObjects';
import type { ContentPart } from '../content/contentStreams';
import { CARRIAGE_RETURN, LINE_FEED, PERCENT, SPACE } from '../content/syntax/byteClasses';
import type { ParsedContent } from '../content/syntax/parseContent';

/** How the old data was stored, and where other versions of it may lie. */
const NOT_CARRIED_OVER = new Set(
  'Length DL Filter DecodeParms F FFilter FDecodeParms Metadata PieceInfo Alternates OPI AF PellixKey'.split(' '),
);

/** Data as it is stored, with the filter that unpacks it. */
export interface StoredData {
  bytes: Uint8Array;
  filter?: string;
  parameters?: object;
}

/** A new stream with the entries of `old`, and other data. */
export function streamLike(pdf: PDFDocument, old: PDFObject, data: Uint8Array | StoredData): PDFObject {
  const { bytes, filter, parameters }: StoredData = data instanceof Uint8Array ? { bytes: data } : data;
  const entries = copyEntries(pdf, old, key => !NOT_CARRIED_OVER.has(key));
  if (filter) entries.put('Filter', filter);
  if (parameters) entries.put('DecodeParms', parameters);
  return destroyAfter(new mupdf.Buffer(bytes), buffer => pdf.addRawStream(buffer, entries));
}

export function deflated(bytes: Uint8Array): StoredData {
  return packed(bytes, {});
}

/** Rows of one bit a pixel: as a fax, unless deflating makes them smaller. */
export function packedBitmap(bytes: Uint8Array, width: number, height: number): StoredData {
  const asFax = packed(bytes, { Subtype: 'Image', Width: width, Height: height, BitsPerComponent: 1, ColorSpace: 'DeviceGray' });
  const asDeflated = deflated(bytes);
  return asFax.bytes.length < asDeflated.bytes.length ? asFax : asDeflated;
}

/** The library packs only while it saves, so the bytes go through a document of their own. It chooses the filter by `entries`. */
function packed(bytes: Uint8Array, entries: object): StoredData {
  const file = destroyAfter(new mupdf.PDFDocument(), scratch => {
    const stream = destroyAfter(new mupdf.Buffer(bytes), buffer => scratch.addStream(buffer, entries));
    catalogOf(scratch).put('Data', stream);
    return saveThrowAway(scratch);
  });
  return destroyAfter(openPdf(file) as PDFDocument, reopened => {
    const stream = catalogOf(reopened).get('Data');
    return {
      bytes: destroyAfter(stream.readRawStream(), data => data.asUint8Array().slice()),
      filter: nameOf(stream.get('Filter')),
      parameters: stream.get('DecodeParms').asJS() ?? undefined,
    };
  });
}

/** Overwrites the comments between the operations with spaces: some programs note there what the content shows. */
export function blankComments({ bytes, operations }: ParsedContent): void {
  let at = 0;
  for (const { start, end } of [...operations, { start: bytes.length, end: bytes.length }]) {
    for (let isComment = false; at < start; at++) {
      isComment = bytes[at] === PERCENT || (isComment && bytes[at] !== LINE_FEED && bytes[at] !== CARRIAGE_RETURN);
      if (isComment) bytes[at] = SPACE;
    }
    at = end;
  }
}

/** The new bytes of each stream of a page in which an operation was replaced, by its index. */
export function changedParts({ bytes, operations }: ParsedContent, parts: ContentPart[]): Map<number, Uint8Array> {
  const replaced = operations.filter(operation => operation.replacement);
  const changed = new Map<number, Uint8Array>();
  for (const part of parts) {
    const pieces: Uint8Array[] = [];
    let written = part.start;
    for (const { start, end, replacement } of replaced) {
      if (end <= part.start || start >= part.end) continue;
      // An operation that runs over several streams is written into the first.
      pieces.push(bytes.subarray(written, Math.max(written, start)), start >= part.start ? replacement! : new Uint8Array());
      written = Math.min(end, part.end);
    }
    if (pieces.length) changed.set(part.index, joinBytes([...pieces, bytes.subarray(written, part.end)]));
  }
  return changed;
}
