// Adds content above a page's own, whatever state that content leaves behind.
import type { PDFDocument } from 'mupdf';
import { get, isPresent, nameOf } from '../base/pdfObjects';
import { balanceOf, wrappingFor } from './contentBalance';
import { contentRefs } from './contentStreams';
import { STAMP_ROLE_KEY } from './ownMarks';

/** Our stamps keep their places before and behind the page's own streams, so that they can be taken off again. */
export function appendContent(pdf: PDFDocument, index: number, content: string): void {
  const page = pdf.findPage(index);
  const streams = contentRefs(page);
  const own = streams.filter(stream => !isPresent(get(stream, STAMP_ROLE_KEY)));
  const inRoles = (...roles: string[]) => streams.filter(stream => roles.includes(nameOf(get(stream, STAMP_ROLE_KEY))));
  const { open, close } = wrappingFor(balanceOf(own));
  const [before, after] = [open, `\n${close}q\n${content}Q\n`].map(text => pdf.addStream(text, {}));
  page.put('Contents', [...inRoles('Behind', 'Guard'), before, ...own, after, ...inRoles('Close', 'Front')]);
}
