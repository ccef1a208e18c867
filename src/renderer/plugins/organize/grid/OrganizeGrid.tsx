// All pages of a document side by side. Only the rows near its view, and the tile with the focus, are in the window.
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
} from 'react';
import { PRIORITY } from '../../../engine-client/priorities';
import { heldGap } from '../../../services/pages/commands/heldGap';
import { openInView } from '../../../services/pages/commands/pageCommands';
import { useListDrop } from '../../../services/pages/drag/useListDrop';
import { PageMenu } from '../../../services/pages/list/PageMenu';
import { heldIndices } from '../../../services/pages/list/useListView';
import { usePageList } from '../../../services/pages/list/usePageList';
import { useTileFocus } from '../../../services/pages/list/useTileFocus';
import { alone, indexOf } from '../../../services/pages/selection';
import { bringIntoSight } from '../../../services/pages/sight';
import { selectionOf, useOrganize } from '../../../services/pages/store';
import { wantFingerprints } from '../../../services/pages/thumbnails/fingerprints';
import { bucketFor } from '../../../services/pages/thumbnails/thumbnails';
import type { DocumentTab } from '../../../state/types';
import { usePixelRatio } from '../../../viewer/images/usePixelRatio';
import { GridBar } from './GridBar';
import { effectOfKey } from './gridKeys';
import { dropMarkAt, placeOf, rowsInView } from './gridLayout';
import { gridMenu } from './gridMenu';
import { MemoTile } from './Tile';
import { useGridView } from './useGridView';
import './OrganizeGrid.css';

const EDGE_BAND = 48;
const MENU_ROOM = { width: 300, height: 360 };
const SLIDER_REST_MS = 150;

/** Follows a value once that stands still, so that no thumbnails are drawn for the sizes that the slider only passes. */
function useRested(value: number): number {
  const [rested, setRested] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setRested(value), SLIDER_REST_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return rested;
}

