// A page's content streams, which are read as one: an operation may begin in one of them and end in the next.
import type { PDFObject } from 'mupdf';
import { joinBytes } from '../../shared/joinBytes';
import { elements, get, isPresent, streamBytes } from '../pdfObjects';
import { LINE_FEED } from './byteClasses';
import type { PageBudget } from './PageBudget';

/** Where one stream lies in the joined bytes. */
export interface ContentPart {
  ref: PDFObject;
  start: number;
  end: number;
  index: number;
}

export function contentRefs(page: PDFObject): PDFObject[] {
  const contents = get(page, 'Contents');
  if (contents.isArray()) return elements(contents);
  return isPresent(contents) ? [contents] : [];
}

/** Every stream is followed by a line feed that belongs to none, the last one too. */
export function joinContent(page: PDFObject, budget?: PageBudget): { bytes: Uint8Array; parts: ContentPart[] } {
  const separator = Uint8Array.of(LINE_FEED);
  const pieces: Uint8Array[] = [];
  let start = 0;
  const parts = contentRefs(page).map((ref, index) => {
    const bytes = streamBytes(ref, length => budget?.spend('bytes', length));
    const part = { ref, start, end: start + bytes.length, index };
    pieces.push(bytes, separator);
    start = part.end + separator.length;
    return part;
  });
  return { bytes: joinBytes(pieces), parts };
}

/** The indexes of the streams that a range of the joined bytes touches. */
export function streamsTouched(parts: ContentPart[], start: number, end: number): number[] {
  let low = 0;
  let high = parts.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (parts[middle]!.end <= start) low = middle + 1;
    else high = middle;
  }
  const touched = [];
  for (let index = low; index < parts.length && parts[index]!.start < end; index++) touched.push(index);
  return touched;
}
