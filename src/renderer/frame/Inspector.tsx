// The right panel: the properties of what is selected, then the panels that plugins put there.
import { MousePointer2 } from 'lucide-react';
import { useMemo } from 'react';
import type { SelectionItem } from '../host/types';
import { Panel } from '../kit/groups';
import { EmptyState } from '../kit/messages';
import { PluginBoundary } from '../kit/PluginBoundary';
import { host, useHostVersion } from '../state/host';
import { useApp } from '../state/store';
import { sizeText } from './bars/sizeText';

export function Inspector() {
  useHostVersion();
  const items = inspectedItems(useApp(state => state.mode));
  return (
    <aside className="inspector" aria-label="Inspector">
      <h2 className="panel-title">Inspector</h2>
      <div className="panel-body">
        {items.map(item => (
          <PluginBoundary key={keyOf(item)} name="These properties">
            <ItemInspector item={item} />
          </PluginBoundary>
        ))}
        {items.length === 0 && <EmptyState icon={MousePointer2}>Select an object to see its properties.</EmptyState>}
        {[...host.panels.right.values()].map(panel => (
          <PluginBoundary key={panel.id} name={panel.title}>
            <panel.component />
          </PluginBoundary>
        ))}
      </div>
    </aside>
  );
}

/**
 * What providers find on a page is marked only in Edit mode, and a comment nowhere in Organize, whose "Delete" is meant for pages:
 * nobody should change what they can't see chosen.
 */
function inspectedItems(mode: string): SelectionItem[] {
  if (mode === 'Organize') return [];
  const met = new Set<string>();
  return host.selected.filter(({ providerId }) => {
    const provider = host.providers.get(providerId);
    if (provider && mode !== 'Edit') return false;
    const isShownAlready = met.has(providerId) && provider?.inspectedTogether;
    met.add(providerId);
    return !isShownAlready;
  });
}

/** Without the id, which an edit may change while a person types in a field, where only one of a provider's items is shown. */
function keyOf({ providerId, pageId, id }: SelectionItem): string {
  return `${providerId} ${pageId} ${host.providers.get(providerId)?.inspectedTogether ? '' : id}`;
}

function ItemInspector({ item }: { item: SelectionItem }) {
  const selection = useMemo(() => [item], [item]);
  const Registered = host.inspectors.get(item.kind);
  if (Registered) return <Registered selection={selection} />;
  const [left, top, right, bottom] = item.bounds;
  return (
    <Panel title={item.kind}>
      <p className="muted">{sizeText(right - left, bottom - top)}</p>
    </Panel>
  );
}
