// What would keep a page's old content in the file when the page gets new streams, with all that was corrected or deleted.
import type { PDFDocument, PDFObject } from 'mupdf';
import { forgetSearchIndex } from '../../base/catalogCopies';
import { deleteEntries, dictionariesWith, emptyDictionary } from '../../base/dictionaries';
import { catalogOf, get, isPresent, subtypeOf } from '../../base/pdfObjects';
import { contentRefs } from '../contentStreams';

/** Programs that store the whole document once more, in their own form, and open that in place of what the pages draw. */
const KEEP_VERSIONS = ['Illustrator', 'AdobePhotoshop'];

export function forgetOldContent(pdf: PDFDocument, page: PDFObject): void {
  untagOldContent(pdf);
  forgetSearchIndex(pdf);
  deleteEntries(page, key => key === 'Thumb');
  for (const holder of [page, pdf.findPage(0)]) {
    deleteEntries(get(holder, 'PieceInfo'), (key, version) => {
      const goes = KEEP_VERSIONS.includes(key);
      // Other pages may share it.
      if (goes) emptyDictionary(version);
      return goes;
    });
  }
}

/** Looking for tags that name the streams of pages takes a walk through the document, and no change of ours adds any. */
const withoutThem = new WeakSet<PDFDocument>();

/** Tags should name only the streams of forms, but some programs name those of pages, too. `content` is what a tag says that it holds. */
export function namesPageContent(content: PDFObject): boolean {
  const stream = get(content, 'Stm');
  return stream.isStream() && !isPresent(get(stream, 'BBox')) && subtypeOf(stream) !== 'Form';
}

/** Without a stream, a tag means the present content of its page. */
function untagOldContent(pdf: PDFDocument): void {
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
