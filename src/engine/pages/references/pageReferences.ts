// Keeps bookmarks, links, named destinations and the opening destination true when pages are replaced, moved, resized or deleted.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries, deleteFromArray } from '../../base/dictionaries';
import type { Matrix } from '../../base/geometry';
import { catalogOf, elements, identityOf, nameOf } from '../../base/pdfObjects';
import { filterNameTree } from '../../base/trees';
import { roundNumber } from '../../content/syntax/numberText';
import { linkOutline, placeChain, type Placed } from '../../outline/linkOutline';
import { allItems, walkOutline } from '../../outline/walkOutline';
import { actionDest, Destinations, itemDest } from './Destinations';

/** For each kind of view, the axes of the coordinates that follow its name. */
const VIEW_AXES = new Map(Object.entries({ XYZ: 'xy', FitH: 'y', FitBH: 'y', FitV: 'x', FitBV: 'x', FitR: 'xyxy' }));

const isLink = (annotation: PDFObject) => nameOf(annotation.get('Subtype')) === 'Link';

/** Points whatever leads to an old page at its new one. `successors` are by the object number of the old page. */
export function retargetPageReferences(pdf: PDFDocument, pages: PDFObject[], successors: Map<number, PDFObject>): void {
  const destinations = new Destinations(pdf, pages);
  for (const array of destinationArrays(pdf, pages, destinations)) {
    const successor = successors.get(destinations.pageNumberOf(array));
    if (successor) array.put(0, successor);
  }
}

/** Lets destinations follow content that was shifted and scaled. `matrices` are by the object number of the page. */
export function moveDestinations(pdf: PDFDocument, pages: PDFObject[], matrices: Map<number, Matrix>): void {
  const destinations = new Destinations(pdf, pages);
  for (const array of destinationArrays(pdf, pages, destinations)) {
    const matrix = matrices.get(destinations.pageNumberOf(array));
    if (matrix) moveView(array, matrix);
  }
}

/** A null stands for "as it is now", and stays. */
function moveView(destination: PDFObject, [scale, , , , x, y]: Matrix): void {
  [...(VIEW_AXES.get(nameOf(destination.get(1))) ?? '')].forEach((axis, position) => {
    const value = destination.get(2 + position);
    if (value.isNumber()) destination.put(2 + position, roundNumber(scale * value.asNumber() + (axis === 'x' ? x : y)));
  });
}

/** Some files count pages instead of referring to them. Such a destination would lead to whatever page takes that place. */
export function pinCountedDestinations(pdf: PDFDocument, pages: PDFObject[]): void {
  for (const array of destinationArrays(pdf, pages, new Destinations(pdf, pages))) {
    const target = array.get(0);
    const page = target.isNumber() && pages[target.asNumber()];
    if (page) array.put(0, page);
  }
}

/** `pages` are all of the document's, with those at the indexes `deleted` still among them. */
export function removeDanglingReferences(pdf: PDFDocument, pages: PDFObject[], deleted: ReadonlySet<number>): void {
  const catalog = catalogOf(pdf);
  const destinations = new Destinations(pdf, pages);
  const survivors = survivorsOf(pages, deleted);
  const survivorFor = (destination: PDFObject) => survivors.get(destinations.pageNumberOf(destination));
  const dangles = (destination: PDFObject) => survivorFor(destination) !== undefined;

  cleanBookmarks(pdf, item => survivorFor(itemDest(item)));
  for (const page of pages.filter((_, index) => !deleted.has(index))) {
    deleteFromArray(page.get('Annots'), annotation => isLink(annotation) && dangles(itemDest(annotation)));
  }
  if (dangles(openingDest(pdf))) catalog.delete('OpenAction');
  filterNameTree(catalog.get('Names', 'Dests'), ([, destination]) => !dangles(destination));
  deleteEntries(catalog.get('Dests'), (_, destination) => dangles(destination));
}

/** By the object number of each deleted page, the next page that stays; at the end of the document, the last that does. */
function survivorsOf(pages: PDFObject[], deleted: ReadonlySet<number>): Map<number, PDFObject> {
  const survivors = new Map<number, PDFObject>();
  let survivor = pages.findLast((_, index) => !deleted.has(index))!;
  for (const [index, page] of [...pages.entries()].reverse()) {
    if (deleted.has(index)) survivors.set(page.asIndirect(), survivor);
    else survivor = page;
  }
  return survivors;
}

/** A bookmark whose page goes stays only for the sake of its children, and then leads to the page's survivor. */
function cleanBookmarks(pdf: PDFDocument, survivorFor: (item: PDFObject) => PDFObject | undefined): void {
  function cleaned(bookmark: Placed): Placed[] {
    const children = bookmark.children.flatMap(cleaned);
    const survivor = survivorFor(bookmark.object);
    if (survivor && children.length === 0) return [];
    if (survivor) {
      bookmark.object.delete('A');
      bookmark.object.put('Dest', [survivor, 'Fit']);
    }
    return [{ ...bookmark, children }];
  }

  const outline = walkOutline(pdf);
  if (allItems(outline).some(item => survivorFor(item.object))) linkOutline(pdf, placeChain(pdf, outline).flatMap(cleaned));
}

/** Each once, however many names, links and buttons share it. */
function destinationArrays(pdf: PDFDocument, pages: PDFObject[], destinations: Destinations): PDFObject[] {
  const bookmarks = allItems(walkOutline(pdf)).map(item => item.object);
  const annotations = pages.flatMap(page => elements(page.get('Annots')));
  const all = [...bookmarks.map(itemDest), ...annotations.map(itemDest), ...destinations.named.values(), openingDest(pdf)];
  const arrays = all.flatMap(destination => destinations.arrayOf(destination) ?? []);
  return [...new Map(arrays.map(array => [identityOf(array), array])).values()];
}

function openingDest(pdf: PDFDocument): PDFObject {
  const opening = catalogOf(pdf).get('OpenAction');
  return opening.isArray() ? opening : actionDest(opening);
}
