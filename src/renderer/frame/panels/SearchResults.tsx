// The hits of the search as a list. It can have 100,000 rows, so only those in view are drawn.
import { TextSearch } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { showHit } from '../../app/find';
import { EmptyState } from '../../kit/messages';
import { useApp } from '../../state/store';
import { useResize } from '../useResize';
import { PanelRow } from './PanelRow';

/** That of `--control`. */
const ROW_HEIGHT = 28;
/** Drawn beyond both edges, so that the Tab key always finds a next row. */
const SPARE_ROWS = 8;

export function SearchResults() {
  const hasHits = useApp(state => state.hits.length > 0);
  if (hasHits) return <HitList />;
  return (
    <EmptyState>
      <TextSearch />
      Find text with Ctrl+F.
    </EmptyState>
  );
}

function HitList() {
  const hits = useApp(state => state.hits);
  const hitIndex = useApp(state => state.hitIndex);
  const query = useApp(state => state.query);
  const scroller = useRef<HTMLDivElement>(null);
  const [{ first, end }, setRows] = useState({ first: 0, end: SPARE_ROWS });
  const measure = (element: HTMLElement) => setRows(rowsInView(element));
  useResize(scroller, measure);
  useLayoutEffect(() => scrollToRow(scroller.current!, hitIndex), [hitIndex]);
  return (
    <div ref={scroller} className="panel-rows scrolling" onScroll={event => measure(event.currentTarget)}>
      <div style={{ height: hits.length * ROW_HEIGHT, paddingTop: Math.min(first, hits.length) * ROW_HEIGHT }}>
        {hits.slice(first, end).map((hit, offset) => (
          <PanelRow key={first + offset} current={first + offset === hitIndex} onClick={() => showHit(first + offset)}>
            <span className="cut">
              Page {hit.pageIndex + 1}: {query}
            </span>
          </PanelRow>
        ))}
      </div>
    </div>
  );
}

function rowsInView({ scrollTop, clientHeight }: HTMLElement): { first: number; end: number } {
  return {
    first: Math.max(0, Math.floor(scrollTop / ROW_HEIGHT) - SPARE_ROWS),
    end: Math.ceil((scrollTop + clientHeight) / ROW_HEIGHT) + SPARE_ROWS,
  };
}

function scrollToRow(scroller: HTMLElement, index: number): void {
  const top = index * ROW_HEIGHT;
  scroller.scrollTop = Math.min(top, Math.max(scroller.scrollTop, top + ROW_HEIGHT - scroller.clientHeight));
}
