// The keys that act on the selected annotation: Escape, Delete, Enter and the arrows.
import type { Matrix } from '../../../../shared/pageSpaces';
import { pageModel, pageSize, transformPoint, transformRect, withinReach } from '../../../geometry';
import type { Dispose, PageGeometry } from '../../../host/types';
import { anyDialogOpen } from '../../../kit/dialogs/Dialog';
import { tabFor, useApp } from '../../../state/store';
import { arrowStep, takesOwnKeys } from '../../../viewer/edit-overlay/pageInput';
import { isInSight } from '../../../viewer/pageElements';
import { findItem, NOTHING_CHOSEN, openForTyping, sameRef, useAnnots, type Annotation } from '../store/annotationStore';
import { deleteAnnotation, transformAnnotation } from '../store/changes';
import { isMovable } from '../store/descriptions';

interface AnnotKeyOptions {
  active(): boolean;
  allow(item: Annotation): boolean;
  /** Asked when nothing is selected. Answers whether it used the key. */
  onEscape?(): boolean;
}

export function installAnnotKeys({ active, allow, onEscape }: AnnotKeyOptions): Dispose {
  function uses(event: KeyboardEvent): boolean {
    if (event.key === 'Escape') return dropSelection() || Boolean(onEscape?.());
    if (belongsToControl(event)) return false;
    const item = findItem(useAnnots.getState().selected);
    // After a switch of tabs the store holds the former document until the new one is listed.
    if (!item || item.docId !== useApp.getState().activeId || !allow(item)) return false;
    // Who has scrolled away from it means the page with the arrows.
    if (!isItemInSight(item)) return false;
    if (event.key === 'Enter') return openForTyping(item);
    if (event.key !== 'Delete' && event.key !== 'Backspace') return nudge(item, event);
    void deleteAnnotation(item);
    return true;
  }
  function onKeyDown(event: KeyboardEvent): void {
    if (!active() || isForOthers(event) || !uses(event)) return;
    event.preventDefault();
    event.stopPropagation();
  }
  window.addEventListener('keydown', onKeyDown, true);
  return () => window.removeEventListener('keydown', onKeyDown, true);
}

function isForOthers({ defaultPrevented, isComposing, ctrlKey, metaKey, altKey, target }: KeyboardEvent): boolean {
  if (defaultPrevented || isComposing || ctrlKey || metaKey || altKey || takesOwnKeys(target)) return true;
  return anyDialogOpen() || document.querySelector('[role="menu"]') !== null;
}

/** Delete on a bookmark or a thumbnail is meant for that, and Enter for the button that has the focus, unless it is a comment's row. */
function belongsToControl({ key, target }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  if (target.closest('[role="tree"], [role="listbox"], [role="tablist"]')) return true;
  return key === 'Enter' && target.matches('button:not([aria-expanded])');
}

/** Its page as it is seen. */
function pageOf({ docId, pageId }: Annotation): PageGeometry | undefined {
  const tab = tabFor(docId);
  const info = tab?.info.pages.find(({ id }) => id === pageId);
  return info && { ...pageModel(docId, info), viewRotation: tab!.rotation };
}

function isItemInSight(item: Annotation): boolean {
  const page = pageOf(item);
  const box = document.querySelector(`.viewer[data-doc-id="${item.docId}"] .page-box[data-page="${item.pageIndex + 1}"]`);
  return page !== undefined && box !== null && isInSight(box, page, item.bounds);
}

function dropSelection(): boolean {
  const { selected, textSelection, popup, draft } = useAnnots.getState();
  if (!selected && !textSelection && !popup && !draft) return false;
  useAnnots.setState({ ...NOTHING_CHOSEN, textSelection: null });
  return true;
}

/** Where the keys have moved an annotation, until the store shows it there: it must not leave the page meanwhile. */
let moving: Annotation | undefined;

/** The annotation goes where the arrow points on the screen, also in a turned view. */
function nudge(item: Annotation, event: KeyboardEvent): boolean {
  const page = pageOf(item);
  const step = page && isMovable(item) && arrowStep(page, event);
  if (!step) return false;
  const [x, y] = transformPoint(page.pageToView, step);
  const [originX, originY] = transformPoint(page.pageToView, [0, 0]);
  const { bounds } = moving && sameRef(moving, item) ? moving : item;
  const [dx, dy] = withinReach(bounds, [x - originX, y - originY], [0, 0, ...pageSize(page)]);
  if (!dx && !dy) return true;
  const matrix: Matrix<'shown'> = [1, 0, 0, 1, dx, dy];
  const moved = (moving = { ...item, bounds: transformRect(matrix, bounds) });
  void transformAnnotation(item, matrix, 'Move comment').then(() => moving === moved && (moving = undefined));
  return true;
}