export function OrganizeGrid({ tab }: { tab: DocumentTab }) {
  const { page: current, info } = tab;
  const { docId, pages, revision } = info;
  const scroller = useRef<HTMLDivElement>(null);
  const grid = useRef<HTMLUListElement>(null);
  const thumbWidth = useOrganize(state => state.thumbWidth);
  const bucket = useRested(bucketFor(thumbWidth, usePixelRatio()));
  const selection = useOrganize(state => selectionOf(docId, state));
  const chosenFocus = useMemo(() => (selection.ids.length ? indexOf(pages, selection.focus) : -1), [pages, selection]);
  const { layout, height, viewHeight, near, showTile, onScroll } = useGridView(scroller, tab, chosenFocus, thumbWidth);
  const list = usePageList(tab, showTile);
  const { shown } = list;
  const focused = chosenFocus < 0 ? current : chosenFocus;
  const focusId = pages[focused]!.id;
  const takeFocus = useTileFocus(scroller);
  const [menu, setMenu] = useState<{ x: number; y: number; gap(): number }>();
  const drop = useListDrop({
    docId,
    scroller,
    band: EDGE_BAND,
    scrollsFromOutside: false,
    markAt({ clientX, clientY }) {
      const { left, top } = grid.current!.getBoundingClientRect();
      return dropMarkAt(layout, pages.length, clientX - left, clientY - top);
    },
    onDropped: takeFocus,
  });

  // Someone who goes through the tabs by key stays among them.
  const takeFocusAtStart = useEffectEvent(() => document.activeElement?.matches('[role="tab"]:focus-visible') || takeFocus());
  useLayoutEffect(() => void takeFocusAtStart(), []);
  const takeIdleFocus = useEffectEvent(() => document.activeElement?.matches('body, .context-toolbar button') && takeFocus());
  useLayoutEffect(() => void takeIdleFocus(), [pages, focusId]);

  useEffect(() => {
    const nearIds = pages.slice(near.start, near.end).map(page => page.id);
    wantFingerprints(docId, revision, nearIds, PRIORITY.gridFingerprints);
  }, [docId, revision, pages, near.start, near.end]);

  function onClick(click: MouseEvent): void {
    const page = list.pageOf(click);
    list.takeClick(() => (page ? list.selectByClick(page, click) : list.select({ ids: [] })));
  }

  function onDoubleClick(click: MouseEvent): void {
    const page = list.pageOf(click);
    if (page) openInView(docId, page.index);
  }

  function onContextMenu(event: MouseEvent): void {
    event.preventDefault();
    const page = list.pageOf(event);
    const gap = heldGap(docId, page ? page.index + 1 : pages.length);
    const place = {
      x: Math.min(event.clientX, innerWidth - MENU_ROOM.width),
      y: Math.min(event.clientY, innerHeight - MENU_ROOM.height),
    };
    list.takeClick(() => {
      const { pages: pagesNow, selection: chosen } = list.now();
      const index = indexOf(pagesNow, page?.id);
      if (page && index >= 0) list.select(chosen.ids.includes(page.id) ? chosen : alone(page.id), index);
      setMenu({ ...place, gap });
    });
  }

  function effectNow(press: KeyboardEvent) {
    const state = list.now();
    const chosen = state.selection.ids.length ? indexOf(state.pages, state.selection.focus) : -1;
    const from = chosen < 0 ? state.current : chosen;
    return effectOfKey(press, {
      ...state,
      focused: from,
      columns: layout.columns,
      rowsInView: rowsInView(viewHeight, thumbWidth),
    });
  }

  function onKeyDown(press: KeyboardEvent): void {
    // A page that cannot be shown has a button of its own.
    if (press.target instanceof HTMLButtonElement || !effectNow(press)) return;
    list.takeKey(press, () => {
      const { pages: pagesNow, shown: chosen } = list.now();
      const effect = effectNow(press);
      switch (effect?.kind) {
        case 'select':
          list.select(effect.selection, effect.target);
          return effect.target === undefined ? undefined : showTile(pagesNow[effect.target]!.id);
        case 'nudge':
          return void list.nudge(effect.delta);
        case 'open':
          return openInView(docId, effect.index);
        case 'command':
          bringIntoSight(docId, chosen);
          return void effect.run(chosen, docId);
      }
    });
  }

  const { mark } = drop;
  const sizes = { height, '--tile-width': `${layout.tile.width}px`, '--tile-height': `${layout.tile.height}px` };
  return (
    <div className="organize">
      <GridBar selectedCount={selection.ids.length && shown.length} pageCount={pages.length} />
      <div
        ref={scroller}
        className="organize-area"
        tabIndex={-1}
        onScroll={onScroll}
        onClick={onClick}
        onDoubleClick={onDoubleClick}
        onContextMenu={onContextMenu}
        onKeyDown={onKeyDown}
        onDragStart={list.onDragStart}
        {...drop.handlers}
      >
        <ul
          ref={grid}
          role="listbox"
          aria-label={`Pages of ${tab.file.name}`}
          aria-multiselectable
          style={sizes as CSSProperties}
        >
          {heldIndices(near, focused)
            .map(index => pages[index]!)
            .map(page => (
              <MemoTile
                key={page.id}
                docId={docId}
                page={page}
                pageCount={pages.length}
                {...placeOf(layout, page.index)}
                thumbWidth={thumbWidth}
                bucket={bucket}
                near={page.index >= near.start && page.index < near.end}
                selected={list.selected.has(page.id)}
                dragged={list.dragged.has(page.id)}
                focused={page.index === focused}
              />
            ))}
          {mark && <li className="drop-mark" aria-hidden style={{ left: mark.x, top: mark.y, height: mark.height }} />}
        </ul>
      </div>
      {menu && (
        <PageMenu
          x={menu.x}
          y={menu.y}
          groups={gridMenu(info, shown, menu.gap())}
          onChoose={() => showTile(focusId)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </div>
  );
}
