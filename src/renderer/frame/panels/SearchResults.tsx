// The hits of the search as a list. It can have 100,000 rows, so only those in view are drawn.
import { TextSearch } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { showHit } from '../../app/find';
import { useFrame } from '../../app/frameStore';
import { EmptyState } from '../../kit/messages';
import { ROW_HEIGHT, scrollToRow, useRowsInView } from '../../kit/useRowsInView';
import { useApp } from '../../state/store';
import { PanelRow } from './PanelRow';

export function SearchResults() {
  const hasHits = useApp(state => state.hits.length > 0);
  const query = useApp(state => state.query);
  const searching = useFrame(state => state.searching);
  if (hasHits) return <HitList />;
  const text = !query ? 'Find text with Ctrl+F.' : searching ? 'Searching…' : `0 results for "${query}".`;
  return <EmptyState icon={TextSearch}>{text}</EmptyState>;
}

function HitList() {
  const hits = useApp(state => state.hits);
  const hitIndex = useApp(state => state.hitIndex);
  const query = useApp(state => state.query);
  const scroller = useRef<HTMLDivElement>(null);
  const { first, end, onScroll } = useRowsInView(scroller);
  useLayoutEffect(() => scrollToRow(scroller.current!, hitIndex), [hitIndex]);
  return (
    <div ref={scroller} className="panel-rows scrolling" onScroll={onScroll}>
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
