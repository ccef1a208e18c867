// Resolves what bookmarks, links and actions name as their target: an array that begins with a page, or a name for one.
import type { PDFDocument, PDFObject } from 'mupdf';
import { mupdf } from '../../../mupdf/library';
import { catalogOf, entries, isPresent, n, nameOf, s } from '../../base/pdfObjects';
import { treePairs } from '../../base/trees';

const MOST_NAMES_IN_A_ROW = 8;

/** The destination of a bookmark or a link; the null object when it leads to no place in the document. */
export function itemDest(item: PDFObject): PDFObject {
  const destination = item.get('Dest');
  return isPresent(destination) ? destination : actionDest(item.get('A'));
}

export function actionDest(action: PDFObject): PDFObject {
  return nameOf(action.get('S')) === 'GoTo' ? action.get('D') : mupdf.PDFObject.Null;
}

/** The names are read at the first need, and never again: one of these serves one edit. */
export class Destinations {
  private byName?: Map<string, PDFObject>;

  /** `pages` are what destinations mean that count pages instead of referring to them. */
  constructor(
    private readonly pdf: PDFDocument,
    private readonly pages: PDFObject[],
  ) {}

  /** Of a name that stands in the old dictionary and in the tree, the tree's. */
  get named(): Map<string, PDFObject> {
    if (this.byName) return this.byName;
    const catalog = catalogOf(this.pdf);
    this.byName = new Map(entries(catalog.get('Dests')));
    for (const [key, value] of treePairs(catalog.get('Names', 'Dests'), 'Names')) this.byName.set(s(key), value);
    return this.byName;
  }

  /** The array that the destination stands for. */
  arrayOf(destination: PDFObject): PDFObject | undefined {
    let found: PDFObject | undefined = destination;
    for (let names = 0; names < MOST_NAMES_IN_A_ROW && (found?.isName() || found?.isString()); names++) {
      found = this.named.get(s(found));
    }
    const array = found?.isDictionary() ? found.get('D') : found;
    return array?.isArray() ? array : undefined;
  }

  /** The number of the object that it leads to, which should be a page; 0 for none. */
  pageNumberOf(destination: PDFObject): number {
    const page = this.arrayOf(destination)?.get(0);
    if (!page) return 0;
    return page.asIndirect() || (this.pages[n(page, -1)]?.asIndirect() ?? 0);
  }
}
