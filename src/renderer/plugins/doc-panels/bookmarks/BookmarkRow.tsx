// One row of the tree of bookmarks.
import { ChevronDown, ChevronRight } from 'lucide-react';
import {
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type CSSProperties,
  type KeyboardEvent,
  type SyntheticEvent,
} from 'react';
import { IconButton } from '../../../kit/Button';
import { ROW_HEIGHT } from '../../../kit/useRowsInView';
import { useUnsavedMark } from '../../../state/unsavedWork';
import type { BookmarkEditor } from './BookmarkEditor';
import { UNTITLED } from './newBookmark';
import type { Place } from './tree';

interface RowProps extends ComponentProps<'li'> {
  editor: BookmarkEditor;
  place: Place;
  /** Its number among all rows, drawn or not. */
  row: number;
  expanded: boolean;
  /** The text of its title field, while it is being renamed. */
  typed?: string;
}

/** Line breaks and other controls, which would show as boxes, are blanks in the row. */
const inOneLine = (title: string) => title.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim();

export function BookmarkRow({ editor, place: { node, depth, index, siblings }, row, expanded, typed, ...props }: RowProps) {
  const hasChildren = node.children.length > 0;
  const isRenamed = typed !== undefined;
  const title = inOneLine(node.title);
  return (
    <li
      role="treeitem"
      aria-level={depth + 1}
      aria-posinset={index + 1}
      aria-setsize={siblings.length}
      aria-expanded={hasChildren ? expanded : undefined}
      data-row={row}
      style={{ top: row * ROW_HEIGHT, '--depth': depth } as CSSProperties}
      onClick={() => isRenamed || editor.go(node)}
      onDoubleClick={() => isRenamed || editor.rename(node)}
      {...props}
    >
      {hasChildren && <Twisty title={title} expanded={expanded} onToggle={() => editor.toggle(node.id)} />}
      {isRenamed ? (
        <TitleField editor={editor} text={typed} />
      ) : (
        <span className="cut" dir="auto" title={title}>
          {title || UNTITLED}
        </span>
      )}
      {!isRenamed && node.pageIndex !== null && <small className="end muted">{node.pageIndex + 1}</small>}
    </li>
  );
}

/** For the pointer alone: it neither selects its row nor takes the focus. The keyboard has the arrows. */
function Twisty({ title, expanded, onToggle }: { title: string; expanded: boolean; onToggle(): void }) {
  const keepFromRow = (event: SyntheticEvent) => event.stopPropagation();
  return (
    <IconButton
      className="small"
      label={`${expanded ? 'Collapse' : 'Expand'} ${title}`}
      tabIndex={-1}
      onMouseDown={event => event.preventDefault()}
      onDoubleClick={keepFromRow}
      onClick={event => {
        keepFromRow(event);
        onToggle();
      }}
    >
      {expanded ? <ChevronDown /> : <ChevronRight />}
    </IconButton>
  );
}

function TitleField({ editor, text }: { editor: BookmarkEditor; text: string }) {
  const field = useRef<HTMLInputElement>(null);
  const [firstText] = useState(text);
  useUnsavedMark(editor.docId, text !== firstText);
  useLayoutEffect(() => {
    field.current!.focus({ preventScroll: true });
    field.current!.select();
  }, []);

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.stopPropagation();
    void editor.finishEdit(event.key === 'Enter');
  }

  return (
    <input
      ref={field}
      aria-label="Bookmark title"
      dir="auto"
      data-own-undo
      value={text}
      onChange={event => editor.type(event.target.value)}
      onKeyDown={onKeyDown}
      onBlur={() => void editor.finishEdit(true)}
    />
  );
}
