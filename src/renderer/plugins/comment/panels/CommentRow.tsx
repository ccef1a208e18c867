// One comment of the panel: closed, or open with its text and replies while it is selected.
import { SquareDashed, StickyNote, Trash2 } from 'lucide-react';
import { memo, useEffect, useRef, type CSSProperties, type KeyboardEvent } from 'react';
import { plural } from '../../../../shared/plural';
import { Button } from '../../../kit/Button';
import { classNames } from '../../../kit/classNames';
import { rgbToHex } from '../../../kit/colors';
import { useFocusReturn } from '../../../kit/focus';
import { useHeldText } from '../../../services/annotations/editors/heldEdits';
import { Replies } from '../../../services/annotations/editors/Replies';
import { changeText } from '../../../services/annotations/editors/writeText';
import { select, type Annotation } from '../../../services/annotations/store/annotationStore';
import { deleteAnnotation } from '../../../services/annotations/store/changes';
import { labelFor, when } from '../../../services/annotations/store/descriptions';
import { revealRect } from '../../../viewer/viewerHandle';
import { COMMENT_TOOLS, toolFor } from '../tools/commentTools';

export const CommentRow = memo(function CommentRow({
  item,
  active,
  replies,
}: {
  item: Annotation;
  active: boolean;
  replies: number;
}) {
  const tool = toolFor(item);
  const Icon = tool ? COMMENT_TOOLS[tool].icon : item.type === 'Redact' ? SquareDashed : StickyNote;
  const colour = rgbToHex(item.color ?? item.textColor ?? [0.4, 0.4, 0.4]);
  function toggle(): void {
    if (active) return select(null);
    select(item, { inspector: true });
    revealRect(item.docId, item.pageIndex, item.bounds);
  }
  return (
    <article className={classNames('comment-row', active && 'open')}>
      {/* Who goes through the rows by Tab hears the text as well. */}
      <Button className="quiet" aria-expanded={active} aria-description={active ? undefined : item.contents} onClick={toggle}>
        <Icon style={{ '--colour': colour } as CSSProperties} />
        <span className="cut">
          {labelFor(item)}
          {item.author && <span className="muted"> · {item.author}</span>}
        </span>
      </Button>
      {active && <OpenComment item={item} />}
      {!active && item.contents && <p dir="auto">{item.contents}</p>}
      {!active && replies > 0 && <small className="muted">{plural(replies, 'reply', 'replies')}</small>}
    </article>
  );
});

/** What was typed in its field is kept. */
function closeOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
  event.stopPropagation();
  select(null);
}

function OpenComment({ item }: { item: Annotation }) {
  const details = useRef<HTMLDivElement>(null);
  useFocusReturn(details);
  useEffect(() => void details.current!.parentElement!.scrollIntoView({ block: 'nearest' }), []);
  const { field, commit } = useHeldText(item, 'contents', text => changeText(item, text, 'Edit comment'));
  return (
    <div ref={details} className="comment-details" onKeyDown={closeOnEscape}>
      <small className="muted">{when(item.modified || item.created)}</small>
      <textarea {...field} aria-label="Comment text" placeholder="Add a comment" spellCheck onBlur={commit} />
      <Replies parent={item} label="Reply to comment" placeholder="Reply" />
      <Button className="quiet" onClick={() => deleteAnnotation(item)}>
        <Trash2 />
        Delete
      </Button>
    </div>
  );
}
