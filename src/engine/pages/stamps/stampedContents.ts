// The order of a page's content streams: the stamps behind, the page's own, the stamps in front.
import type { PDFDocument, PDFObject } from 'mupdf';
import { get, nameOf, textOf } from '../../base/pdfObjects';
import { balanceOf, wrappingFor } from '../../content/contentBalance';
import { contentRefs } from '../../content/contentStreams';
import { STAMP_KEY, STAMP_ROLE_KEY } from '../../content/ownMarks';

export type StampRole = 'Behind' | 'Front';

/** Stamps stand oldest first. */
export interface StampedContents {
  behind: PDFObject[];
  own: PDFObject[];
  front: PDFObject[];
}

export function stampStream(pdf: PDFDocument, id: string, role: StampRole, content: string | Uint8Array): PDFObject {
  return pdf.addStream(content, { [STAMP_KEY]: pdf.newString(id), [STAMP_ROLE_KEY]: role });
}

export const stampIdOf = (stream: PDFObject) => textOf(get(stream, STAMP_KEY));

/** Without the two streams that guard the page's own, which are written anew each time. */
export function readContents(page: PDFObject): StampedContents {
  const contents: StampedContents = { behind: [], own: [], front: [] };
  for (const stream of contentRefs(page)) {
    const role = nameOf(get(stream, STAMP_ROLE_KEY));
    if (role === '') contents.own.push(stream);
    else if (role === 'Behind') contents.behind.push(stream);
    else if (role !== 'Guard' && role !== 'Close') contents.front.push(stream);
  }
  return contents;
}

export function writeContents(pdf: PDFDocument, page: PDFObject, { behind, own, front }: StampedContents): void {
  const streams = [...behind, ...(front.length > 0 ? guarded(pdf, own) : own), ...front];
  if (streams.length === 0) page.delete('Contents');
  else page.put('Contents', streams.length === 1 ? streams[0] : streams);
}

/** What follows is drawn in the page's first state, whatever state these streams leave behind. */
function guarded(pdf: PDFDocument, own: PDFObject[]): PDFObject[] {
  const { open, close } = wrappingFor(balanceOf(own));
  // The line break ends a comment with which the content may end.
  return [pdf.addStream(open, { [STAMP_ROLE_KEY]: 'Guard' }), ...own, pdf.addStream(`\n${close}`, { [STAMP_ROLE_KEY]: 'Close' })];
}
