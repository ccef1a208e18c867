// Lays the grid out for its scrolling area, and tells which tiles are near the view.
import { useEffectEvent, useLayoutEffect, useState, type RefObject } from 'react';
import { useListView, useTileInView } from '../../../services/pages/list/useListView';
import type { DocumentTab } from '../../../state/types';
import { gridHeight, gridLayout, INSET, placeOf, tilesBetween } from './gridLayout';

const NEAR = 400;

export function useGridView(
  scroller: RefObject<HTMLElement | null>,
  { info, page: viewed }: DocumentTab,
  focused: number,
  thumbWidth: number,
) {
  const { pages } = info;
  const view = useListView(scroller);
  const { offset, size: { width = 0, height: viewHeight = 0 } = {} } = view;
  const layout = gridLayout(width, thumbWidth);
  const height = gridHeight(layout, pages.length);

  // When the tiles grow or the columns change, the same pages stay in view. Done while drawing, so that no tile is lost.
  const [drawn, setDrawn] = useState(layout);
  if (drawn.columns !== layout.columns || drawn.tile.width !== layout.tile.width) {
    setDrawn(layout);
    if (offset) view.setOffset((offset * height) / gridHeight(drawn, pages.length));
  }
  const keepPlace = useEffectEvent(() => offset && view.scrollTo(offset));
  useLayoutEffect(() => void keepPlace(), [drawn]);

  const spanOf = (index: number) => ({ top: placeOf(layout, index).top - INSET.top, height: layout.tile.height + INSET.top });
  const showTile = useTileInView(view, info, { viewed, focused }, spanOf, { partWillDo: true, opensAtFocus: true });
  const near =
    offset === undefined ? { start: 0, end: 0 } : tilesBetween(layout, pages.length, offset - NEAR, offset + viewHeight + NEAR);
  return { layout, height, viewHeight, near, showTile, onScroll: view.onScroll };
}
