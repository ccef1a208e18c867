// What the grid and the strip do alike with the tiles of a document: selecting, dragging, and moving them by key.
import {
  useLayoutEffect,
  useMemo,
  type DragEvent,
  type KeyboardEvent as KeyPress,
  type MouseEvent,
  type SyntheticEvent,
} from 'react';
import type { PageInfo } from '../../../../shared/documents';
import { queueOf } from '../../../state/engine';
import { showPage, tabFor } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { reportFailure } from '../../../state/ui';
import { nudgePages } from '../commands/movePages';
import { placeForKey } from '../commands/pageClipboard';
import { beginPageDrag, usePageDrag } from '../drag/pageDrag';
import { useQuestion } from '../questions';
import { alone, clickSelection, indexOf, shownSelection, type PageSelection } from '../selection';
import { selectionOf, useOrganize } from '../store';
import { changesSelection, needsList, usesClipboard } from './commandKeys';

/** `showTile` scrolls a page's tile into view. */
export function usePageList(tab: DocumentTab, showTile: (pageId: number) => void) {
  const { docId, pages } = tab.info;
  const current = tab.page;
  const selection = useOrganize(state => selectionOf(docId, state));
  const shown = useMemo(() => shownSelection(selection, pages, current), [selection, pages, current]);
  const selected = useMemo(() => new Set(shown), [shown]);
  const drag = usePageDrag();
  const dragged = useMemo(() => new Set(drag?.docId === docId ? drag.ids : []), [drag, docId]);

  useLayoutEffect(() => {
    const frame = requestAnimationFrame(useOrganize.getState().finishTiming);
    return () => cancelAnimationFrame(frame);
  }, [pages]);

  /** For keys and clicks: they may have waited, and the list may be gone. */
  function now() {
    const { info, page } = tabFor(docId) ?? tab;
    const selected = selectionOf(docId);
    return { pages: info.pages, current: page, selection: selected, shown: shownSelection(selected, info.pages, page) };
  }

  /** With an index, that page becomes the viewed one: first, since a selection of one page goes along with the view. */
  function select(next: PageSelection, index?: number): void {
    if (index !== undefined) showPage(docId, index);
    useOrganize.getState().select(docId, next);
  }

  /** The page of the tile that an event comes from. */
  function pageOf({ target }: SyntheticEvent): PageInfo | undefined {
    const tile = target instanceof Element ? target.closest<HTMLElement>('[data-index]') : null;
    return pages[Number(tile?.dataset.index)];
  }

  function selectByClick({ id }: PageInfo, { shiftKey, ctrlKey, metaKey }: MouseEvent): void {
    const state = now();
    const next = clickSelection(state.pages, state.selection, state.shown, id, { shift: shiftKey, ctrl: ctrlKey || metaKey });
    select(next, indexOf(state.pages, id));
  }

  function onDragStart(event: DragEvent): void {
    const page = pageOf(event);
    if (!page) return;
    const isAdding = event.ctrlKey || event.metaKey || event.shiftKey;
    // A key that waits means what was selected before.
    if (!selected.has(page.id) && !isAdding && !queueOf(docId).hasWaiting) select(alone(page.id));
    beginPageDrag(event.nativeEvent, { docId, ids: selected.has(page.id) ? shown : [page.id] });
  }

  /** Makes the first of these pages the one that the keys start from. */
  function focusFirst([first]: number[]): void {
    if (first !== undefined) select({ ...selectionOf(docId), focus: first });
  }

  async function nudge(delta: number): Promise<void> {
    const ids = now().shown;
    if (!(await nudgePages(docId, ids, delta))) return;
    focusFirst(ids);
    showTile(ids[0]!);
  }

  /** A key is meant for what the changes before it leave, and for this document, whichever is in front by then. */
  function takeKey(press: KeyPress, act: () => void): void {
    const { currentTarget: list } = press;
    press.preventDefault();
    press.stopPropagation();
    const inPlace = usesClipboard(press) ? placeForKey() : (run: () => void) => run();
    // Behind a key that has asked a question, it would have been for that.
    const isAsked = () => useQuestion.getState().question?.docId === docId;
    const isLeft = () => isAsked() || (needsList(press) && !list.contains(document.activeElement));
    const follow = () => {
      const isTaken = !isLeft();
      inPlace(isTaken ? act : () => {});
      return isTaken;
    };
    const acting = queueOf(docId).follow(follow, { selects: changesSelection(press) });
    acting.catch(error => {
      inPlace(() => {});
      reportFailure(error);
    });
  }

  /** A click acts at once, unless a key waits: that is meant for what was selected before it. */
  function takeClick(act: () => void): void {
    const queue = queueOf(docId);
    if (queue.hasWaiting) queue.follow(act, { selects: true }).catch(reportFailure);
    else act();
  }

  return {
    shown,
    selected,
    dragged,
    select,
    pageOf,
    selectByClick,
    onDragStart,
    focusFirst,
    nudge,
    now,
    takeKey,
    takeClick,
  };
}
