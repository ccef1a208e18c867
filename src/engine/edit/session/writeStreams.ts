// Writes changed content as new streams: the old ones may be shared with other pages.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { joinBytes } from '../../../shared/joinBytes';
import { copyEntries } from '../../base/dictionaries';
import { contentRefs, type ContentPart } from '../../content/contentStreams';
import type { ContentSource } from '../../content/pageDetails';
import type { ContentOperation } from '../../content/syntax/parseContent';

const ENCODING_KEYS = ['Filter', 'DecodeParms', 'Length', 'DL'];

/** Stored unencoded, with the other entries of the stream that it is `like`. */
export function newStream(doc: PDFDocument, bytes: Uint8Array, like?: PDFObject): PDFObject {
  const dictionary = like ? copyEntries(doc, like, key => !ENCODING_KEYS.includes(key)) : doc.newDictionary();
  return destroyAfter(new mupdf.Buffer(bytes), buffer => doc.addStream(buffer, dictionary));
}

export function rewriteStream(stream: PDFObject, bytes: Uint8Array): void {
  destroyAfter(new mupdf.Buffer(bytes), buffer => stream.writeStream(buffer));
}

/** Replaces the streams that hold a replaced operation, and those whose indexes are `touched`. */
export function writePageContent(doc: PDFDocument, page: PDFObject, source: ContentSource, touched: ReadonlySet<number>): void {
  const { parsed, parts = [] } = source;
  const replaced = parsed.operations.filter(operation => operation.replacement);
  const streams = contentRefs(page);
  const contents = parts.map(part => {
    const stream = streams[part.index]!;
    const patches = replaced.filter(({ start, end }) => start < part.end && end > part.start);
    if (patches.length === 0 && !touched.has(part.index)) return stream;
    return newStream(doc, spliced(parsed.bytes, part, patches), stream);
  });
  page.put('Contents', contents);
}

/** A replacement goes into the stream in which its operation starts. */
function spliced(bytes: Uint8Array, part: ContentPart, patches: ContentOperation[]): Uint8Array {
  const pieces: Uint8Array[] = [];
  let written = part.start;
  for (const { start, end, replacement } of patches) {
    if (start >= part.start) pieces.push(bytes.subarray(written, start), replacement!);
    written = Math.min(end, part.end);
  }
  return joinBytes([...pieces, bytes.subarray(written, part.end)]);
}
