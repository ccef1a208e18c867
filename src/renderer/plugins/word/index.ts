// Converts pages into a Word document.
import { FileText } from 'lucide-react';
import { addDocumentCommand } from '../../host/addDocumentCommand';
import { definePlugin } from '../../host/definePlugin';

const TITLE = 'Export to Word';

export default definePlugin({
  id: 'word',
  name: TITLE,
  version: '1.0.0',
  activate(context) {
    addDocumentCommand(context, 'Tools', {
      id: 'word.export',
      title: TITLE,
      icon: FileText,
      isFirst: true,
      run: async docId => (await import('./WordForm')).exportToWord(context, docId),
    });
  },
});
