// Organize pages: the page commands, the grid of all pages, and what the page strip and the page tools need in every mode.
import { ArrowDownUp, Combine, CopyPlus, FilePlus, RotateCcw, RotateCw, Trash2 } from 'lucide-react';
import { follow } from '../../app/follow';
import { PRIORITY } from '../../engine-client/priorities';
import { definePlugin } from '../../host/definePlugin';
import type { CommandSpec, Dispose, PluginContext } from '../../host/types';
import { mountDetachedRoot } from '../../kit/dialogs/mountDetachedRoot';
import { deletePages, duplicatePages, reversePages, rotatePages } from '../../services/pages/commands/pageCommands';
import { setPageContext } from '../../services/pages/pageContext';
import { groupedPlural } from '../../services/pages/pageTexts';
import { useOrganize } from '../../services/pages/store';
import { keepFingerprintsOf } from '../../services/pages/thumbnails/fingerprints';
import { keepThumbsOf, watchPaints } from '../../services/pages/thumbnails/thumbnails';
import { dropDocumentTool, requestTool } from '../../services/pages/toolRequest';
import { zoomOfMode } from '../../state/windowHooks';
import { activeTab, updateInfo, useApp } from '../../state/store';
import { PAINT_EVENT } from '../../viewer/images/paintEvent';
import { followPages } from './followPages';
import { OrganizeRoot } from './OrganizeRoot';
import { watchTabDrops } from './tabDrops';

const AFTER_FIRST_PAINT_MS = 100;
/** By this the zoom commands make the thumbnails wider. */
const THUMB_STEP = 1.25;

const DOCUMENT_COMMANDS: CommandSpec[] = [
  { id: 'organize.rotateLeft', title: 'Rotate pages left', icon: RotateCcw, run: () => rotatePages(-90) },
  { id: 'organize.rotateRight', title: 'Rotate pages right', icon: RotateCw, run: () => rotatePages(90) },
  { id: 'organize.delete', title: 'Delete selected pages', icon: Trash2, run: () => deletePages() },
  { id: 'organize.duplicate', title: 'Duplicate pages', icon: CopyPlus, run: () => duplicatePages() },
  { id: 'organize.reverse', title: 'Reverse page order', icon: ArrowDownUp, run: () => reversePages() },
  { id: 'organize.insert', title: 'Insert pages from a file', icon: FilePlus, run: () => requestTool('insert') },
];

function forgetDocument(closedId: string): void {
  const open = new Set(useApp.getState().tabs.map(tab => tab.info.docId));
  open.delete(closedId);
  useOrganize.getState().keepDocuments(open);
  keepFingerprintsOf(open);
  keepThumbsOf(open);
  if (!open.size) dropDocumentTool();
}

function stepThumbWidth(direction: 1 | -1): void {
  const { thumbWidth, setThumbWidth } = useOrganize.getState();
  setThumbWidth(thumbWidth * THUMB_STEP ** direction);
}

/** Whoever has changed the document, its bookmarks may now lead to other pages. */
function followOutline({ engine }: PluginContext): Dispose {
  const refreshOutline = (docId: string) =>
    engine.call('core.getOutline', { docId }, { priority: PRIORITY.outline }).then(outline => updateInfo(docId, { outline }));
  return follow(
    state => ({ docId: state.activeId, revision: activeTab(state)?.info.revision }),
    ({ docId, revision }) => docId && revision && refreshOutline(docId).catch(() => {}),
  );
}

/** The first number with grouped digits loads the locale's data, and the grid's first frame would wait for that. */
function loadDigitGrouping(): Dispose {
  const load = () => void setTimeout(() => groupedPlural(0, 'page'), AFTER_FIRST_PAINT_MS);
  window.addEventListener(PAINT_EVENT, load, { once: true });
  return () => window.removeEventListener(PAINT_EVENT, load);
}

export default definePlugin({
  id: 'organize',
  name: 'Organize pages',
  version: '1.0.0',
  activate(context) {
    setPageContext(context);
    const enabled = () => context.documents.active() !== null;
    for (const command of DOCUMENT_COMMANDS) context.commands.register({ ...command, enabled });
    context.commands.register({
      id: 'organize.combine',
      title: 'Combine files',
      icon: Combine,
      run: () => requestTool('combine'),
    });
    context.documents.subscribe('closed', ({ docId }) => forgetDocument(docId));
    zoomOfMode.set('Organize', stepThumbWidth);
    const stops = [
      () => zoomOfMode.delete('Organize'),
      watchPaints(),
      loadDigitGrouping(),
      watchTabDrops(),
      followPages(),
      followOutline(context),
      mountDetachedRoot(<OrganizeRoot />, 'organize-root'),
    ];
    return () => {
      for (const stop of stops) stop();
      setPageContext(null);
    };
  },
});
