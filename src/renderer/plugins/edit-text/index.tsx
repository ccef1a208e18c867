// Edit mode's tools for text: paragraphs are corrected, retyped, moved and deleted, and new boxes are added.
import { Plus } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { definePlugin } from '../../host/definePlugin';
import { anyDialogOpen } from '../../kit/dialogs/Dialog';
import { tabFor, useApp } from '../../state/store';
import { ADD_TEXT, addTextTool } from './addTextTool';
import { paragraphProvider } from './paragraphProvider';
import { TextEditing } from './TextEditing';

const TextInspector = lazy(async () => ({ default: (await import('./TextInspector')).TextInspector }));

export default definePlugin({
  id: 'edit-text',
  name: 'Edit text',
  version: '1.0.0',
  activate(context) {
    const editing = new TextEditing(context);
    context.edit.registerProvider(paragraphProvider(editing));
    context.inspector.register('text', ({ selection }) => (
      <Suspense>
        <TextInspector editing={editing} item={selection[0]!} />
      </Suspense>
    ));
    context.tools.register(addTextTool(editing));
    context.commands.register({
      id: ADD_TEXT,
      title: 'Add text box',
      icon: Plus,
      enabled: () => context.documents.active() !== null,
      pressed: () => context.tools.active() === ADD_TEXT,
      run() {
        if (context.tools.active() === ADD_TEXT) return context.tools.activate(null);
        useApp.setState({ mode: 'Edit', hand: false });
        context.tools.activate(ADD_TEXT);
        context.ui.toast('Click for an automatic text box, or drag to set its width.');
      },
    });
    context.toolbar.addItem('Edit', { id: ADD_TEXT, command: ADD_TEXT, label: 'Add text', isFirst: true });

    context.documents.subscribe('changed', ({ docId }) => {
      editing.readings.clear(docId);
      editing.closeWhere(session => !tabFor(session.docId)?.info.pages.some(page => page.id === session.pageId));
      return editing.reconcile(docId);
    });
    context.documents.subscribe('closed', ({ docId }) => {
      editing.readings.clear(docId);
      editing.systemFonts.forget(docId);
      editing.closeWhere(session => session.docId === docId);
    });
    // An editor that goes out of sight is applied, as by a press outside it.
    const stopFollowing = useApp.subscribe((now, before) => {
      if (now.mode === before.mode && now.activeId === before.activeId) return;
      if (now.mode !== 'Edit' && context.tools.active() === ADD_TEXT) context.tools.activate(null);
      for (const session of editing.sessions.values())
        if (now.mode !== 'Edit' || now.activeId !== session.docId) void session.commit();
    });
    const onKey = ({ key }: KeyboardEvent) => {
      if (key === 'Escape' && !anyDialogOpen() && context.tools.active() === ADD_TEXT) context.tools.activate(null);
    };
    window.addEventListener('keydown', onKey);
    return () => {
      window.removeEventListener('keydown', onKey);
      stopFollowing();
      editing.closeWhere(() => true);
    };
  },
});
