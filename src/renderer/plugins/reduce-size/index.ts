// Makes a file smaller.
import { Shrink } from 'lucide-react';
import { definePlugin } from '../../host/definePlugin';

const COMMAND = 'tools.reduceSize';
const TITLE = 'Reduce file size';

export default definePlugin({
  id: 'reduce-size',
  name: TITLE,
  version: '1.0.0',
  activate(context) {
    context.commands.register({
      id: COMMAND,
      title: TITLE,
      icon: Shrink,
      enabled: () => context.documents.active() !== null,
      async run() {
        const { docId } = context.documents.active()!;
        await (await import('./ReduceForm')).reduceSize(context, docId);
      },
    });
    context.toolbar.addItem('Tools', { id: COMMAND, command: COMMAND, label: TITLE });
  },
});
