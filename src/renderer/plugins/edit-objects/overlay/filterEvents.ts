// What the object tools take from a page's events before the edit overlay sees them.
import type { Point } from '../../../../shared/pageSpaces';
import { eventToP, transformPoint } from '../../../geometry';
import type { Dispose, PageGeometry } from '../../../host/types';
import { arrowStep, takesOwnKeys } from '../../../viewer/edit-overlay/pageInput';
import { isAnyInSight, isOnPage } from '../../../viewer/edit-overlay/selectionItems';
import type { ObjectsController } from '../ObjectsController';
import { addPicture, applyCrop, cancelCrop, firstPicture } from '../pictureActions';

interface Reports {
  /** Nothing while the pointer is pressed or elsewhere. */
  onHover(point?: Point<'page'>): void;
  onMenu(at: { x: number; y: number }): void;
}

function take(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** `surface` is the edit overlay's element. */
export function filterEvents(surface: HTMLElement, controller: ObjectsController, page: PageGeometry, reports: Reports): Dispose {
  const { selection, ui } = controller.context;
  const ownHere = () => controller.own().filter(item => isOnPage(item, page));
  const pointOf = (event: MouseEvent) => transformPoint(page.viewToPage, eventToP(page, event, surface));
  /** What comes while the crop is being applied is meant for the page again. */
  function isCropping(): boolean {
    const { crop } = controller.state;
    return crop !== undefined && isOnPage(crop.page, page) && !controller.busy;
  }

  function noteAlt({ altKey }: PointerEvent): void {
    if (altKey !== controller.state.alt) controller.set({ alt: altKey });
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (takesOwnKeys(event.target)) return;
    if (isCropping()) return onCropKey(event);
    const items = arrowStep(page, event) ? ownHere() : [];
    if (items.length < selection.get().length || !isAnyInSight(surface, page, items)) return;
    const reason = controller.reason('move', items);
    if (!reason) return;
    take(event);
    ui.toast(reason);
  }

  function onCropKey(event: KeyboardEvent): void {
    take(event);
    if (event.key === 'Enter') void controller.run(() => applyCrop(controller));
    if (event.key === 'Escape') cancelCrop(controller);
  }

  function onPointerDown(event: PointerEvent): void {
    noteAlt(event);
    reports.onHover();
    if (isCropping() && !(event.target as Element).closest('.crop-frame, .crop-bar')) {
      take(event);
      surface.focus({ preventScroll: true });
    }
  }

  function onPointerMove(event: PointerEvent): void {
    noteAlt(event);
    if (event.buttons === 0) reports.onHover(event.target === surface ? pointOf(event) : undefined);
  }

  function onContextMenu(event: MouseEvent): void {
    if (ownHere().length === 0 || takesOwnKeys(event.target)) return;
    take(event);
    reports.onMenu({ x: event.clientX, y: event.clientY });
  }

  function onDrop(event: DragEvent): void {
    const picture = firstPicture(event.dataTransfer);
    if (!picture) return;
    take(event);
    const point = pointOf(event);
    void addPicture(controller, picture, point, page);
  }

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  surface.addEventListener('keydown', onKeyDown, options);
  surface.addEventListener('pointerdown', onPointerDown, options);
  surface.addEventListener('pointermove', onPointerMove, options);
  surface.addEventListener('pointerleave', () => reports.onHover(), options);
  surface.addEventListener('contextmenu', onContextMenu, options);
  // The window accepts every drag of files.
  surface.addEventListener('drop', onDrop, options);
  return () => listening.abort();
}
