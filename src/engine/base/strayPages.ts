// Pages that a document holds and doesn't show.
import type { PDFDocument, PDFObject } from 'mupdf';
import { pageObjectNumber } from '../../mupdf/objects/pageEntries';
import { dictionariesWith, emptyDictionary } from './dictionaries';
import { catalogOf, elements, get, identityOf, nameOf } from './pdfObjects';
import { treePairs } from './trees';

/** Hidden ones, of which a form's scripts make new pages. */
export function templatePages(pdf: PDFDocument): PDFObject[] {
  const shown = new Set(Array.from({ length: pdf.countPages() }, (_, index) => pageObjectNumber(pdf, index)));
  const templates = treePairs(get(get(catalogOf(pdf), 'Names'), 'Templates'), 'Names').map(([, page]) => page);
  return templates.filter(page => page.isDictionary() && !shown.has(page.asIndirect()));
}

/** Pages that another program took out of the document, while fields, tags or links still lead to them. */
export function strayPages(pdf: PDFDocument): PDFObject[] {
  const catalog = catalogOf(pdf);
  const listed = new Map([get(catalog, 'Pages'), ...templatePages(pdf)].map(node => [identityOf(node), node]));
  for (const node of listed.values()) for (const kid of elements(get(node, 'Kids'))) listed.set(identityOf(kid), kid);
  // The library finds the pages of a broken tree in other ways.
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    const page = pdf.findPage(index);
    listed.set(identityOf(page), page);
  }
  return dictionariesWith(pdf, 'Contents').filter(page => nameOf(get(page, 'Type')) === 'Page' && !listed.has(identityOf(page)));
}

export function emptyStrayPage(page: PDFObject): void {
  emptyDictionary(page);
  page.delete('Type'); // a reader that repairs a file collects its pages by that
}
