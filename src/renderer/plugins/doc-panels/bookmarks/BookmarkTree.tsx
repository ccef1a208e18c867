// The tree of bookmarks. It can have thousands of rows, so only those in view are drawn, and those that are in use.
import { useEffectEvent, useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import type { OutlineNode } from '../../../../shared/operations/outline';
import { ROW_HEIGHT, scrollToRow, useRowsInView } from '../../../kit/useRowsInView';
import { arrowEffect } from './arrowKeys';
import type { BookmarkEditor } from './BookmarkEditor';
import { BookmarkRow } from './BookmarkRow';
import { NEW_ID } from './newBookmark';
import type { PanelState } from './panelState';
import { moveNode, type Place } from './tree';
import { useRowDrag } from './useRowDrag';
import { useRowFocus } from './useRowFocus';
import './BookmarkTree.css';

interface TreeProps {
  editor: BookmarkEditor;
  state: PanelState;
  rows: Place[];
  /** The selected bookmark, while it can be acted on. */
  chosen?: OutlineNode;
}

export function BookmarkTree({ editor, state: { expanded, selected, editing, reveal }, rows, chosen }: TreeProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const { first, end, onScroll } = useRowsInView(scroller);
  const { focusSelected, focusHandlers } = useRowFocus(scroller);
  const drag = useRowDrag((id, targetId, position) => editor.move(id, tree => moveNode(tree, id, targetId, position)));
  const rowOf = (id: string | undefined) => (id === undefined ? -1 : rows.findIndex(({ node }) => node.id === id));

  const scrollTo = useEffectEvent((id: string | undefined) => rowOf(id) >= 0 && scrollToRow(scroller.current!, rowOf(id)));
  useLayoutEffect(() => void scrollTo(reveal?.id), [reveal]);

  /** Answers whether the key is one of the tree's. */
  function press(key: string, at: number): boolean {
    const { node } = rows[at]!;
    const arrow = arrowEffect(key, rows, at, expanded);
    if (arrow?.toggle) editor.toggle(arrow.toggle);
    if (arrow?.select) {
      flushSync(() => editor.select(arrow.select!));
      focusSelected();
    }
    if (key === 'Enter') editor.go(node);
    if (key === 'F2') editor.rename(node);
    if (key === 'Delete' && chosen) void editor.remove(chosen);
    return arrow !== undefined || ['Enter', 'F2', 'Delete'].includes(key);
  }

  function onKeyDown(event: KeyboardEvent, at: number): void {
    if (editing || event.altKey || event.ctrlKey || event.metaKey || !press(event.key, at)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  const tabStop = Math.max(0, rowOf(selected));
  const inView = Array.from({ length: end - first }, (_, step) => first + step);
  const drawn = [...new Set([...inView, tabStop, rowOf(drag.draggedId)])].filter(at => rows[at]).sort((a, b) => a - b);
  return (
    <div ref={scroller} className="panel-list" onScroll={onScroll} {...focusHandlers}>
      <ul role="tree" aria-label="Bookmarks" className="list bookmark-tree" style={{ height: rows.length * ROW_HEIGHT }}>
        {drawn.map(at => {
          const { node } = rows[at]!;
          const typed = editing?.id === node.id ? editing.text : undefined;
          return (
            <BookmarkRow
              key={node.id}
              editor={editor}
              place={rows[at]!}
              row={at}
              expanded={expanded.has(node.id)}
              typed={typed}
              aria-selected={node.id === selected}
              tabIndex={at === tabStop ? 0 : -1}
              onKeyDown={event => onKeyDown(event, at)}
              {...(typed === undefined && node.id !== NEW_ID && drag.asSource(node))}
              {...drag.asTarget(node)}
            />
          );
        })}
      </ul>
    </div>
  );
}
