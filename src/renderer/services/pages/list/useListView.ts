// The part of a long list of pages that is in view, and how its tiles are brought there.
import { useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import type { PageInfo } from '../../../../shared/documents';
import type { Size } from '../../../viewer/layout/rows';
import { indexOf } from '../selection';

/** Where a tile lies in its list. */
export interface Span {
  top: number;
  height: number;
}
export type ListView = ReturnType<typeof useListView>;

/** Kept free below a tile that is scrolled into view. */
const MARGIN = 6;

/** `size` is absent while the list is hidden, and `offset` until it stands at the viewed page. */
export function useListView(scroller: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState<Size>();
  const [offset, setOffset] = useState<number>();

  useLayoutEffect(() => {
    const element = scroller.current!;
    const measure = () =>
      setSize(element.clientHeight ? { width: element.clientWidth, height: element.clientHeight } : undefined);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [scroller]);

  function scrollTo(top: number): void {
    scroller.current!.scrollTop = top;
    setOffset(scroller.current!.scrollTop);
  }

  const onScroll = () => flushSync(() => setOffset(scroller.current!.scrollTop));
  return { size, offset, setOffset, scrollTo, onScroll };
}

/** The scroll offset that shows a tile whole: in the middle, or with the least movement. */
function offsetShowing({ top, height }: Span, offset: number, viewHeight: number, how: 'centre' | 'nearest'): number {
  if (how === 'centre') return top - (viewHeight - height) / 2;
  return Math.min(top, Math.max(offset, top + height + MARGIN - viewHeight));
}

/**
 * Follows the viewed page, and answers the function that scrolls a page's tile into view once the list is drawn anew.
 * With `partWillDo`, a viewed page of which a part is seen stays where it is, as one that is being double-clicked must.
 */
export function useTileInView(
  { size, offset = 0, scrollTo }: ListView,
  pages: PageInfo[],
  current: number,
  spanOf: (index: number) => Span,
  { partWillDo = false } = {},
): (pageId: number) => void {
  const viewHeight = size?.height ?? 0;
  const isSeen = ({ top, height }: Span) => top + height > offset && top < offset + viewHeight;
  const show = useEffectEvent((index: number, how: 'centre' | 'nearest' = 'nearest') => {
    if (pages[index]) scrollTo(offsetShowing(spanOf(index), offset, viewHeight, how));
  });

  const viewed = useRef<{ id: number; index: number; span: Span }>(undefined);
  useLayoutEffect(() => {
    const before = viewed.current;
    const id = pages[current]?.id;
    // While the list is hidden, as in a presentation, the browser forgets where it was scrolled to.
    const now = (viewed.current = size && id !== undefined ? { id, index: current, span: spanOf(current) } : undefined);
    if (!now) return;
    if (!before) return show(current, 'centre');
    // A page that others have pushed along while it was out of view must not pull the list away from them.
    const isFollowed = now.id !== before.id || (now.index !== before.index && isSeen(before.span));
    if (isFollowed && !(partWillDo && isSeen(now.span))) show(current);
  });

  const [wanted, setWanted] = useState<{ pageId: number }>();
  const showWanted = useEffectEvent(() => wanted && show(indexOf(pages, wanted.pageId)));
  useLayoutEffect(() => void showWanted(), [wanted]);
  return pageId => setWanted({ pageId });
}

/** The tiles that a list holds: those near its view, up to but without `end`, and the one with the focus. */
export function heldIndices({ start, end }: { start: number; end: number }, focused: number): number[] {
  const near = Array.from({ length: end - start }, (_, step) => start + step);
  if (focused < start) return [focused, ...near];
  return focused < end ? near : [...near, focused];
}
