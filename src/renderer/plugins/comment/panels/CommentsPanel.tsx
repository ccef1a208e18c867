// The document's comments in reading order, with filters by type and author.
import { MessagesSquare } from 'lucide-react';
import { Fragment, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { plural } from '../../../../shared/plural';
import { EmptyState } from '../../../kit/messages';
import { sameRef, useAnnots, type Annotation } from '../../../services/annotations/store/annotationStore';
import { isComment, labelFor } from '../../../services/annotations/store/descriptions';
import { CommentRow } from './CommentRow';
import './panels.css';

const BATCH_ROWS = 25;
/** A guess, in pixels, for rows that were never drawn. */
const ROW_HEIGHT = 56;

function inReadingOrder(a: Annotation, b: Annotation): number {
  return a.pageIndex - b.pageIndex || a.bounds[1] - b.bounds[1] || a.bounds[0] - b.bounds[0];
}

function replyCounts(items: Annotation[]): Map<number, number> {
  const counts = new Map<number, number>();
  for (const { irt } of items) if (irt !== undefined) counts.set(irt, (counts.get(irt) ?? 0) + 1);
  return counts;
}

export function CommentsPanel() {
  const items = useAnnots(state => state.items);
  const selected = useAnnots(state => state.selected);
  const [type, setType] = useState<string>();
  const [author, setAuthor] = useState<string>();
  const comments = useMemo(() => items.filter(isComment).sort(inReadingOrder), [items]);
  const replies = useMemo(() => replyCounts(items), [items]);
  const shown = comments.filter(
    item => (type === undefined || labelFor(item) === type) && (author === undefined || item.author === author),
  );
  const starts = Array.from({ length: Math.ceil(shown.length / BATCH_ROWS) }, (_, index) => index * BATCH_ROWS);

  return (
    <div className="comments">
      <div className="comment-pair">
        <Filter
          label="Filter comments by type"
          all="All types"
          values={comments.map(labelFor)}
          chosen={type}
          onChange={setType}
        />
        <Filter
          label="Filter comments by author"
          all="All authors"
          values={comments.map(item => item.author)}
          chosen={author}
          onChange={setAuthor}
        />
      </div>
      <small className="muted">
        {shown.length === comments.length ? plural(shown.length, 'comment') : `${shown.length} of ${comments.length} comments`}
      </small>
      {comments.length === 0 && (
        <EmptyState>
          <MessagesSquare />
          No comments yet. Pick a tool in the toolbar to add one.
        </EmptyState>
      )}
      {starts.map(start => {
        const rows = shown.slice(start, start + BATCH_ROWS);
        const draw = () =>
          rows.map((item, index) => (
            <Fragment key={`${item.docId} ${item.pageId} ${item.id}`}>
              {item.pageIndex !== shown[start + index - 1]?.pageIndex && <h3 className="muted">Page {item.pageIndex + 1}</h3>}
              <CommentRow item={item} active={sameRef(item, selected)} replies={replies.get(item.id) ?? 0} />
            </Fragment>
          ));
        return (
          <Batch
            key={start}
            count={rows.length}
            isNeeded={start === 0 || rows.some(item => sameRef(item, selected))}
            draw={draw}
          />
        );
      })}
    </div>
  );
}

/** Rows are drawn only near the view; elsewhere an empty box of their height stands for them. */
function Batch({ count, isNeeded, draw }: { count: number; isNeeded: boolean; draw(): ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  const [seen, setSeen] = useState({ isNear: false, height: 0 });
  useEffect(() => {
    function onChange(entries: IntersectionObserverEntry[]): void {
      const { isIntersecting, boundingClientRect } = entries.at(-1)!;
      setSeen({ isNear: isIntersecting, height: boundingClientRect.height });
    }
    const observer = new IntersectionObserver(onChange, { root: element.current!.closest('.panel-body'), rootMargin: '400px' });
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  const isDrawn = isNeeded || seen.isNear;
  return (
    <div ref={element} style={isDrawn ? undefined : { height: seen.height || count * ROW_HEIGHT }}>
      {isDrawn && draw()}
    </div>
  );
}

interface FilterProps {
  label: string;
  all: string;
  values: string[];
  chosen?: string;
  onChange(value?: string): void;
}

/** A chosen value stays on offer when its last comment has gone. */
function Filter({ label, all, values, chosen, onChange }: FilterProps) {
  const options = [...new Set(chosen === undefined ? values : [...values, chosen])].sort();
  return (
    <select
      aria-label={label}
      value={chosen === undefined ? 'all' : options.indexOf(chosen)}
      onChange={event => onChange(options[event.target.selectedIndex - 1])}
    >
      <option value="all">{all}</option>
      {options.map((option, index) => (
        <option key={option} value={index}>
          {option || 'No author'}
        </option>
      ))}
    </select>
  );
}
