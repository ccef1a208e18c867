// Edits of a tree of bookmarks. Each answers a new copy, or nothing when the edit is impossible.
import type { OutlineNode } from '../../../../shared/operations/outline';

export type Tree = OutlineNode[];
export type DropPosition = 'before' | 'inside' | 'after';

/** A node and where it stands. */
export interface Place {
  node: OutlineNode;
  parent?: OutlineNode;
  siblings: Tree;
  index: number;
  depth: number;
}

function cloneTree(tree: Tree): Tree {
  return tree.map(node => ({ ...node, children: cloneTree(node.children) }));
}

/** Each node before its children. Those of a node that `isExpanded` denies are left out. */
export function flatten(tree: Tree, isExpanded: (node: OutlineNode) => boolean = () => true): Place[] {
  const places: Place[] = [];
  function visit(siblings: Tree, depth: number, parent?: OutlineNode): void {
    siblings.forEach((node, index) => {
      places.push({ node, parent, siblings, index, depth });
      if (isExpanded(node)) visit(node.children, depth + 1, node);
    });
  }
  visit(tree, 0);
  return places;
}

export function findNode(tree: Tree, id: string | undefined): Place | undefined {
  return flatten(tree).find(({ node }) => node.id === id);
}

export function contains(node: OutlineNode, id: string): boolean {
  return node.id === id || node.children.some(child => contains(child, id));
}

/** Just after the node `afterId`; without one, at the end of the top level. */
export function insertNode(tree: Tree, node: OutlineNode, afterId: string | undefined): Tree {
  const copy = cloneTree(tree);
  const after = findNode(copy, afterId);
  if (after) after.siblings.splice(after.index + 1, 0, node);
  else copy.push(node);
  return copy;
}

export function removeNode(tree: Tree, id: string): Tree {
  const copy = cloneTree(tree);
  const place = findNode(copy, id);
  place?.siblings.splice(place.index, 1);
  return copy;
}

export function renameNode(tree: Tree, id: string, title: string): Tree {
  const copy = cloneTree(tree);
  const place = findNode(copy, id);
  if (place) place.node.title = title;
  return copy;
}

/** "inside" makes it the target's last child, and opens the target. */
export function moveNode(tree: Tree, id: string, targetId: string, position: DropPosition): Tree | undefined {
  const copy = cloneTree(tree);
  const moved = findNode(copy, id);
  if (!moved || contains(moved.node, targetId)) return undefined;
  moved.siblings.splice(moved.index, 1);
  const target = findNode(copy, targetId);
  if (!target) return undefined;
  if (position === 'inside') {
    target.node.children.push(moved.node);
    target.node.open = true;
  } else {
    target.siblings.splice(target.index + (position === 'after' ? 1 : 0), 0, moved.node);
  }
  return copy;
}

export function shiftNode(tree: Tree, id: string, delta: -1 | 1): Tree | undefined {
  const place = findNode(tree, id);
  const neighbour = place?.siblings[place.index + delta];
  return neighbour && moveNode(tree, id, neighbour.id, delta < 0 ? 'before' : 'after');
}

export function indentNode(tree: Tree, id: string, direction: 'in' | 'out'): Tree | undefined {
  const place = findNode(tree, id);
  const target = direction === 'in' ? place?.siblings[place.index - 1] : place?.parent;
  return target && moveNode(tree, id, target.id, direction === 'in' ? 'inside' : 'after');
}

export function dropPosition(pointer: { clientY: number }, row: { top: number; height: number }): DropPosition {
  const fraction = (pointer.clientY - row.top) / row.height;
  if (fraction < 0.3) return 'before';
  return fraction > 0.7 ? 'after' : 'inside';
}
