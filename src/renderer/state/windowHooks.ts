// What the window does for plugins, and a mode for the window, so that neither has to import the other.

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
  | 'print'
  | 'nextTab'
  | 'previousTab';

/** Filled by the window when it starts. */
export const actions: Partial<Record<ActionName, () => unknown>> = {};

/** By mode: what the zoom commands change there, where that isn't the size of the pages. */
export const zoomOfMode = new Map<string, (direction: 1 | -1) => void>();

/** `openBytes` opens a PDF as a new tab that has no file yet. */
export const shell: { openBytes?(bytes: ArrayBuffer, name: string): Promise<unknown> } = {};
