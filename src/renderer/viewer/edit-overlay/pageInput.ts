// Reads the pointer and the arrow keys in page space, however the page and the view are turned.
import type { Point } from '../../../shared/pageSpaces';
import { viewDeltaToPage, viewPointToPage } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { isTextField } from '../../text-menu/textEntries';

const ARROWS: Record<string, Point<'view'>> = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };
const LARGE_STEP = 10;

/** `element` covers the page; `scale` is pixels a point. */
export function pointOnPage(page: PageGeometry, element: Element, scale: number, at: { clientX: number; clientY: number }) {
  const { left, top } = element.getBoundingClientRect();
  return viewPointToPage(page, [(at.clientX - left) / scale, (at.clientY - top) / scale]);
}

/** How far the key nudges; nothing for a key that is no arrow. */
export function arrowStep(page: PageGeometry, { key, shiftKey }: { key: string; shiftKey: boolean }): Point<'page'> | undefined {
  const arrow = ARROWS[key];
  const length = shiftKey ? LARGE_STEP : 1;
  return arrow && viewDeltaToPage(page, [arrow[0] * length, arrow[1] * length]);
}

export function takesOwnKeys(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLSelectElement || isTextField(target);
}

export function isDeleteKey({ key }: { key: string }): boolean {
  return key === 'Delete' || key === 'Backspace';
}
