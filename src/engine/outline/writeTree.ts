// Links the document's bookmarks anew after an edit. Only entries that differ are written: the undo history keeps a copy
// of every object that a step touches.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { OutlineNode } from '../../shared/operations/outline';
import type { DocumentRecord } from '../document/record';
import { firstCharacters } from '../base/firstCharacters';
import { catalogOf, entries, n, nameOf } from '../base/pdfObjects';
import { itemCount, rootCount, type Branch } from './counts';
import { newDestination } from './targets';
import { walkOutline, type Chain, type Item } from './walkOutline';

const LONGEST_TITLE = 500;

/** A bookmark with the object that it will be. */
interface Placed extends Branch {
  object: PDFObject;
  children: Placed[];
}

export function writeTree(record: DocumentRecord, tree: OutlineNode[]): void {
  const { pdf } = record;
  const before = walkOutline(pdf);
  const placed = placeTree(record, tree, before);
  if (placed.length === 0) return removeOutline(pdf);

  const root = outlineRoot(pdf);
  linkChildren(root, placed);
  putCount(root, rootCount(placed));
}

/** The bookmarks that were never read, and so are not in the tree, stay at the end of their parent's children. */
function placeTree(record: DocumentRecord, tree: OutlineNode[], before: Chain): Placed[] {
  const { pdf } = record;
  const unclaimed = new Map(allItems(before).map(item => [item.key ?? item.id, item]));

  function placeNode(node: OutlineNode): Placed {
    const item = unclaimed.get(node.key ?? node.id);
    unclaimed.delete(node.key ?? node.id);
    const object = item ? ownObject(pdf, item.object) : newItem(record, node);
    if (node.title !== item?.title) object.put('Title', pdf.newString(firstCharacters(node.title, LONGEST_TITLE)));
    return { object, open: node.open, children: placeList(node.children, item?.children.unread) };
  }

  function placeUnread(object: PDFObject): Placed {
    const statedCount = n(object.get('Count'));
    return { object: ownObject(pdf, object), open: statedCount > 0, children: [], statedCount };
  }

  function placeList(nodes: OutlineNode[], unread: PDFObject[] = []): Placed[] {
    return [...nodes.map(placeNode), ...unread.map(placeUnread)];
  }

  return placeList(tree, before.unread);
}

function allItems(chain: Chain): Item[] {
  return chain.items.flatMap(item => [item, ...allItems(item.children)]);
}

/** Only an object of its own can be referred to, so one that stands inside another hands its entries to a new one. */
function ownObject(pdf: PDFDocument, dictionary: PDFObject): PDFObject {
  if (dictionary.isIndirect()) return dictionary;
  const object = pdf.addObject({});
  for (const [key, value] of entries(dictionary)) if (key !== 'Next') object.put(key, value);
  return object;
}

function newItem(record: DocumentRecord, { pageId, top }: OutlineNode): PDFObject {
  return record.pdf.addObject(pageId === undefined ? {} : { Dest: newDestination(record, pageId, top) });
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
