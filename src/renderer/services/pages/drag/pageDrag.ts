// The pages that are being dragged in this window, and how a drag carries them.
import { create } from 'zustand';
import type { Dispose } from '../../../host/types';
import { groupedPlural } from '../pageTexts';
import './pageDrag.css';

export const PAGE_MIME = 'application/x-pellix-pages';
/** Until then a move without a button may still be one from before the drag. */
const LOST_WATCH_AFTER_MS = 250;
const LABEL_GRIP = 16;

export interface PageDrag {
  docId: string;
  /** In page order. */
  ids: number[];
}

let dragging: PageDrag | null = null;
let stopWatching: Dispose | null = null;
const pointerListeners = new Set<(event: DragEvent | null) => void>();

/** Lags a turn behind the start: the browser pictures the tile as it is then, and gives up a drag whose tile changes. */
export const usePageDrag = create<PageDrag | null>(() => null);
const tellSubscribers = () => usePageDrag.setState(dragging, true);

export function draggedPages(): PageDrag | null {
  return dragging;
}

export function beginPageDrag({ dataTransfer, target }: DragEvent, drag: PageDrag): void {
  endPageDrag();
  dragging = drag;
  if (dataTransfer) {
    dataTransfer.effectAllowed = 'copyMove';
    dataTransfer.setData(PAGE_MIME, JSON.stringify({ docId: drag.docId, ids: drag.ids }));
    if (drag.ids.length > 1) showCount(dataTransfer, drag.ids.length);
  }
  stopWatching = watchForLostDrag(target);
  setTimeout(tellSubscribers);
}

export function endPageDrag(): void {
  stopWatching?.();
  stopWatching = null;
  dragging = null;
  tellSubscribers();
}

function showCount(transfer: DataTransfer, count: number): void {
  const label = document.body.appendChild(document.createElement('div'));
  label.className = 'page-drag-label';
  label.textContent = groupedPlural(count, 'page');
  transfer.setDragImage(label, LABEL_GRIP, LABEL_GRIP);
  setTimeout(() => label.remove());
}

/** A tile that has left the window, by scrolling or with its tab, may never hear that its drag has ended. */
function watchForLostDrag(source: EventTarget | null): Dispose {
  const watching = new AbortController();
  const { signal } = watching;
  const onMove = ({ buttons }: MouseEvent) => buttons === 0 && endPageDrag();
  const timer = setTimeout(() => window.addEventListener('mousemove', onMove, { capture: true, signal }), LOST_WATCH_AFTER_MS);
  source?.addEventListener('dragend', endPageDrag, { signal });
  return () => {
    clearTimeout(timer);
    watching.abort();
  };
}

export function carriesPages(transfer: DataTransfer | null): boolean {
  return transfer?.types.includes(PAGE_MIME) ?? false;
}

export function acceptsDrop(transfer: DataTransfer | null): transfer is DataTransfer {
  return carriesPages(transfer) || (transfer?.types.includes('Files') ?? false);
}

export function droppedPages(transfer: DataTransfer | null): PageDrag | null {
  if (!transfer || !carriesPages(transfer)) return null;
  return dragging ?? parsePageDrag(transfer.getData(PAGE_MIME));
}

function parsePageDrag(text: string): PageDrag | null {
  try {
    const { docId, ids } = JSON.parse(text);
    return typeof docId === 'string' && Array.isArray(ids) && ids.every(Number.isInteger) ? { docId, ids } : null;
  } catch {
    return null;
  }
}

/** Null when the pointer has left the window, or the drag is over. */
export function tellPointer(event: DragEvent | null): void {
  for (const listener of pointerListeners) listener(event);
}

/** Hears of a drag wherever in the window it is. */
export function onDragPointer(listener: (event: DragEvent | null) => void): Dispose {
  pointerListeners.add(listener);
  return () => void pointerListeners.delete(listener);
}
