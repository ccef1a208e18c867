// Converts pages into a Word document.
import { FileText } from 'lucide-react';
import { definePlugin } from '../../host/definePlugin';

const COMMAND = 'word.export';
const TITLE = 'Export to Word';

export default definePlugin({
  id: 'word',
  name: TITLE,
  version: '1.0.0',
  activate(context) {
    context.commands.register({
      id: COMMAND,
      title: TITLE,
      icon: FileText,
      enabled: () => context.documents.active() !== null,
      async run() {
        const { docId } = context.documents.active()!;
        await (await import('./WordForm')).exportToWord(context, docId);
      },
    });
    context.toolbar.addItem('Tools', { id: COMMAND, command: COMMAND, label: TITLE });
  },
});
