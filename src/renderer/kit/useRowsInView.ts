// For a panel's list that can be too long to draw whole: which of its rows, all of one height, are in view.
import { useState, type RefObject, type UIEvent } from 'react';
import { useResize } from './useResize';

/** That of `--control`. */
export const ROW_HEIGHT = 28;
/** Drawn beyond both edges, so that the Tab key always finds a next row. */
const SPARE_ROWS = 8;

/** The rows to draw are those from `first` to before `end`, which may lie beyond the list. `onScroll` belongs on the scroller. */
export function useRowsInView(scroller: RefObject<HTMLElement | null>) {
  const [rows, setRows] = useState({ first: 0, end: SPARE_ROWS });
  const measure = ({ scrollTop, clientHeight }: HTMLElement) =>
    setRows({
      first: Math.max(0, Math.floor(scrollTop / ROW_HEIGHT) - SPARE_ROWS),
      end: Math.ceil((scrollTop + clientHeight) / ROW_HEIGHT) + SPARE_ROWS,
    });
  useResize(scroller, measure);
  return { ...rows, onScroll: (event: UIEvent<HTMLElement>) => measure(event.currentTarget) };
}

/** Scrolls no further than it takes. */
export function scrollToRow(scroller: HTMLElement, index: number): void {
  const top = index * ROW_HEIGHT;
  scroller.scrollTop = Math.min(top, Math.max(scroller.scrollTop, top + ROW_HEIGHT - scroller.clientHeight));
}
