// The slot in the context toolbar where an editor's bar docks when the page has no room for it.

export const TOOLBAR_DOCK = 'toolbar-dock';

export function toolbarDock(): HTMLElement | null {
  return document.getElementById(TOOLBAR_DOCK);
}
