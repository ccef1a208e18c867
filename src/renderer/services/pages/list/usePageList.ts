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
import { inTurn, isAnyWaiting, isIdle, noteDroppedKey } from '../../../state/commandsUnderWay';
import { showPage } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { nudgePages } from '../commands/movePages';
import { beginPageDrag, usePageDrag } from '../drag/pageDrag';
import { alone, clickSelection, shownSelection, type PageSelection } from '../selection';
import { selectionOf, useOrganize } from '../store';

/** `showTile` scrolls a page's tile into view. */
export function usePageList({ info: { docId, pages }, page: current }: DocumentTab, showTile: (pageId: number) => void) {
  const selection = useOrganize(state => selectionOf(docId, state));
  const shown = useMemo(() => shownSelection(selection, pages, current), [selection, pages, current]);
  const selected = useMemo(() => new Set(shown), [shown]);
  const drag = usePageDrag();
  const dragged = useMemo(() => new Set(drag?.docId === docId ? drag.ids : []), [drag, docId]);

  useLayoutEffect(() => {
    const frame = requestAnimationFrame(useOrganize.getState().finishTiming);
    return () => cancelAnimationFrame(frame);
  }, [pages]);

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

  function selectByClick(page: PageInfo, { shiftKey, ctrlKey, metaKey }: MouseEvent): void {
    select(clickSelection(pages, selection, shown, page.id, { shift: shiftKey, ctrl: ctrlKey || metaKey }), page.index);
  }

  function onDragStart(event: DragEvent): void {
    const page = pageOf(event);
    if (!page) return;
    if (!selected.has(page.id) && !isAnyWaiting(docId)) select(alone(page.id)); // a key that waits means what was selected before
    beginPageDrag(event.nativeEvent, { docId, ids: selected.has(page.id) ? shown : [page.id] });
  }

  /** Makes the first of these pages the one that the keys start from. */
  function focusFirst([first]: number[]): void {
    if (first !== undefined) select({ ...selectionOf(docId), focus: first });
  }

  async function nudge(delta: number): Promise<void> {
    if (!(await nudgePages(docId, shown, delta))) return;
    focusFirst(shown);
    showTile(shown[0]!);
  }

  /**
   * Whether a key waits. While a command is still changing the pages, it is meant for what that leaves selected, and comes again
   * afterwards; unless a dialog has taken the focus by then.
   */
  function keyComesLater({ nativeEvent, currentTarget: list }: KeyPress): boolean {
    if (isIdle(docId)) return false;
    const again = new KeyboardEvent('keydown', nativeEvent);
    void inTurn(docId, () => {
      if (list.contains(document.activeElement)) document.activeElement!.dispatchEvent(again);
      else noteDroppedKey(docId);
    });
    return true;
  }

  /** Whether a click waits: only for a key that does, which is meant for what was selected before it. */
  function clickComesLater({ nativeEvent }: MouseEvent): boolean {
    if (!isAnyWaiting(docId)) return false;
    const { target, type } = nativeEvent;
    void inTurn(docId, () => target!.dispatchEvent(new window.MouseEvent(type, nativeEvent)));
    return true;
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
    keyComesLater,
    clickComesLater,
  };
}
