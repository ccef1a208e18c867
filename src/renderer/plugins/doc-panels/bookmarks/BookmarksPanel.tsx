// The Bookmarks panel: its toolbar above the tree.
import { ArrowDown, ArrowUp, Bookmark, BookmarkPlus, ListIndentDecrease, ListIndentIncrease, Pencil, Trash2 } from 'lucide-react';
import { useEffect, useMemo, useState, type MouseEvent } from 'react';
import { useStore } from 'zustand';
import type { OutlineNode } from '../../../../shared/operations/outline';
import type { Icon } from '../../../host/types';
import { IconButton } from '../../../kit/Button';
import { Toolbar } from '../../../kit/groups';
import { EmptyState } from '../../../kit/messages';
import { isSecondClick } from '../../../kit/presses';
import type { PanelProps } from '../documentPanel';
import { BookmarkEditor } from './BookmarkEditor';
import { BookmarkTree } from './BookmarkTree';
import { NEW_ID } from './newBookmark';
import { flatten, indentNode, shiftNode, type Tree } from './tree';

const MOVES: { label: string; icon: Icon; edit(tree: Tree, id: string): Tree | undefined }[] = [
  { label: 'Move up', icon: ArrowUp, edit: (tree, id) => shiftNode(tree, id, -1) },
  { label: 'Move down', icon: ArrowDown, edit: (tree, id) => shiftNode(tree, id, 1) },
  { label: 'Move out one level', icon: ListIndentDecrease, edit: (tree, id) => indentNode(tree, id, 'out') },
  { label: 'Move in one level', icon: ListIndentIncrease, edit: (tree, id) => indentNode(tree, id, 'in') },
];

export function BookmarksPanel({ context, docId }: PanelProps) {
  const [editor] = useState(() => new BookmarkEditor(context, docId));
  useEffect(() => editor.start(), [editor]);
  const state = useStore(editor.store);
  const { expanded, selected, editing } = state;
  const shown = state.draft ?? state.tree;
  const rows = useMemo(() => flatten(shown ?? [], node => expanded.has(node.id)), [shown, expanded]);
  const chosen = editing || selected === NEW_ID ? undefined : rows.find(({ node }) => node.id === selected)?.node;
  return (
    <div className="document-panel">
      <Actions editor={editor} chosen={chosen} />
      {rows.length > 0 && <BookmarkTree editor={editor} state={state} rows={rows} chosen={chosen} />}
      {shown?.length === 0 && (
        <EmptyState icon={Bookmark}>No bookmarks yet. Choose Add bookmark to mark the current page.</EmptyState>
      )}
    </div>
  );
}

/** `chosen` is the selected bookmark, while it can be acted on. */
function Actions({ editor, chosen }: { editor: BookmarkEditor; chosen?: OutlineNode }) {
  // The second press of a double-click would end the naming, and add another.
  const keepNaming = (press: MouseEvent) => isSecondClick(press) && press.preventDefault();
  const onChosen = (act: (node: OutlineNode) => unknown) => ({ disabled: !chosen, onClick: chosen && (() => act(chosen)) });
  return (
    <Toolbar label="Bookmark actions">
      <IconButton label="Add bookmark for the current page" onMouseDown={keepNaming} onClick={() => editor.add()}>
        <BookmarkPlus />
      </IconButton>
      <IconButton label="Rename bookmark" {...onChosen(node => editor.rename(node))}>
        <Pencil />
      </IconButton>
      <IconButton label="Delete bookmark" {...onChosen(node => editor.remove(node))}>
        <Trash2 />
      </IconButton>
      <hr />
      {MOVES.map(({ label, icon: Picture, edit }) => (
        <IconButton key={label} label={label} {...onChosen(({ id }) => editor.move(id, tree => edit(tree, id)))}>
          <Picture />
        </IconButton>
      ))}
    </Toolbar>
  );
}
