// Tags should name only the streams of forms, but some programs name those of pages, too. When a page gets new streams, such a tag would
// keep the old one in the file, with all that was corrected or deleted.
import type { PDFDocument, PDFObject } from 'mupdf';
import { dictionariesWith } from '../../base/dictionaries';
import { catalogOf, get, isPresent, subtypeOf } from '../../base/pdfObjects';
import { contentRefs } from '../contentStreams';

/** Looking for such tags takes a walk through the document, and no change of ours adds any. */
const withoutThem = new WeakSet<PDFDocument>();

/** `content` is what a tag says that it holds. */
export function namesPageContent(content: PDFObject): boolean {
  const stream = get(content, 'Stm');
  return stream.isStream() && !isPresent(get(stream, 'BBox')) && subtypeOf(stream) !== 'Form';
}

/** Without a stream, a tag means the present content of its page. */
export function untagOldContent(pdf: PDFDocument): void {
  if (withoutThem.has(pdf) || !isPresent(get(catalogOf(pdf), 'StructTreeRoot'))) return;
  const naming = dictionariesWith(pdf, 'Stm').filter(namesPageContent);
  if (!naming.length) {
    withoutThem.add(pdf);
    return;
  }
  const pages = Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));
  const drawn = new Set(pages.flatMap(contentRefs).map(stream => stream.asIndirect()));
  for (const content of naming) if (!drawn.has(get(content, 'Stm').asIndirect())) content.delete('Stm');
}
