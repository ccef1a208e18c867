// Makes the tree that the window sends the document's bookmarks.
import type { PDFObject } from 'mupdf';
import type { OutlineNode } from '../../shared/operations/outline';
import { firstCharacters } from '../base/firstCharacters';
import type { DocumentRecord } from '../document/record';
import { linkOutline, ownObject, placeUnread, type Placed } from './linkOutline';
import { newDestination } from './targets';
import { allItems, walkOutline, type Chain } from './walkOutline';

/**
 * Turns the window's nodes back into bookmarks: a node that matches an item of the present outline
 * keeps that item's object, another gets a new one, and linkOutline then joins them. The old
 * outline is walked before its links change.
 */
const LONGEST_TITLE = 500;

export function writeTree(record: DocumentRecord, tree: OutlineNode[]): void {
  linkOutline(record.pdf, placeTree(record, tree, walkOutline(record.pdf)));
}

/** The bookmarks that were never read, and so are not in the tree, stay at the end of their parent's children. */
function placeTree(record: DocumentRecord, tree: OutlineNode[], before: Chain): Placed[] {
  const { pdf } = record;
  const unclaimed = new Map(allItems(before).map(item => [item.key ?? item.id, item]));

  function placeNode(node: OutlineNode): Placed {
    const item = unclaimed.get(node.key ?? node.id);
    // An item can be claimed once: a second node with the same key gets a new object, as one
    // object can't stand in two places.
    unclaimed.delete(node.key ?? node.id);
    const object = item ? ownObject(pdf, item.object) : newItem(record, node);
    // Compared uncut, so an unchanged title of more than 500 characters stays whole.
    if (node.title !== item?.title) object.put('Title', pdf.newString(firstCharacters(node.title, LONGEST_TITLE)));
    return { object, open: node.open, children: placeList(node.children, item?.children.unread) };
  }

  function placeList(nodes: OutlineNode[], unread: PDFObject[] = []): Placed[] {
    return [...nodes.map(placeNode), ...unread.map(object => placeUnread(pdf, object))];
  }

  return placeList(tree, before.unread);
}

/**
 * Only a new bookmark takes its target from the node; a matched one keeps its own.
 */
function newItem(record: DocumentRecord, { pageId, top }: OutlineNode): PDFObject {
  return record.pdf.addObject(pageId === undefined ? {} : { Dest: newDestination(record, pageId, top) });
}
