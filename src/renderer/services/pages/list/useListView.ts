// The part of a long list of pages that is in view, and how its tiles are brought there.
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import type { DocumentInfo } from '../../../../shared/documents';
import type { Size } from '../../../viewer/layout/rows';
import { indexOf } from '../selection';
import { addListInSight } from '../sight';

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

interface Followed {
  /** The indices of the viewed page, and of the selected page with the focus; -1 without one. */
  viewed: number;
  focused: number;
}

/**
 * Follows the viewed page and the selection, and answers the function that scrolls a page's tile into view once the list is drawn
 * anew. With `partWillDo`, a page of which a part is seen stays where it is, as one that is being double-clicked must.
 */
export function useTileInView(
  { size, offset = 0, scrollTo }: ListView,
  { docId, pages }: DocumentInfo,
  { viewed, focused }: Followed,
  spanOf: (index: number) => Span,
  { partWillDo = false, opensAtFocus = false } = {},
): (pageId: number) => void {
  const viewHeight = size?.height ?? 0;
  const isSeen = ({ top, height }: Span) => top + height > offset && top < offset + viewHeight;
  const show = useEffectEvent((index: number, how: 'centre' | 'nearest' = 'nearest') => {
    if (pages[index]) scrollTo(offsetShowing(spanOf(index), offset, viewHeight, how));
  });

  const followed = useRef<({ id: number; index: number; span: Span } | undefined)[]>(undefined);
  useLayoutEffect(() => {
    const before = followed.current;
    // While the list is hidden, as in a presentation, the browser forgets where it was scrolled to.
    followed.current =
      size && [viewed, focused].map(index => pages[index] && { id: pages[index].id, index, span: spanOf(index) });
    if (!before) return size && show(opensAtFocus && focused >= 0 ? focused : viewed, 'centre');
    followed.current?.forEach((now, position) => {
      const was = before[position];
      // A page that others have pushed along while it was out of view must not pull the list away from them.
      const isFollowed = now && (now.id !== was?.id || (now.index !== was.index && isSeen(was.span)));
      if (isFollowed && !(partWillDo && isSeen(now.span))) show(now.index);
    });
  });

  const [wanted, setWanted] = useState<{ pageId: number }>();
  const showWanted = useEffectEvent(() => wanted && show(indexOf(pages, wanted.pageId)));
  useLayoutEffect(() => void showWanted(), [wanted]);
  const showTile = (pageId: number) => setWanted({ pageId });

  // Not an effect event: dialogs ask while they are drawn.
  const sees = useRef<(pageId: number) => boolean>(undefined);
  useLayoutEffect(() => {
    sees.current = pageId => {
      const index = indexOf(pages, pageId);
      return index >= 0 && isSeen(spanOf(index));
    };
  });
  useEffect(() => addListInSight({ docId, sees: pageId => sees.current!(pageId), show: showTile }), [docId]);
  return showTile;
}

/** The tiles that a list holds: those near its view, up to but without `end`, and the one with the focus. */
export function heldIndices({ start, end }: { start: number; end: number }, focused: number): number[] {
  const near = Array.from({ length: end - start }, (_, step) => start + step);
  if (focused < start) return [focused, ...near];
  return focused < end ? near : [...near, focused];
}
