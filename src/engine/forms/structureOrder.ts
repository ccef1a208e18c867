// The order in which a tagged document reads its form fields.
import type { PDFDocument, PDFObject } from 'mupdf';
import { catalogOf, elements, firstVisits, get, isPresent, n, objectId } from '../base/pdfObjects';
import { treePairs } from '../base/trees';

/** A place in the structure tree: each number is a place among the kids of the element above. */
export type Path = number[];

/** Answers where a widget's tag stands; nothing for a widget without one. */
export function structurePaths(pdf: PDFDocument): (widget: PDFObject) => Path | undefined {
  const parents = get(get(catalogOf(pdf), 'StructTreeRoot'), 'ParentTree');
  const tags = new Map(parents.isDictionary() ? treePairs(parents, 'Nums').map(([key, tag]) => [n(key), tag]) : []);
  const places = new Map<number, Map<number, number>>();

  /** The objects below an element, each with its place there. A widget stands in a reference to it. */
  function placesBelow(element: PDFObject): Map<number, number> {
    const id = objectId(element) ?? 0;
    const known = places.get(id);
    if (known) return known;
    const kids = get(element, 'K');
    const found = new Map<number, number>();
    for (const [place, kid] of (kids.isArray() ? elements(kids) : [kids]).entries()) {
      const number = objectId(isPresent(get(kid, 'Obj')) ? kid.get('Obj') : kid);
      if (number !== null) found.set(number, place);
    }
    places.set(id, found);
    return found;
  }

  return widget => {
    const path: Path = [];
    const isFirstVisit = firstVisits();
    let node = widget;
    for (let tag = tags.get(n(get(widget, 'StructParent'), -1)); tag?.isDictionary() && isFirstVisit(tag); tag = tag.get('P')) {
      path.unshift(placesBelow(tag).get(objectId(node) ?? -1) ?? 0);
      node = tag;
    }
    return path.length ? path : undefined;
  };
}

export function comparePaths(a: Path, b: Path): number {
  const level = a.findIndex((place, index) => place !== b[index]);
  return level < 0 ? a.length - b.length : a[level]! - (b[level] ?? -1);
}
