// The sidebar's list of page thumbnails. Only the tiles near its view, and the one with the focus, are in the window.
import { useEffect, useMemo, useRef, useState, type KeyboardEvent, type MouseEvent } from 'react';
import { useListDrop } from '../services/pages/drag/useListDrop';
import { commandOfKey } from '../services/pages/list/commandKeys';
import { ListStats } from '../services/pages/list/ListStats';
import { PageMenu } from '../services/pages/list/PageMenu';
import { heldIndices, useListView, useTileInView } from '../services/pages/list/useListView';
import { usePageList } from '../services/pages/list/usePageList';
import { useTileFocus } from '../services/pages/list/useTileFocus';
import { alone, indexOf } from '../services/pages/selection';
import { selectionOf, useOrganize } from '../services/pages/store';
import { wantFingerprints } from '../services/pages/thumbnails/fingerprints';
import { bucketFor } from '../services/pages/thumbnails/thumbnails';
import type { DocumentTab } from '../state/types';
import { usePixelRatio } from '../viewer/images/usePixelRatio';
import { handleToKeepFor } from './keepForRecentFiles';
import { effectOfKey } from './stripKeys';
import { menuPlace, stripMenu } from './stripMenu';
import { Tile } from './Tile';
import { bottomOf, dropLineAt, layOutTiles, paperWidthFor, screenful, tilesBetween } from './tileLayout';
import './PageStrip.css';

/**
 * How far beyond the top and bottom of the view, in pixels, a tile still counts as near, and so
 * holds its thumbnail and has its fingerprint asked for.
 */
const NEAR = 700;
const WIDEST_LIST = 176;
const EDGE_BAND = 56;

/** Every document gets a strip of its own. */
export function PageStrip({ tab }: { tab: DocumentTab }) {
  // The key makes React mount a new strip when the document changes, so that an open menu or a
  // scroll offset never carries over to another document.
  return <DocumentStrip key={tab.info.docId} tab={tab} />;
}

