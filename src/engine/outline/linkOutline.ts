// Links the document's bookmarks anew after an edit. Only entries that differ are written: the undo history keeps a copy
// of every object that a step touches.
import type { PDFDocument, PDFObject } from 'mupdf';
import { catalogOf, entries, n, nameOf } from '../base/pdfObjects';
import { itemCount, rootCount, type Branch } from './counts';
import type { Chain } from './walkOutline';

/** A bookmark with the object that it will be. */
export interface Placed extends Branch {
  object: PDFObject;
  children: Placed[];
}

/** Makes these the document's bookmarks. */
export function linkOutline(pdf: PDFDocument, tree: Placed[]): void {
  if (tree.length === 0) return removeOutline(pdf);
  const root = outlineRoot(pdf);
  linkChildren(root, tree);
  putCount(root, rootCount(tree));
}

/** The bookmarks as they stand. */
export function placeChain(pdf: PDFDocument, { items, unread }: Chain): Placed[] {
  return [
    ...items.map(({ object, open, children }) => ({ object: ownObject(pdf, object), open, children: placeChain(pdf, children) })),
    ...unread.map(object => placeUnread(pdf, object)),
  ];
}

export function placeUnread(pdf: PDFDocument, object: PDFObject): Placed {
  const statedCount = n(object.get('Count'));
  return { object: ownObject(pdf, object), open: statedCount > 0, children: [], statedCount };
}

/** Only an object of its own can be referred to, so one that stands inside another hands its entries to a new one. */
export function ownObject(pdf: PDFDocument, dictionary: PDFObject): PDFObject {
  if (dictionary.isIndirect()) return dictionary;
  const object = pdf.addObject({});
  for (const [key, value] of entries(dictionary)) if (key !== 'Next') object.put(key, value);
  return object;
}

function outlineRoot(pdf: PDFDocument): PDFObject {
  const catalog = catalogOf(pdf);
  const present = catalog.get('Outlines');
  const root = present.isIndirect() && present.isDictionary() ? present : catalog.put('Outlines', pdf.addObject({}));
  if (nameOf(root.get('Type')) !== 'Outlines') root.put('Type', 'Outlines');
  return root;
}

function removeOutline(pdf: PDFDocument): void {
  const catalog = catalogOf(pdf);
  catalog.delete('Outlines');
  if (nameOf(catalog.get('PageMode')) === 'UseOutlines') catalog.delete('PageMode');
}

function linkChildren(parent: PDFObject, children: Placed[]): void {
  putLink(parent, 'First', children[0]?.object);
  putLink(parent, 'Last', children.at(-1)?.object);
  children.forEach((child, position) => {
    putLink(child.object, 'Parent', parent);
    putLink(child.object, 'Prev', children[position - 1]?.object);
    putLink(child.object, 'Next', children[position + 1]?.object);
    const isUnread = child.statedCount !== undefined;
    if (isUnread) return;
    linkChildren(child.object, child.children);
    putCount(child.object, itemCount(child));
  });
}

function putLink(object: PDFObject, key: string, target: PDFObject | undefined): void {
  const present = object.get(key);
  if (target && present.asIndirect() !== target.asIndirect()) object.put(key, target);
  if (!target && !present.isNull()) object.delete(key);
}

function putCount(object: PDFObject, count: number | undefined): void {
  const present = object.get('Count');
  if (count !== undefined && n(present) !== count) object.put('Count', count);
  if (count === undefined && !present.isNull()) object.delete('Count');
}
