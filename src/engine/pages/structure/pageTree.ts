// Edits the tree of pages in one pass. MuPDF's own calls take one page at a time, search the tree for each, and let a page
// take the boxes and the rotation of its new parents.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../../mupdf/objects/copier';
import { catalogOf, elements, firstVisits, isPresent, n, nameOf, pageRefs } from '../../base/pdfObjects';
import { forgetPageList, INHERITED, replaceTree } from '../../files/mendPageTree';
import { mediaBox } from '../geometry/pageBoxes';
import { pinCountedDestinations } from '../references/pageReferences';

const MOST_LEVELS = 32;

interface Branch {
  object: PDFObject;
  /** A page stands here as its index. */
  kids: (Branch | number)[];
}

/** `at` is a gap from 0 to the page count. */
export function insertPages(pdf: PDFDocument, at: number, made: PDFObject[]): void {
  const last = pdf.countPages() - 1;
  editPages(pdf, (page, index) => {
    if (index === at) return [...made, page];
    return index === last && at > last ? [page, ...made] : [page];
  });
}

/** Puts what `inPlaceOf` answers where each page is now: the page, none, or others. */
export function editPages(pdf: PDFDocument, inPlaceOf: (page: PDFObject, index: number) => PDFObject[]): void {
  const pages = pageRefs(pdf);
  pinCountedDestinations(pdf, pages);

  /** Answers how many pages the branch holds afterwards. */
  function rewrite({ object, kids }: Branch): number {
    let count = 0;
    const newKids = kids.flatMap(kid => {
      if (typeof kid !== 'number') {
        const below = rewrite(kid);
        count += below;
        return below ? [kid.object] : [];
      }
      const placed = inPlaceOf(pages[kid]!, kid);
      for (const page of placed) if (page !== pages[kid]) adopt(pdf, object, page);
      count += placed.length;
      return placed;
    });
    const oldKids = kids.map(kid => (typeof kid === 'number' ? pages[kid]! : kid.object));
    if (numbersOf(newKids) !== numbersOf(oldKids)) object.put('Kids', newKids);
    if (n(object.get('Count')) !== count) object.put('Count', count);
    return count;
  }

  rewrite(readTree(pdf, pages) ?? flatten(pdf, pages));
  forgetPageList(pdf);
}

/** For a new document, whose tree is flat and hands nothing down. */
export function appendPages(pdf: PDFDocument, made: PDFObject[]): void {
  const tree = catalogOf(pdf).get('Pages');
  const kids = tree.get('Kids');
  for (const page of made) {
    page.put('Parent', tree);
    kids.push(page);
  }
  tree.put('Count', kids.length);
  forgetPageList(pdf);
}

const numbersOf = (objects: PDFObject[]) => objects.map(object => object.asIndirect()).join();

/** None for a tree that is too odd to be edited in place: it must hold just the `pages`, in their order. */
function readTree(pdf: PDFDocument, pages: PDFObject[]): Branch | undefined {
  const isFirstVisit = firstVisits();
  let found = 0;

  function readBranch(object: PDFObject, depth: number): Branch | undefined {
    const isBranch = object.isIndirect() && nameOf(object.get('Type')) === 'Pages';
    if (!isBranch || depth > MOST_LEVELS || !isFirstVisit(object)) return undefined;
    const kids = elements(object.get('Kids')).map(kid =>
      kid.asIndirect() === pages[found]?.asIndirect() ? found++ : readBranch(kid, depth + 1),
    );
    return kids.every(kid => kid !== undefined) ? { object, kids } : undefined;
  }

  const root = readBranch(catalogOf(pdf).get('Pages'), 0);
  return found === pages.length ? root : undefined;
}

function flatten(pdf: PDFDocument, pages: PDFObject[]): Branch {
  replaceTree(pdf, pages);
  return { object: catalogOf(pdf).get('Pages'), kids: [...pages.keys()] };
}

/** The page looks under its new parent as it did under the old one, or under none. */
function adopt(pdf: PDFDocument, parent: PDFObject, page: PDFObject): void {
  if (page.get('Parent').asIndirect() === parent.asIndirect()) return;
  for (const key of INHERITED.filter(key => !isPresent(page.get(key)))) {
    const had = page.getInheritable(key);
    if (had.pointer === parent.getInheritable(key).pointer) continue;
    page.put(key, isPresent(had) ? copier(pdf, pdf).copy(had) : standardValue(page, key));
  }
  page.put('Parent', parent);
}

/** What holds for a page that neither has nor inherits the entry. */
function standardValue(page: PDFObject, key: string): unknown {
  if (key === 'Rotate') return 0;
  return key === 'Resources' ? {} : mediaBox(page);
}
