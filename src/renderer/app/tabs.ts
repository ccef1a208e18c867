// Bringing tabs to the front, and changing their order.
import { host } from '../state/host';
import { activateTab, useApp } from '../state/store';
import { isTextField } from '../text-menu/textEntries';

export function switchToTab(docId: string): void {
  // As a click on the tab does, so that the field hands over what was typed in it.
  const field = document.activeElement;
  if (isTextField(field)) field.blur();
  useApp.setState({ query: '', hits: [] });
  host.ctx.selection.set([]);
  activateTab(docId);
}

/** From the last one on to the first, and back. */
export function stepTab(direction: 1 | -1): void {
  const { tabs, activeId } = useApp.getState();
  const at = tabs.findIndex(tab => tab.info.docId === activeId);
  const next = tabs.at((at + direction) % tabs.length);
  if (next && next !== tabs[at]) switchToTab(next.info.docId);
}

/** The tab takes the place that the target had before the move. */
export function moveTab(docId: string, targetId: string): void {
  const { tabs } = useApp.getState();
  const from = tabs.findIndex(tab => tab.info.docId === docId);
  const to = tabs.findIndex(tab => tab.info.docId === targetId);
  if (from >= 0 && to >= 0) useApp.setState({ tabs: tabs.toSpliced(from, 1).toSpliced(to, 0, tabs[from]!) });
}
