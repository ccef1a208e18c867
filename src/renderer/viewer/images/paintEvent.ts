// The window event that tells of every image drawn into a page's base canvas.
import type { OnPage } from '../../../shared/operations/core';

export const PAINT_EVENT = 'pellix:paint';

declare global {
  interface WindowEventMap {
    [PAINT_EVENT]: CustomEvent<OnPage>;
  }
}

export function announcePaint({ docId, pageId }: OnPage): void {
  window.dispatchEvent(new CustomEvent(PAINT_EVENT, { detail: { docId, pageId } }));
}
