// Protect mode: passwords, redaction and sanitising.
import { Eraser, Lock, LockOpen, ScanSearch, ShieldAlert, SquareDashed, TextSelect } from 'lucide-react';
import { definePlugin } from '../../host/definePlugin';
import type { CommandSpec, PluginContext } from '../../host/types';
import { errorText } from '../../kit/errorText';
import { registerBoxTool, type BoxTool } from '../../services/box-tool/registerBoxTool';
import { followSaves } from './permanence';
import { TextMarker } from './redaction/TextMarker';

const AREA_TOOL = 'protect.area';

type Command = Omit<CommandSpec, 'run'> & { label?: string; run(docId: string): unknown };

export default definePlugin({
  id: 'protect',
  name: 'Protect and redact',
  version: '1.0.0',
  activate(context) {
    const areaTool = registerAreaTool(context);
    const textMarker = new TextMarker(context);
    for (const { label, run, ...command } of commands(context, areaTool, textMarker)) {
      context.commands.register({
        ...command,
        enabled: () => context.documents.active() !== null,
        async run() {
          try {
            await run(context.documents.active()!.docId);
          } catch (error) {
            context.ui.toast(errorText(error));
          }
        },
      });
      context.toolbar.addItem('Protect', { id: command.id, command: command.id, label: label ?? command.title });
    }
    followSaves(context);
    const stopWatching = textMarker.watchSelection();
    return () => {
      areaTool.dispose();
      stopWatching();
    };
  },
});

function commands(context: PluginContext, areaTool: BoxTool, textMarker: TextMarker): Command[] {
  return [
    {
      id: 'protect.addPassword',
      title: 'Add password',
      icon: Lock,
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
      run: areaTool.toggle,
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
      run: async docId => (await import('./redaction/FindForm')).findAndRedact(context, docId),
    },
    {
      id: 'protect.apply',
      title: 'Apply redactions',
      icon: Eraser,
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
      await context.engine.call('redact.markAreas', { docId, pageId, rects: [rect] });
      context.ui.toast('Area marked for redaction. Choose Apply redactions to remove it.');
    },
  });
}
