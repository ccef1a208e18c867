// Lays the strip out for its scrolling area, keeps the current page in view, and tells which tiles are near the view.
import { useLayoutEffect, useMemo, useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import type { PageInfo } from '../../shared/documents';
import { layOutTiles, offsetShowing, paperWidthFor, tilesBetween } from './tileLayout';

const NEAR = 700;
const WIDEST_LIST = 176;

export function useNearView(scroller: RefObject<HTMLElement | null>, pages: PageInfo[], current: number) {
  const [size, setSize] = useState<{ width: number; height: number }>();
  const [offset, setOffset] = useState<number>();
  const listWidth = Math.min(WIDEST_LIST, size?.width ?? WIDEST_LIST);
  const paperWidth = paperWidthFor(listWidth);
  const tiles = useMemo(() => layOutTiles(pages, paperWidth), [pages, paperWidth]);
  const viewHeight = size?.height ?? 0;

  useLayoutEffect(() => {
    const element = scroller.current!;
    const measure = () =>
      setSize(element.clientHeight ? { width: element.clientWidth, height: element.clientHeight } : undefined);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [scroller]);

  function scrollToTile(index: number, how: 'centre' | 'nearest' = 'nearest') {
    const element = scroller.current!;
    const tile = tiles[index];
    if (tile) element.scrollTop = offsetShowing(tile, element.scrollTop, viewHeight, how);
    setOffset(element.scrollTop);
  }

  const shown = useRef<number>(undefined);
  useLayoutEffect(() => {
    // While it is hidden, as in a presentation, the browser forgets where it was scrolled to.
    if (!size) shown.current = undefined;
    if (!size || shown.current === current) return;
    scrollToTile(current, shown.current === undefined ? 'centre' : 'nearest');
    shown.current = current;
  });

  // No tile is near before the list stands at the current page.
  const near = offset === undefined ? { start: 0, end: 0 } : tilesBetween(tiles, offset - NEAR, offset + viewHeight + NEAR);
  const onScroll = () => flushSync(() => setOffset(scroller.current!.scrollTop));
  return { tiles, near, listWidth, paperWidth, viewHeight, onScroll, scrollToTile };
}
