// Protect mode: passwords, redaction and sanitising.
import { Eraser, Lock, LockOpen, ScanSearch, ShieldAlert, SquareDashed, TextSelect } from 'lucide-react';
import { addDocumentCommand, type DocumentCommand } from '../../host/addDocumentCommand';
import { definePlugin } from '../../host/definePlugin';
import type { PluginContext } from '../../host/types';
import { registerBoxTool, type BoxTool } from '../../services/box-tool/registerBoxTool';
import { queueOf } from '../../state/engine';
import { useApp } from '../../state/store';
import { useViewer } from '../../viewer/viewerHandle';
import { followSaves } from './permanence';
import { TextMarker } from './redaction/TextMarker';

const AREA_TOOL = 'protect.area';

export default definePlugin({
  id: 'protect',
  name: 'Protect and redact',
  version: '1.0.0',
  activate(context) {
    const areaTool = registerAreaTool(context);
    const textMarker = new TextMarker(context);
    for (const command of commands(context, areaTool, textMarker)) addDocumentCommand(context, 'Protect', command);
    followSaves(context);
    const stopWatching = textMarker.watchSelection();
    return () => {
      areaTool.dispose();
      stopWatching();
    };
  },
});

function commands(context: PluginContext, areaTool: BoxTool, textMarker: TextMarker): DocumentCommand[] {
  return [
    {
      id: 'protect.addPassword',
      title: 'Add password',
      icon: Lock,
      isFirst: true,
      run: async docId => (await import('./passwords/changeProtection')).addPassword(context, docId),
    },
    {
      id: 'protect.removePassword',
      title: 'Remove password',
      icon: LockOpen,
      run: async docId => (await import('./passwords/changeProtection')).removePassword(context, docId),
    },
    {
      id: 'protect.markArea',
      title: 'Mark area for redaction',
      label: 'Mark area',
      icon: SquareDashed,
      pressed: areaTool.isOn,
      run() {
        // Where all pages are shown small, a drag moves them. First, since a change of mode stops the tool.
        if (useViewer.getState().covered) useApp.setState({ mode: 'Protect' });
        areaTool.toggle();
      },
    },
    {
      id: 'protect.markSelection',
      title: 'Mark selected text for redaction',
      label: 'Mark selection',
      icon: TextSelect,
      run: docId => textMarker.markSelection(docId),
    },
    {
      id: 'protect.findRedact',
      title: 'Find and redact',
      icon: ScanSearch,
      isFirst: true,
      run: async docId => (await import('./redaction/FindForm')).findAndRedact(context, docId),
    },
    {
      id: 'protect.apply',
      title: 'Apply redactions',
      icon: Eraser,
      isFirst: true,
      run: async docId => (await import('./redaction/ApplyForm')).applyRedactions(context, docId),
    },
    {
      id: 'protect.sanitize',
      title: 'Sanitize document',
      label: 'Sanitize',
      icon: ShieldAlert,
      run: async docId => (await import('./sanitize/SanitizeForm')).sanitizeDocument(context, docId),
    },
  ];
}

function registerAreaTool(context: PluginContext): BoxTool {
  return registerBoxTool(context, {
    id: AREA_TOOL,
    texts: { on: 'Drag over the page to mark an area. Press Escape to stop.', off: 'Mark area is off.' },
    async use({ docId, pageId }, rect) {
      await queueOf(docId).change(() => context.engine.call('redact.markAreas', { docId, pageId, rects: [rect] }));
      context.ui.toast('Area marked for redaction. Choose Apply redactions to remove it.');
    },
  });
}
