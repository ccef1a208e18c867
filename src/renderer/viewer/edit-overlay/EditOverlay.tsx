// The layer over a page in Edit mode, through which every provider's items are selected, moved, resized, turned and deleted.
import { memo, Suspense, useEffect, useMemo, useState, type KeyboardEvent, type MouseEvent, type PointerEvent } from 'react';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { bounds, contains, identity, transformRect } from '../../geometry';
import { reporting } from '../../host/Listeners';
import { isModifier, shortcutForEvent } from '../../host/shortcuts';
import type { ContextMenuItem, PageGeometry, SelectionItem } from '../../host/types';
import { ContextMenu } from '../../kit/ContextMenu';
import { PluginBoundary } from '../../kit/PluginBoundary';
import { host, useHostVersion } from '../../state/host';
import { reportFailure } from '../../state/ui';
import { OPEN_EDITORS } from '../pageElements';
import { deleteSelection, itemsOf, loadCandidates, selectedOn } from './editSteps';
import { GesturePreview } from './GesturePreview';
import { bandOf, meantAt } from './gestures';
import { arrowStep, isDeleteKey, pointOnPage, takesOwnKeys } from './pageInput';
import { activateSelected } from './selectByKey';
import { boundsOf, isAnyInSight, transformItem } from './selectionItems';
import { Guide, ItemOutlines, PageBox, SelectionFrame } from './SelectionMarks';
import { isOnSelected, useGesture } from './useGesture';
import './EditOverlay.css';

interface OpenMenu {
  x: number;
  y: number;
  items: ContextMenuItem[];
}

/** When the layer goes with its mode, the focus would fall out of the pages, and their keys would be dead. */
function leaveFocusToViewer(layer: HTMLDivElement): () => void {
  const viewer = layer.closest<HTMLElement>('.viewer');
  return () => {
    if (document.activeElement === layer) viewer?.focus({ preventScroll: true });
  };
}

/** Not by React, whose listeners can't keep the pages from scrolling. */
function followFingers(layer: HTMLDivElement): () => void {
  let isMoving = false;
  layer.addEventListener('touchstart', ({ touches }) => (isMoving = isOnSelected(layer, touches[0]!)));
  // Prevented from its start on, a finger that is held still would bring no menu.
  layer.addEventListener('touchmove', touch => isMoving && touch.preventDefault());
  return leaveFocusToViewer(layer);
}

