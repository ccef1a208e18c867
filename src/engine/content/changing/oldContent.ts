// What a file may still hold of its pages as they were: the one list of it, for every change that takes something off them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries, dictionariesWith, emptyDictionary } from '../../base/dictionaries';
import { forgetXfa } from '../../base/forgetXfa';
import { catalogOf, get, isPresent, pageRefs, subtypeOf } from '../../base/pdfObjects';
import { replaceInStream } from '../../base/replaceInStream';
import { emptyStrayPage, strayPages } from '../../base/strayPages';
import { contentRefs } from '../contentStreams';

/** Private data that repeat the whole document: as programs open it in place of what the pages draw, or as an index of its words. */
const REPEAT_ALL = ['Illustrator', 'AdobePhotoshop', 'SearchIndex'];

/** A small picture of a page, as drawing programs put it into the metadata. Larger words can be read in it. */
const PREVIEW = /(x[am]pGImg:image)(?:>[^<]+(?=<)|\s*=\s*(["'])[^"']+\2)/g;
const withoutPreviews = (text: string) =>
  text.replace(PREVIEW, (_, name: string, quote?: string) => name + (quote ? `=${quote}${quote}` : '>'));

/** For every change. `changed` are the pages and forms that lose something, or go; `replaced` a page's earlier streams, by number. */
export function forgetCopies(pdf: PDFDocument, changed: PDFObject[], replaced?: ReadonlySet<number>): void {
  if (replaced) releaseOldContent(pdf, replaced);
  for (const holder of changed) deleteEntries(holder, key => key === 'Thumb');
  // The catalog and the first page may hold copies of all pages.
  for (const holder of [catalogOf(pdf), pdf.findPage(0), ...changed]) {
    replaceInStream(get(holder, 'Metadata'), withoutPreviews);
    deleteEntries(get(holder, 'PieceInfo'), (key, copy) => {
      const goes = REPEAT_ALL.includes(key);
      // Other pages may share it.
      if (goes) emptyDictionary(copy);
      return goes;
    });
  }
}

/**
 * For a redaction and a permanent crop, since nobody can mark what nobody sees: the same on all pages, and more. Other changes leave
 * that, as a form may need its XFA part, and an editor its notes.
 */
export function removeUnseenCopies(pdf: PDFDocument): void {
  const pages = pageRefs(pdf);
  forgetCopies(pdf, pages);
  for (const holder of [catalogOf(pdf), ...pages]) deleteEntries(holder, key => key === 'PieceInfo');
  forgetXfa(pdf);
  forgetSigners(pdf);
  strayPages(pdf).forEach(emptyStrayPage);
}

/** Certifying signatures and certificates name their signers. Any change has broken what they vouch for. */
export function forgetSigners(pdf: PDFDocument): void {
  deleteEntries(catalogOf(pdf), key => key === 'Perms' || key === 'DSS');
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

function releaseOldContent(pdf: PDFDocument, replaced: ReadonlySet<number>): void {
  if (leadsElsewhere.get(pdf) === false) return;
  const isTagged = isPresent(get(catalogOf(pdf), 'StructTreeRoot'));
  const naming = isTagged ? dictionariesWith(pdf, 'Stm').filter(namesPageContent) : [];
  // Some programs copy all pages, and leave the tags with the first ones, which nobody sees.
  const strays = strayPages(pdf);
  const isNamed = naming.length + strays.length > 0;
  if (!leadsElsewhere.has(pdf)) leadsElsewhere.set(pdf, isNamed);
  if (!isNamed) return;
  const pages = pageRefs(pdf);
  const drawn = new Set(pages.flatMap(contentRefs).map(stream => stream.asIndirect()));
  // Without a stream, a tag means the present content of its page.
  for (const content of naming) if (!drawn.has(get(content, 'Stm').asIndirect())) content.delete('Stm');
  const isOld = (stream: PDFObject) => replaced.has(stream.asIndirect()) && !drawn.has(stream.asIndirect());
  for (const stray of strays) if (contentRefs(stray).some(isOld)) emptyStrayPage(stray);
}