function DocumentStrip({ tab }: { tab: DocumentTab }) {
  const { page: current, info } = tab;
  const { docId, pages, revision } = info;
  const scroller = useRef<HTMLDivElement>(null);
  const listElement = useRef<HTMLUListElement>(null);
  const view = useListView(scroller);
  // Before the area has been measured, the list takes its widest width and the view counts as 0
  // high.
  const { offset, size: { width = WIDEST_LIST, height: viewHeight = 0 } = {} } = view;
  const listWidth = Math.min(WIDEST_LIST, width);
  const paperWidth = paperWidthFor(listWidth);
  const bucket = bucketFor(paperWidth, usePixelRatio());
  // Holds a place for every page, in the order of `pages`, so a page's index also finds its tile.
  // A list 176 wide leaves 158 for the paper.
  const tiles = useMemo(() => layOutTiles(pages, paperWidth), [pages, paperWidth]);
  // Without an offset the range is empty, so no tile counts as near. With an offset of 1000 and a
  // view 600 high, it takes the tiles that reach in between 300 and 2300.
  const near = offset === undefined ? { start: 0, end: 0 } : tilesBetween(tiles, offset - NEAR, offset + viewHeight + NEAR);

  const selection = useOrganize(state => selectionOf(docId, state));
  const chosenFocus = useMemo(() => indexOf(pages, selection.focus), [pages, selection.focus]);
  const showTile = useTileInView(view, info, { viewed: current, focused: chosenFocus }, index => tiles[index]!);
  const list = usePageList(tab, showTile);
  const { shown } = list;
  // When the selection's focus is on no page of this document, the current page's tile stands in
  // for it.
  const focused = chosenFocus < 0 ? current : chosenFocus;
  const takeFocus = useTileFocus(scroller);
  const [menu, setMenu] = useState<{ x: number; y: number; gap: number }>();
  const drop = useListDrop({
    docId,
    scroller,
    band: EDGE_BAND,
    scrollsFromOutside: true,
    // Tile tops count from the list's upper edge. The list's rectangle moves as the area scrolls,
    // so subtracting its top already allows for the scroll offset.
    markAt: ({ clientY }) => dropLineAt(tiles, clientY - listElement.current!.getBoundingClientRect().top),
    onDropped(moved) {
      list.focusFirst(moved);
      takeFocus();
    },
  });

  // Depends on the two ends of the range and not on `near`, which can be a new object at each
  // render and would then run this again without need.
  useEffect(() => {
    const nearIds = pages.slice(near.start, near.end).map(page => page.id);
    wantFingerprints(docId, revision, nearIds);
  }, [docId, revision, pages, near.start, near.end]);

  function onClick(click: MouseEvent) {
    const page = list.pageOf(click);
    if (page) list.takeClick(() => list.selectByClick(page, click));
  }

  function onContextMenu(event: MouseEvent) {
    const page = list.pageOf(event);
    if (!page) return;
    event.preventDefault();
    const tile = (event.target as Element).closest('li')!;
    // The place comes from the event and the tile as they are now. The work handed to `takeClick`
    // reads the pages and the selection afresh through `list.now()`.
    const place = menuPlace(event, tile.getBoundingClientRect());
    list.takeClick(() => {
      const { pages: pagesNow, selection: chosen } = list.now();
      const index = indexOf(pagesNow, page.id);
      // The page may have left the document before this runs.
      if (index < 0) return;
      // A click on a selected page keeps the whole selection and moves only its focus, so the menu
      // acts on all of it. A click on another page selects that one alone.
      list.select(chosen.ids.includes(page.id) ? { ...chosen, focus: page.id } : alone(page.id), index);
      // The gap lies behind the page: for the page at index 2 it is 3, and "Insert pages…" puts
      // new ones there.
      setMenu({ ...place, gap: index + 1 });
    });
  }

  // Works from `list.now()` and not from the rendered values, as it is asked twice for a key:
  // first whether the strip wants it, then what to do. The tiles are still those of the last
  // render, so a page may have none yet and its height counts as 0.
  function effectNow(press: KeyboardEvent) {
    const state = list.now();
    const chosen = indexOf(state.pages, state.selection.focus);
    const from = chosen < 0 ? state.current : chosen;
    return effectOfKey(press, { ...state, focused: from, screenful: screenful(viewHeight, tiles[from]?.height ?? 0) });
  }

  function onKeyDown(press: KeyboardEvent) {
    const command = commandOfKey(press);
    // A key that is neither a command nor the strip's is left alone, for others to handle.
    if (!command && !effectNow(press)) return;
    list.takeKey(press, () => {
      const { pages: pagesNow, shown: chosen } = list.now();
      // Asked again, since the pages or the selection may have changed since the key was first
      // looked at.
      const effect = effectNow(press);
      // The strip's own effect goes before a command. An empty effect, as for Alt+Home, also ends
      // here without running one: none of the steps below applies to it.
      if (!effect) return void command?.(chosen, docId);
      if (effect.selection) list.select(effect.selection, effect.target);
      // Compared with undefined because 0, the first page, is a valid target. Ctrl+A has no
      // target, so it selects without moving the view.
      if (effect.target !== undefined) showTile(pagesNow[effect.target]!.id);
      if (effect.nudge) void list.nudge(effect.nudge);
    });
  }

  return (
    <>
      <div ref={scroller} className="page-strip-area" onScroll={view.onScroll} {...drop.handlers}>
        <ul
          ref={listElement}
          className="page-strip"
          role="listbox"
          aria-label="Page thumbnails"
          aria-multiselectable
          aria-orientation="vertical"
          style={{ width: listWidth, height: tiles.length ? bottomOf(tiles.at(-1)!) : 0 }}
          onClick={onClick}
          onContextMenu={onContextMenu}
          onKeyDown={onKeyDown}
          onDragStart={list.onDragStart}
        >
          {heldIndices(near, focused)
            .flatMap(index => pages[index] ?? [])
            .map(page => (
              <Tile
                key={page.id}
                docId={docId}
                page={page}
                place={tiles[page.index]!}
                pageCount={pages.length}
                bucket={bucket}
                handle={page.index === 0 ? handleToKeepFor(tab) : undefined}
                near={page.index >= near.start && page.index < near.end}
                selected={list.selected.has(page.id)}
                dragged={list.dragged.has(page.id)}
                current={page.index === current}
                focused={page.index === focused}
              />
            ))}
          {drop.mark && <li className="drop-mark" aria-hidden style={{ top: drop.mark.y }} />}
        </ul>
        <ListStats surface="strip" />
      </div>
      {menu && (
        <PageMenu
          x={menu.x}
          y={menu.y}
          groups={stripMenu(pages, shown, menu.gap, list.nudge)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}
