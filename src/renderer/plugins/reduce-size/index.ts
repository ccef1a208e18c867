// Makes a file smaller.
import { Shrink } from 'lucide-react';
import { addDocumentCommand } from '../../host/addDocumentCommand';
import { definePlugin } from '../../host/definePlugin';

/**
 * Names both the plugin and its command, so the two can't drift apart.
 */
const TITLE = 'Reduce file size';

export default definePlugin({
  id: 'reduce-size',
  name: TITLE,
  version: '1.0.0',
  activate(context) {
    addDocumentCommand(context, 'Tools', {
      id: 'tools.reduceSize',
      title: TITLE,
      icon: Shrink,
      isFirst: true,
      // The form and its styles are loaded when the command first runs, not when the plugin is
      // activated.
      run: async docId => (await import('./ReduceForm')).reduceSize(context, docId),
    });
  },
});