export const EditOverlay = memo(function EditOverlay({ page, scale }: { page: PageGeometry; scale: number }) {
  const version = useHostVersion();
  const candidates = useCandidates(page, version);
  const { gesture, cancel, cancelByKey, onArrow, sendNudge, cancelNudge, ...pointer } = useGesture(page, scale, candidates);
  const [hoverPoint, setHoverPoint] = useState<Point<'page'>>();
  const [menu, setMenu] = useState<OpenMenu>();
  const selected = useMemo(() => selectedOn(page), [page, host.selected]);
  const items = gesture?.selection ?? selected;
  const box = useMemo(() => (items.length > 0 ? boundsOf(items) : undefined), [items]);
  const matrix = gesture?.matrix ?? identity;
  const underPointer = gesture || !hoverPoint ? [] : candidates.filter(item => contains(item.bounds, hoverPoint));
  const hover = hoverPoint && meantAt(underPointer, hoverPoint);

  function onPointerMove(event: PointerEvent): void {
    const isOverSurface = event.target === event.currentTarget;
    setHoverPoint(isOverSurface ? pointOnPage(page, event.currentTarget, scale, event) : undefined);
    pointer.onPointerMove(event);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const target = event.target as Element;
    // The bar of an open editor lies on the page too, and what is selected is just being edited.
    if (takesOwnKeys(target) || !event.currentTarget.contains(target) || target.closest(OPEN_EDITORS)) return;
    if ((event.key === 'Escape' || shortcutForEvent(event) === 'ctrl+z') && cancelNudge()) {
      event.preventDefault();
      return event.stopPropagation();
    }
    if (event.key === 'Escape') {
      cancelByKey();
      return host.ctx.selection.set([]);
    }
    if (event.key === 'Enter' && event.target === event.currentTarget && selected.length === 1 && !host.activeTool)
      return reporting(reportFailure, () => activateSelected(page));
    const step = arrowStep(page, event);
    // Another key may select something else, as Ctrl+V does, and the next arrows mean that.
    if (!step && !isDeleteKey(event) && !isModifier(event)) void sendNudge();
    if (!(step || isDeleteKey(event)) || selected.length === 0) return;
    // One that has waited was pressed before the person went elsewhere, which may have scrolled the page.
    const isFocused = event.currentTarget.contains(document.activeElement);
    if (isFocused && !isAnyInSight(event.currentTarget, page, selected)) return;
    event.preventDefault();
    event.stopPropagation();
    if (step) return onArrow(step);
    // The release would otherwise move what is gone.
    cancelByKey();
    cancelNudge();
    void deleteSelection(
      page,
      items.map(item => transformItem(item, matrix)),
    );
  }

  function onContextMenu(event: MouseEvent<HTMLElement>): void {
    event.stopPropagation();
    if (takesOwnKeys(event.target)) return;
    event.preventDefault();
    if (pointer.onTap(event)) return;
    const entries = [...host.providers.values()].flatMap(
      provider => provider.contextMenu?.(itemsOf(provider, selected), page) ?? [],
    );
    setMenu({ x: event.clientX, y: event.clientY, items: entries });
  }

  return (
    <div
      ref={followFingers}
      className="edit-overlay"
      role="group"
      aria-label="Selection"
      tabIndex={-1}
      data-over={hover?.kind}
      onPointerDown={pointer.onPointerDown}
      // It would take the focus from the field that waits for what is typed behind the press.
      onMouseDown={event => event.target === event.currentTarget && event.preventDefault()}
      onPointerMove={onPointerMove}
      onPointerUp={pointer.onPointerUp}
      onPointerCancel={cancel}
      onClick={pointer.onTap}
      onPointerLeave={() => setHoverPoint(undefined)}
      onKeyDown={onKeyDown}
      onBlur={sendNudge}
      onContextMenu={onContextMenu}
    >
      <ProviderOverlays page={page} version={version} />
      {gesture?.dragged && gesture.kind !== 'rubber' && box && (
        <GesturePreview page={page} scale={scale} box={gesture.box} matrix={matrix} clip={stayingClip(page, items)} />
      )}
      {hover && <PageBox page={page} box={hover.bounds} className="edit-hover" provider={hover.providerId} />}
      {box && <ItemOutlines page={page} items={items} matrix={matrix} />}
      {box && <SelectionFrame page={page} items={items} box={transformRect(matrix, box)} />}
      {gesture?.dragged && gesture.kind === 'rubber' && <PageBox page={page} box={bandOf(gesture)} className="edit-band" />}
      {gesture?.guides.map(guide => (
        <Guide key={guide.axis} page={page} guide={guide} />
      ))}
      {menu && <SelectionMenu {...menu} onClose={() => setMenu(undefined)} />}
    </div>
  );
});

/** Only where every one of the items is held back by a clip. */
function stayingClip(page: PageGeometry, items: SelectionItem[]): Rect<'page'> | undefined {
  const clips = [...host.providers.values()].flatMap(provider => {
    const own = itemsOf(provider, items);
    return own.length > 0 ? [provider.stayingClip?.(own, page)] : [];
  });
  const known = clips.filter(clip => clip !== undefined);
  return known.length === clips.length && known.length > 0 ? bounds(known) : undefined;
}

function useCandidates(page: PageGeometry, version: number): SelectionItem[] {
  const [candidates, setCandidates] = useState<SelectionItem[]>([]);
  useEffect(() => {
    let isNewest = true;
    void loadCandidates(page).then(loaded => isNewest && setCandidates(loaded));
    return () => void (isNewest = false);
  }, [page, version]);
  return candidates;
}

/** Drawn anew with the host's version, and not with every move of the pointer. */
const ProviderOverlays = memo(function ProviderOverlays({ page }: { page: PageGeometry; version: number }) {
  return [...host.providers.values()].map(provider => (
    <PluginBoundary key={provider.id} name="The editing tool" onFailure={reportFailure}>
      <Suspense>{provider.overlay && <provider.overlay page={page} />}</Suspense>
    </PluginBoundary>
  ));
});

function SelectionMenu({ x, y, items, onClose }: OpenMenu & { onClose(): void }) {
  function choose(item: ContextMenuItem): void {
    onClose();
    reporting(reportFailure, () => item.run());
  }
  return (
    <ContextMenu x={x} y={y} onClose={onClose} label="Selection">
      {items.map(item => (
        <button key={item.id} type="button" role="menuitem" onClick={() => choose(item)}>
          {item.label}
        </button>
      ))}
      {items.length === 0 && <p className="hint">No actions for this selection</p>}
    </ContextMenu>
  );
}
