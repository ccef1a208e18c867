// What would keep a page's old content in the file when the page gets new streams, with all that was corrected or deleted.
import type { PDFDocument, PDFObject } from 'mupdf';
import { forgetPreviews, forgetSearchIndex } from '../../base/catalogCopies';
import { deleteEntries, dictionariesWith, emptyDictionary } from '../../base/dictionaries';
import { catalogOf, get, isPresent, subtypeOf } from '../../base/pdfObjects';
import { strayPages } from '../../base/strayPages';
import { contentRefs } from '../contentStreams';

/** Programs that store the whole document once more, in their own form, and open that in place of what the pages draw. */
const KEEP_VERSIONS = ['Illustrator', 'AdobePhotoshop'];

/** `replaced` are the page's earlier streams, by number. */
export function forgetOldContent(pdf: PDFDocument, page: PDFObject, replaced: ReadonlySet<number>): void {
  releaseOldContent(pdf, replaced);
  forgetSearchIndex(pdf);
  forgetPreviews(pdf, [page]);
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

/** Tags should name only the streams of forms, but some programs name those of pages, too. `content` is what a tag says that it holds. */
export function namesPageContent(content: PDFObject): boolean {
  const stream = get(content, 'Stm');
  return stream.isStream() && !isPresent(get(stream, 'BBox')) && subtypeOf(stream) !== 'Form';
}

/**
 * Whether anything else leads to pages' content. Looking for it takes a walk through the document, and no change of ours adds any: so the
 * first answer holds until Undo brings back what a change has removed.
 */
const leadsElsewhere = new WeakMap<PDFDocument, boolean>();

export const lookForOldContentAgain = (pdf: PDFDocument) => leadsElsewhere.delete(pdf);

const WHAT_IT_SHOWS = ['Contents', 'Resources', 'Thumb'];

function releaseOldContent(pdf: PDFDocument, replaced: ReadonlySet<number>): void {
  if (leadsElsewhere.get(pdf) === false) return;
  const isTagged = isPresent(get(catalogOf(pdf), 'StructTreeRoot'));
  const naming = isTagged ? dictionariesWith(pdf, 'Stm').filter(namesPageContent) : [];
  // Some programs copy all pages, and leave the tags with the first ones, which nobody sees.
  const strays = strayPages(pdf);
  const isNamed = naming.length + strays.length > 0;
  if (!leadsElsewhere.has(pdf)) leadsElsewhere.set(pdf, isNamed);
  if (!isNamed) return;
  const pages = Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));
  const drawn = new Set(pages.flatMap(contentRefs).map(stream => stream.asIndirect()));
  // Without a stream, a tag means the present content of its page.
  for (const content of naming) if (!drawn.has(get(content, 'Stm').asIndirect())) content.delete('Stm');
  const isOld = (stream: PDFObject) => replaced.has(stream.asIndirect()) && !drawn.has(stream.asIndirect());
  for (const stray of strays) if (contentRefs(stray).some(isOld)) deleteEntries(stray, key => WHAT_IT_SHOWS.includes(key));
}
