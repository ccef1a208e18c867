// Document panels: bookmarks, attachments and layers in the sidebar, and the dialog of a document's properties.
import { Info } from 'lucide-react';
import { definePlugin } from '../../host/definePlugin';
import { AttachmentsPanel } from './attachments/AttachmentsPanel';
import { BookmarksPanel } from './bookmarks/BookmarksPanel';
import { forActiveDocument, toastFailure } from './documentPanel';
import { LayersPanel } from './layers/LayersPanel';
import { showProperties } from './properties/showProperties';
import './panels.css';

/** The sidebar's rail has fixed places under these names. */
const PANELS = { Bookmarks: BookmarksPanel, Attachments: AttachmentsPanel, Layers: LayersPanel };

const PROPERTIES = 'docPanels.properties';
const PROPERTIES_SHORTCUT = 'Alt+Enter';

export default definePlugin({
  id: 'doc-panels',
  name: 'Document panels',
  version: '1.0.0',
  activate(context) {
    for (const [id, panel] of Object.entries(PANELS)) {
      context.panels.register('left', { id, title: id, component: forActiveDocument(context, panel) });
    }
    context.commands.register({
      id: PROPERTIES,
      title: 'Document properties',
      shortcut: PROPERTIES_SHORTCUT,
      icon: Info,
      enabled: () => context.documents.active() !== null,
      run: () => showProperties(context).catch(toastFailure(context)),
    });
    context.keybindings.register(PROPERTIES_SHORTCUT, PROPERTIES);
    context.toolbar.addItem('Tools', { id: PROPERTIES, command: PROPERTIES, label: 'Properties' });
  },
});
