// What the Bookmarks panel holds, and how it follows a tree that has been read.
import { NEW_ID } from './newBookmark';
import { findNode, flatten, insertNode, type Tree } from './tree';

/** A bookmark that is being named. `shownTitle` is the text that the field began with. */
export interface Editing {
  id: string;
  text: string;
  shownTitle: string;
}

export interface PanelState {
  /** As last read; none before the first answer. */
  tree?: Tree;
  /** Shown instead of the tree while it holds a new bookmark. */
  draft?: Tree;
  expanded: ReadonlySet<string>;
  selected?: string;
  editing?: Editing;
  /** A new object each time that a row is to be scrolled into view. */
  reveal?: { id: string };
}

export interface SentEdit {
  tree: Tree;
  movedId?: string;
}

/** `sent` is the panel's own edit, when this is the first reading after it. */
export function afterReading(state: PanelState, tree: Tree, sent?: SentEdit): PanelState {
  const newIds = idsGiven(sent?.tree ?? [], tree);
  const current = (id: string) => newIds.get(id) ?? id;
  const { selected, editing } = state;
  const expanded = new Set(state.tree ? [...state.expanded].map(current) : openIds(tree));
  // An earlier change may end while a new bookmark is being named.
  const named = editing?.id === NEW_ID && state.draft ? findNode(state.draft, NEW_ID) : undefined;
  const draft = named && insertNode(tree, named.node, named.siblings[named.index - 1]?.id);
  return {
    ...state,
    tree,
    draft,
    expanded,
    ...(sent?.movedId && revealing(expanded, tree, current(sent.movedId))),
    selected: selected && current(selected),
    editing: editing && findNode(draft ?? tree, current(editing.id)) && { ...editing, id: current(editing.id) },
  };
}

/** Expands what would hide the node, and has its row scrolled into view. */
export function revealing(expanded: ReadonlySet<string>, tree: Tree, id: string): Pick<PanelState, 'expanded' | 'reveal'> {
  const above: string[] = [];
  for (let parent = findNode(tree, id)?.parent; parent; parent = findNode(tree, parent.id)?.parent) above.push(parent.id);
  return { expanded: new Set([...expanded, ...above]), reveal: { id } };
}

function openIds(tree: Tree): string[] {
  return flatten(tree).flatMap(({ node }) => (node.open ? node.id : []));
}

/** A bookmark gets another id when it becomes an object of the document. It is then known by its place in the tree. */
function idsGiven(sent: Tree, read: Tree, found = new Map<string, string>()): Map<string, string> {
  sent.forEach((node, index) => {
    const written = read[index];
    if (!written) return;
    if (node.key === undefined) found.set(node.id, written.id);
    idsGiven(node.children, written.children, found);
  });
  return found;
}
