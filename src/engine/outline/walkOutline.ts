// Finds the dictionaries of the bookmarks. MuPDF's own list refuses a circle and an item that is not an object of its own.
import type { PDFDocument, PDFObject } from 'mupdf';
import { catalogOf, firstVisits, n, objectId, textOf } from '../base/pdfObjects';

const LONGEST_CHAIN = 10_000;
const MOST_LEVELS = 64;

export interface Item {
  /** The same in every walk of the same outline. */
  id: string;
  key?: number;
  object: PDFObject;
  title: string;
  open: boolean;
  children: Chain;
}

export interface Chain {
  items: Item[];
  /** The siblings that follow beyond the limits of reading. What lies below them is never looked at. */
  unread: PDFObject[];
}

export function walkOutline(pdf: PDFDocument): Chain {
  const isFirstVisit = firstVisits();
  const isNewItem = (object: PDFObject) => object.isDictionary() && isFirstVisit(object);
  const cutOff: [Chain, PDFObject][] = [];
  let directItems = 0;

  function readChain(first: PDFObject, depth: number): Chain {
    const chain: Chain = { items: [], unread: [] };
    const room = depth < MOST_LEVELS ? LONGEST_CHAIN : 0;
    let object = first;
    for (; chain.items.length < room && isNewItem(object); object = object.get('Next')) {
      chain.items.push(readItem(object, depth, chain.items.length));
    }
    if (chain.items.length === room) cutOff.push([chain, object]);
    return chain;
  }

  function readItem(object: PDFObject, depth: number, position: number): Item {
    const key = objectId(object) ?? undefined;
    return {
      id: key === undefined ? `n${depth}-${position}-${(directItems++).toString(36)}` : `o${key}`,
      key,
      object,
      title: textOf(object.get('Title')),
      open: n(object.get('Count')) > 0,
      children: readChain(object.get('First'), depth + 1),
    };
  }

  const root = catalogOf(pdf).get('Outlines');
  isFirstVisit(root); // an item that leads back to the root has no such sibling or child
  const top = readChain(root.get('First'), 0);
  // Last, so that an item which can also be reached within the limits is read there.
  for (const [chain, first] of cutOff) {
    for (let object = first; isNewItem(object); object = object.get('Next')) chain.unread.push(object);
  }
  return top;
}

/** Of all levels, each before its children. */
export function allItems(chain: Chain): Item[] {
  return chain.items.flatMap(item => [item, ...allItems(item.children)]);
}
