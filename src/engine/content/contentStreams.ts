// A page's content streams, which are read as one: an operation may begin in one of them and end in the next.
import type { PDFObject } from 'mupdf';
import { readErrorCount } from '../../mupdf/diagnostics';
import { joinBytes } from '../../shared/joinBytes';
import { elements, get, streamBytes } from '../base/pdfObjects';
import type { PageBudget } from './PageBudget';
import { LINE_FEED } from './syntax/byteClasses';
import { parseContent, type ContentOperation, type ParsedContent } from './syntax/parseContent';

/** Where one stream lies in the joined bytes. */
export interface ContentPart {
  ref: PDFObject;
  start: number;
  end: number;
  index: number;
  /** Its index in a list, which all that touches no other stream shares. */
  alone: readonly number[];
}

export interface JoinedContent {
  parsed: ParsedContent;
  parts: ContentPart[];
  /** Of one of the streams only the beginning could be unpacked. */
  breaksOff: boolean;
}

/** By handle, which belongs to one reading of a page. */
const parsedForms = new WeakMap<PDFObject, ParsedContent>();

/** Entries that lead to no stream draw nothing in any reader, and are passed over. */
export function contentRefs(page: PDFObject): PDFObject[] {
  const contents = get(page, 'Contents');
  return (contents.isArray() ? elements(contents) : [contents]).filter(entry => entry.isStream());
}

export function parsePageContent(page: PDFObject, budget: PageBudget): JoinedContent {
  return parseStreams(contentRefs(page), budget);
}

/** Every stream is followed by a line feed that belongs to none, the last one too. */
export function parseStreams(streams: PDFObject[], budget: PageBudget): JoinedContent {
  const pieces: ArrayLike<number>[] = [];
  const breaks: number[] = [];
  let start = 0;
  const parts = streams.map((ref, index) => {
    const { bytes, breaksOff } = readStream(ref, budget);
    const part = { ref, start, end: start + bytes.length, index, alone: [index] };
    pieces.push(bytes, [LINE_FEED]);
    if (breaksOff) breaks.push(part.end);
    start = part.end + 1;
    return part;
  });
  return { parsed: parseWithBreaks(joinBytes(pieces), breaks, budget), parts, breaksOff: breaks.length > 0 };
}

/** Each drawing of a form has operations of its own, since editors write into them. They share all that nobody changes. */
export function parseFormContent(form: PDFObject, budget: PageBudget): ParsedContent {
  const earlier = parsedForms.get(form);
  if (earlier) {
    budget.spend('bytes', earlier.bytes.length);
    budget.spend('operations', earlier.operations.length);
    return { ...earlier, operations: earlier.operations.map(withoutReplacement) };
  }
  const { bytes, breaksOff } = readStream(form, budget);
  const parsed = parseWithBreaks(bytes, breaksOff ? [bytes.length] : [], budget);
  parsedForms.set(form, parsed);
  return parsed;
}

function withoutReplacement({ operator, operands, start, end, inlineImage }: ContentOperation): ContentOperation {
  const operation: ContentOperation = { operator, operands, start, end };
  if (inlineImage) operation.inlineImage = inlineImage;
  return operation;
}

function readStream(stream: PDFObject, budget: PageBudget): { bytes: Uint8Array; breaksOff: boolean } {
  const errorsBefore = readErrorCount();
  const bytes = streamBytes(stream, length => budget.spend('bytes', length));
  return { bytes, breaksOff: readErrorCount() > errorsBefore };
}

/** The warning keeps edits away from a damaged stream: writing back what could be read would drop the rest for good. */
function parseWithBreaks(bytes: Uint8Array, breaks: number[], budget: PageBudget): ParsedContent {
  const parsed = parseContent(bytes, budget);
  for (const offset of breaks) parsed.warnings.push(`Damaged stream at byte ${offset}`);
  return parsed;
}

/** The indexes of the streams that a range of the joined bytes touches. */
export function streamsTouched(parts: ContentPart[], start: number, end: number): readonly number[] {
  let low = 0;
  let high = parts.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (parts[middle]!.end <= start) low = middle + 1;
    else high = middle;
  }
  const isNext = (index: number) => index < parts.length && parts[index]!.start < end;
  if (isNext(low) && !isNext(low + 1)) return parts[low]!.alone;
  const touched = [];
  for (let index = low; isNext(index); index++) touched.push(index);
  return touched;
}
