// The list of a dialog that may hold thousands of rows: only those in view are drawn.
import { useRef, type ReactNode } from 'react';
import { ROW_HEIGHT, useRowsInView } from '../../../kit/useRowsInView';
import './redaction.css';

interface RowListProps<Item> {
  label: string;
  items: Item[];
  children(item: Item): ReactNode;
}

export function RowList<Item extends { id: string }>({ label, items, children }: RowListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const { first, end, onScroll } = useRowsInView(scroller);
  return (
    <div ref={scroller} className="box redaction-rows" onScroll={onScroll}>
      <ul aria-label={label} className="list" style={{ height: items.length * ROW_HEIGHT, paddingTop: first * ROW_HEIGHT }}>
        {items.slice(first, end).map((item, index) => (
          <li key={item.id} aria-setsize={items.length} aria-posinset={first + index + 1}>
            {children(item)}
          </li>
        ))}
      </ul>
    </div>
  );
}

export function pagesAmong(items: { pageIndex: number }[]): number {
  return new Set(items.map(item => item.pageIndex)).size;
}
