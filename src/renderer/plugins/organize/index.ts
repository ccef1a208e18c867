// Organize pages: gives the page strip and the thumbnails their way to the engine, and tidies up after closed documents.
import { definePlugin } from '../../host/definePlugin';
import { keepFingerprintsOf } from '../../services/pages/fingerprints';
import { setPageContext } from '../../services/pages/pageContext';
import { useOrganize } from '../../services/pages/store';
import { useApp } from '../../state/store';
import { keepThumbsOf, watchPaints } from '../../services/pages/thumbnails';

function forgetDocument(closedId: string): void {
  const open = new Set(useApp.getState().tabs.map(tab => tab.info.docId));
  open.delete(closedId);
  useOrganize.getState().keepDocuments(open);
  keepFingerprintsOf(open);
  keepThumbsOf(open);
}

export default definePlugin({
  id: 'organize',
  name: 'Organize pages',
  version: '1.0.0',
  activate(context) {
    setPageContext(context);
    context.documents.subscribe('closed', ({ docId }) => forgetDocument(docId));
    const stopWatching = watchPaints();
    return () => {
      stopWatching();
      setPageContext(null);
    };
  },
});
