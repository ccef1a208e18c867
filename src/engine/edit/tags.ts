// The elements of the structure tree that tell of what a page draws.
import type { PDFDocument, PDFObject } from 'mupdf';
import { dictionariesWith } from '../base/dictionaries';
import { catalogOf, elements, get, identityOf, isPresent, n } from '../base/pdfObjects';
import { treePairs } from '../base/trees';
import { namesPageContent } from '../content/changing/oldContent';

/** Of a page or a form, by marked-content id; of a picture, its one tag. */
export function tagsOf(pdf: PDFDocument, holder: PDFObject): PDFObject[] {
  const key = n(get(holder, 'StructParents'), n(get(holder, 'StructParent'), -1));
  if (key < 0) return [];
  const parents = get(get(catalogOf(pdf), 'StructTreeRoot'), 'ParentTree');
  const found = parents.isDictionary() && treePairs(parents, 'Nums').find(([number]) => n(number) === key);
  if (!found) return [];
  return found[1].isArray() ? elements(found[1]) : [found[1]];
}

/** The same of a page that doesn't say where its tags are listed. Finding them takes a walk through the document. */
export function tagsOfPage(pdf: PDFDocument, page: PDFObject): PDFObject[] {
  if (isPresent(get(page, 'StructParents'))) return tagsOf(pdf, page);
  if (!isPresent(get(catalogOf(pdf), 'StructTreeRoot'))) return [];
  const tags: PDFObject[] = [];
  for (const tag of dictionariesWith(pdf, 'K')) {
    for (const content of isPresent(get(tag, 'S')) ? contentsOf(tag) : []) {
      const inForm = isPresent(get(content, 'Stm')) && !namesPageContent(content);
      const itsPage = [get(content, 'Pg'), get(tag, 'Pg')].find(isPresent);
      const id = contentId(content);
      if (id >= 0 && !inForm && itsPage && identityOf(itsPage) === identityOf(page)) tags[id] = tag;
    }
  }
  return tags;
}

/** Tags in it, marked-content ids, and references to marked content or to objects. */
export function contentsOf(tag: PDFObject): PDFObject[] {
  const kids = get(tag, 'K');
  return kids.isArray() ? elements(kids) : [kids];
}

/** -1 for what is no marked content. */
export function contentId(content: PDFObject): number {
  return n(content.isNumber() ? content : get(content, 'MCID'), -1);
}
