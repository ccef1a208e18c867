// Lets go of pictures and forms that nothing draws any more. While a tag names one as its content, the file would keep it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteFromArray } from '../base/dictionaries';
import { catalogOf, elements, get, n } from '../base/pdfObjects';
import { treePairs } from '../base/trees';
import { removeUndrawn } from '../content/changing/pruneResources';

/** By object number, those that an edit has taken away, each with what is drawn in its place. */
export function retireUndrawn(pdf: PDFDocument, replaced: ReadonlyMap<number, PDFObject | undefined>): void {
  for (const number of removeUndrawn(pdf, new Set(replaced.keys()))) {
    const keyTo = (content: PDFObject) => ['Stm', 'Obj'].find(key => get(content, key).asIndirect() === number);
    const successor = replaced.get(number);
    for (const tag of number ? tagsOf(pdf, pdf.newIndirect(number)) : []) {
      const list = get(tag, 'K');
      const contents = (list.isArray() ? elements(list) : [list]).filter(keyTo);
      if (successor) for (const content of contents) content.put(keyTo(content)!, successor);
      else if (list.isArray()) deleteFromArray(list, content => keyTo(content) !== undefined);
      else if (contents.length > 0) tag.delete('K');
    }
  }
}

/** Of a page or a form, by marked-content id; of a picture, its one tag. */
export function tagsOf(pdf: PDFDocument, holder: PDFObject): PDFObject[] {
  const key = n(get(holder, 'StructParents'), n(get(holder, 'StructParent'), -1));
  if (key < 0) return [];
  const parents = get(get(catalogOf(pdf), 'StructTreeRoot'), 'ParentTree');
  const found = parents.isDictionary() && treePairs(parents, 'Nums').find(([number]) => n(number) === key);
  if (!found) return [];
  return found[1].isArray() ? elements(found[1]) : [found[1]];
}
