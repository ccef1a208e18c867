// The sidebar's list of page thumbnails. Only the tiles near its view, and the one with the focus, are in the window.
import { useEffect, useMemo, useRef, type KeyboardEvent, type MouseEvent } from 'react';
import { wantFingerprints } from '../services/pages/thumbnails/fingerprints';
import { clickSelection, indexOf, shownSelection } from '../services/pages/selection';
import { selectionOf, useOrganize } from '../services/pages/store';
import { showPage } from '../state/store';
import type { DocumentTab } from '../state/types';
import { bucketFor } from '../services/pages/thumbnails/thumbnails';
import { usePixelRatio } from '../viewer/images/usePixelRatio';
import { handleToKeepFor } from './keepForRecentFiles';
import { effectOfKey } from './stripKeys';
import { Tile } from './Tile';
import { bottomOf, screenful } from './tileLayout';
import { useNearView } from './useNearView';
import { useTileFocus } from './useTileFocus';
import './PageStrip.css';

/** Every document gets a strip of its own. */
export function PageStrip({ tab }: { tab: DocumentTab }) {
  return <DocumentStrip key={tab.info.docId} tab={tab} />;
}

function DocumentStrip({ tab }: { tab: DocumentTab }) {
  const {
    page: current,
    info: { docId, pages, revision },
  } = tab;
  const scroller = useRef<HTMLDivElement>(null);
  const { tiles, near, listWidth, paperWidth, viewHeight, onScroll, scrollToTile } = useNearView(scroller, pages, current);
  const bucket = bucketFor(paperWidth, usePixelRatio());
  const select = useOrganize(state => state.select);
  const selection = useOrganize(state => selectionOf(docId, state));
  const shown = useMemo(() => new Set(shownSelection(selection, pages, current)), [selection, pages, current]);
  const chosenFocus = useMemo(() => indexOf(pages, selection.focus), [pages, selection.focus]);
  const focused = chosenFocus < 0 ? current : chosenFocus;
  const focusHandlers = useTileFocus(scroller);

  useEffect(() => {
    wantFingerprints(
      docId,
      revision,
      pages.slice(near.start, near.end).map(page => page.id),
    );
  }, [docId, revision, pages, near.start, near.end]);

  function onClick(click: MouseEvent) {
    const page = pages[Number((click.target as Element).closest('li')?.dataset.index)];
    if (!page) return;
    select(
      docId,
      clickSelection(pages, selection, [...shown], page.id, { shift: click.shiftKey, ctrl: click.ctrlKey || click.metaKey }),
    );
    showPage(docId, page.index);
  }

  function onKeyDown(press: KeyboardEvent) {
    const state = { pages, selection, current, focused, screenful: screenful(viewHeight, tiles[focused]?.height ?? 0) };
    const effect = effectOfKey(press, state);
    if (!effect) return;
    press.preventDefault();
    press.stopPropagation();
    if (effect.selection) select(docId, effect.selection);
    if (effect.target === undefined) return;
    showPage(docId, effect.target);
    scrollToTile(effect.target);
  }

  const nearIndices = Array.from({ length: near.end - near.start }, (_, step) => near.start + step);
  const indices = [...new Set([...nearIndices, focused])].filter(index => pages[index]).sort((a, b) => a - b);
  return (
    <div ref={scroller} className="page-strip-area" onScroll={onScroll}>
      <ul
        className="page-strip"
        role="listbox"
        aria-label="Page thumbnails"
        aria-multiselectable
        aria-orientation="vertical"
        style={{ width: listWidth, height: tiles.length ? bottomOf(tiles.at(-1)!) : 0 }}
        onClick={onClick}
        onKeyDown={onKeyDown}
        {...focusHandlers}
      >
        {indices.map(index => (
          <Tile
            key={pages[index]!.id}
            docId={docId}
            page={pages[index]!}
            place={tiles[index]!}
            pageCount={pages.length}
            bucket={bucket}
            handle={index === 0 ? handleToKeepFor(tab) : undefined}
            near={index >= near.start && index < near.end}
            selected={shown.has(pages[index]!.id)}
            current={index === current}
            focused={index === focused}
          />
        ))}
      </ul>
      <StripStats />
    </div>
  );
}

/** For measuring from outside. */
function StripStats() {
  const renders = useOrganize(state => state.stripRenders);
  const rerenders = useOrganize(state => state.rerenders);
  return <output hidden className="strip-stats" data-renders={renders} data-rerenders={rerenders} />;
}
