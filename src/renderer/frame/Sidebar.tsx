// The rail of panel buttons, and the panel that is open beside it.
import { Bookmark, GalleryVertical, History, Layers, Package, PanelLeft, Paperclip, TextSearch } from 'lucide-react';
import type { ComponentType } from 'react';
import { togglePanel, useShownPanel } from '../app/panels';
import type { Icon } from '../host/types';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/messages';
import { PluginBoundary } from '../kit/PluginBoundary';
import { host, useHost, useHostVersion } from '../state/host';
import { activeTab, useApp } from '../state/store';
import { PageStrip } from '../strip/PageStrip';
import { HistoryPanel } from './panels/HistoryPanel';
import { Outline } from './panels/Outline';
import { SearchResults } from './panels/SearchResults';

const ICON_SIZE = 20;

/** Always on the rail. A plugin's panel with one of these ids fills that place. */
const FIXED_PANELS: { id: string; icon: Icon; component?: ComponentType }[] = [
  { id: 'Thumbnails', icon: GalleryVertical, component: Thumbnails },
  { id: 'Bookmarks', icon: Bookmark, component: Bookmarks },
  { id: 'Attachments', icon: Paperclip },
  { id: 'Layers', icon: Layers },
  { id: 'Search results', icon: TextSearch, component: SearchResults },
  { id: 'History', icon: History, component: HistoryPanel },
];
const fixedPanel = (id: string) => FIXED_PANELS.find(panel => panel.id === id);

export function Rail() {
  useHostVersion();
  const shown = useShownPanel();
  const buttons = [
    ...FIXED_PANELS.map(panel => ({ ...panel, title: panel.id })),
    ...[...host.panels.left.values()].filter(panel => !fixedPanel(panel.id)),
  ];
  return (
    <nav className="rail" aria-label="Document panels">
      {buttons.map(({ id, title, icon: Picture = PanelLeft }) => (
        <IconButton key={id} label={title} aria-pressed={id === shown} onClick={() => togglePanel(id)}>
          <Picture size={ICON_SIZE} />
        </IconButton>
      ))}
    </nav>
  );
}

export function Sidebar() {
  const id = useShownPanel();
  const registered = useHost(({ panels }) => panels.left.get(id));
  if (!id) return null;
  const Body = registered?.component ?? fixedPanel(id)?.component ?? Unavailable;
  return (
    <aside className="sidebar" aria-label={id}>
      <h2 className="panel-title">{id}</h2>
      <div className="panel-body">
        <PluginBoundary key={id} name={id}>
          <Body />
        </PluginBoundary>
      </div>
    </aside>
  );
}

function Thumbnails() {
  const tab = useApp(activeTab);
  return tab && <PageStrip key={tab.info.docId} tab={tab} />;
}

function Bookmarks() {
  const info = useApp(state => activeTab(state)?.info);
  return info && <Outline docId={info.docId} items={info.outline} />;
}

function Unavailable() {
  return <EmptyState icon={Package}>This panel will be available with the document tools package.</EmptyState>;
}
