// Bringing tabs to the front, and changing their order.
import { host } from '../state/host';
import { activateTab, useApp } from '../state/store';

export function switchToTab(docId: string): void {
  useApp.setState({ query: '', hits: [] });
  host.ctx.selection.set([]);
  activateTab(docId);
}

/** The tab takes the place that the target had before the move. */
export function moveTab(docId: string, targetId: string): void {
  const { tabs } = useApp.getState();
  const from = tabs.findIndex(tab => tab.info.docId === docId);
  const to = tabs.findIndex(tab => tab.info.docId === targetId);
  if (from >= 0 && to >= 0) useApp.setState({ tabs: tabs.toSpliced(from, 1).toSpliced(to, 0, tabs[from]!) });
}
