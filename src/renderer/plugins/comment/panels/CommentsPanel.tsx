// The document's comments in reading order, with filters by type and author.
import { MessagesSquare } from 'lucide-react';
import { Fragment, useEffect, useMemo, useRef, useState } from 'react';
import { plural } from '../../../../shared/plural';
import { EmptyState } from '../../../kit/messages';
import { findItem, useAnnots, type Annotation } from '../../../services/annotations/store/annotationStore';
import { labelFor } from '../../../services/annotations/store/descriptions';
import { threadsOf, type Threads } from '../../../services/annotations/store/threads';
import { useApp } from '../../../state/store';
import { CommentRow } from './CommentRow';
import './panels.css';

const BATCH_ROWS = 10;
/** A guess, in pixels, for rows that were never drawn. */
const ROW_HEIGHT = 72;

function inReadingOrder(a: Annotation, b: Annotation): number {
  return a.pageIndex - b.pageIndex || a.bounds[1] - b.bounds[1] || a.bounds[0] - b.bounds[0];
}

export function CommentsPanel() {
  const items = useAnnots(state => state.items);
  const isListed = useAnnots(state => state.docId) === useApp(state => state.activeId);
  const [type, setType] = useState<string>();
  const [author, setAuthor] = useState<string>();
  const threads = useMemo(() => threadsOf(items), [items]);
  const comments = useMemo(
    () => (isListed ? threads.roots.filter(item => !item.fillSign).sort(inReadingOrder) : []),
    [threads, isListed],
  );
  const shown = comments.filter(
    item => (type === undefined || labelFor(item) === type) && (author === undefined || item.author === author),
  );
  const starts = Array.from({ length: Math.ceil(shown.length / BATCH_ROWS) }, (_, index) => index * BATCH_ROWS);

  return (
    <div className="comments">
      <div className="comment-filters">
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
      {isListed && (
        <small className="muted">
          {shown.length === comments.length ? plural(shown.length, 'comment') : `${shown.length} of ${comments.length} comments`}
        </small>
      )}
      {isListed && comments.length === 0 && (
        <EmptyState icon={MessagesSquare}>No comments yet. Pick a tool in the toolbar to add one.</EmptyState>
      )}
      {starts.map(start => (
        <Batch key={start} rows={shown.slice(start, start + BATCH_ROWS)} above={shown[start - 1]} threads={threads} />
      ))}
    </div>
  );
}

interface BatchProps {
  rows: Annotation[];
  /** The last comment of the batch before. */
  above?: Annotation;
  threads: Threads;
}

/** Rows are drawn only near the view; elsewhere an empty box of their height stands for them. */
function Batch({ rows, above, threads }: BatchProps) {
  const element = useRef<HTMLDivElement>(null);
  const selected = useAnnots(state => findItem(state.selected, rows));
  /** In pixels, while the batch is out of view. */
  const [emptyHeight, setEmptyHeight] = useState(above && rows.length * ROW_HEIGHT);
  useEffect(() => {
    function onChange(entries: IntersectionObserverEntry[]): void {
      const { isIntersecting, boundingClientRect } = entries.at(-1)!;
      setEmptyHeight(isIntersecting ? undefined : Math.round(boundingClientRect.height));
    }
    const observer = new IntersectionObserver(onChange, { root: element.current!.closest('.panel-body'), rootMargin: '200px' });
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  const isDrawn = emptyHeight === undefined || selected !== undefined;
  return (
    <div ref={element} className="comment-batch" style={isDrawn ? undefined : { height: emptyHeight }}>
      {isDrawn &&
        rows.map((item, index) => (
          <Fragment key={`${item.docId} ${item.pageId} ${item.id}`}>
            {item.pageIndex !== (rows[index - 1] ?? above)?.pageIndex && <h3 className="muted">Page {item.pageIndex + 1}</h3>}
            <CommentRow item={item} active={item === selected} replies={threads.repliesTo(item).length} />
          </Fragment>
        ))}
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
