// What the window and the plugins leave for each other, so that neither has to import the other.
import type { EncryptionDecision } from '../../shared/documents';

export type ActionName =
  | 'open'
  | 'save'
  | 'saveAs'
  | 'undo'
  | 'redo'
  | 'find'
  | 'settings'
  | 'zoomIn'
  | 'zoomOut'
  | 'rotateView'
  | 'fullscreen'
  | 'sidebar'
  | 'layout'
  | 'hand'
  | 'marquee'
  | 'presentation'
  | 'print';

/** Filled by the window when it starts. */
export const actions: Partial<Record<ActionName, () => unknown>> = {};

/** By mode: what the zoom commands change there, where that isn't the size of the pages. */
export const zoomOfMode = new Map<string, (direction: 1 | -1) => void>();

/** `openBytes` opens a PDF as a new tab that has no file yet. */
export const shell: { openBytes?(bytes: ArrayBuffer, name: string): Promise<unknown> } = {};

/** By document id: what its next save does with its protection. */
export const saveProtection = new Map<string, EncryptionDecision>();
