// Which comment each reply goes back to.
import type { Annotation } from './annotationStore';

const keyOf = ({ docId, pageId }: Annotation, id: number) => `${docId} ${pageId} ${id}`;

export interface Threads {
  /** What is no reply, and replies to something that is gone. */
  roots: Annotation[];
  /** All replies to a root, also those to other replies, in the document's order. */
  repliesTo(root: Annotation): Annotation[];
}

export function threadsOf(items: Annotation[]): Threads {
  const known = new Map(items.map(item => [keyOf(item, item.id), item]));
  const replies = new Map<Annotation, Annotation[]>();
  const roots: Annotation[] = [];
  for (const item of items) {
    const root = rootOf(item, known);
    if (root === item) roots.push(item);
    else replies.set(root, [...(replies.get(root) ?? []), item]);
  }
  return { roots, repliesTo: root => replies.get(root) ?? [] };
}

/** Comments that reply to one another in a circle have none, and each counts as its own. */
function rootOf(item: Annotation, known: Map<string, Annotation>): Annotation {
  const passed = new Set<Annotation>();
  let root = item;
  for (
    let parent: Annotation | undefined = item;
    parent;
    parent = (parent.irt && known.get(keyOf(parent, parent.irt))) || undefined
  ) {
    if (passed.has(parent)) return item;
    passed.add(parent);
    root = parent;
  }
  return root;
}
