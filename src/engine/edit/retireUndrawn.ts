// Lets go of pictures and forms that nothing draws any more. While a tag names one as its content, the file would keep it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteFromArray } from '../base/dictionaries';
import { get } from '../base/pdfObjects';
import { removeUndrawn } from '../content/changing/pruneResources';
import { contentsOf, tagsOf } from './tags';

/** By object number, those that an edit has taken away, each with what is drawn in its place. */
export function retireUndrawn(pdf: PDFDocument, replaced: ReadonlyMap<number, PDFObject | undefined>): void {
  for (const number of removeUndrawn(pdf, new Set(replaced.keys()))) {
    const keyTo = (content: PDFObject) => ['Stm', 'Obj'].find(key => get(content, key).asIndirect() === number);
    const successor = replaced.get(number);
    for (const tag of number ? tagsOf(pdf, pdf.newIndirect(number)) : []) {
      const list = get(tag, 'K');
      const contents = contentsOf(tag).filter(keyTo);
      if (successor) for (const content of contents) content.put(keyTo(content)!, successor);
      else if (list.isArray()) deleteFromArray(list, content => keyTo(content) !== undefined);
      else if (contents.length > 0) tag.delete('K');
    }
  }
}
