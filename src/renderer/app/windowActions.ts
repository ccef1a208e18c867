// What the view commands, the menu and other plugins can ask the window to do.
import type { ViewState } from '../../shared/files';
import { bridge } from '../bridge';
import { engine, queueOf } from '../state/engine';
import { host } from '../state/host';
import type { ActionName } from '../state/windowHooks';
import { activeTab, setView, tabFor, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { speak, toastOnce } from '../state/ui';
import { armMarquee, disarmMarquee } from '../viewer/viewerHandle';
import { openFind } from './find';
import { useFrame } from './frameStore';
import { chooseAndOpenFiles, filesShown } from './openDocuments';
import { shownPanel, togglePanel } from './panels';
import { printTab } from './print/printTab';
import { saveTab } from './saving/saveTab';
import { stepTab } from './tabs';
import { setZoom, zoomByStep } from './zoom';

const NEXT_LAYOUT: Record<ViewState['layout'], ViewState['layout']> = {
  continuous: 'single',
  single: 'two-page',
  'two-page': 'cover',
  cover: 'continuous',
};
const NEXT_ROTATION = { 0: 90, 90: 180, 180: 270, 270: 0 } as const;

export const windowActions: Record<ActionName, () => unknown> = {
  open: chooseAndOpenFiles,
  save: onActiveTab(tab => saveTab(tab)),
  saveAs: onActiveTab(tab => saveTab(tab, true)),
  undo: onActiveTab(({ info: { docId } }) =>
    queueOf(docId).undo(async () => (await host.undoLocal(docId)) || travel('core.undo', docId)),
  ),
  redo: onActiveTab(({ info: { docId } }) =>
    queueOf(docId).redo(async () => (await host.redoLocal(docId)) || travel('core.redo', docId)),
  ),
  find: onActiveTab(openFind),
  print: onActiveTab(printTab),
  nextTab: () => stepTab(1),
  previousTab: () => stepTab(-1),
  zoomIn: () => zoomByStep(1),
  zoomOut: () => zoomByStep(-1),
  rotateView: onActiveTab(rotateView),
  settings: () => useFrame.setState({ settingsOpen: true }),
  fullscreen: () => bridge.window.fullscreen(!useFrame.getState().fullscreen),
  sidebar: () => togglePanel(shownPanel() || useApp.getState().sidebar || 'Thumbnails'),
  layout: onActiveTab(({ info, layout }) => setView(info.docId, { layout: NEXT_LAYOUT[layout] })),
  hand() {
    disarmMarquee();
    useApp.setState(({ hand }) => ({ hand: !hand }));
  },
  presentation: onActiveTab(beginPresentation),
  marquee: armMarquee,
};

/** The button looks as if it turned the pages, and whoever then saves a sideways scan would send it sideways. */
function rotateView({ info: { docId }, rotation }: DocumentTab): void {
  const turned = NEXT_ROTATION[rotation];
  setView(docId, { rotation: turned });
  if (turned) toastOnce(docId, 'Only your view is turned. Organize turns the pages in the file.');
}

/** Says which step it was: who doesn't see the page can't tell what has changed there. */
async function travel(method: 'core.undo' | 'core.redo', docId: string): Promise<void> {
  const before = tabFor(docId)?.info.revision;
  const { journal, revision } = await engine.call(method, { docId });
  const isUndo = method === 'core.undo';
  const step = journal.steps[isUndo ? journal.position : journal.position - 1];
  if (step && revision !== before) speak(`${isUndo ? 'Undone' : 'Redone'}: ${step}`);
  else speak(isUndo ? 'There is nothing to undo.' : 'There is nothing to redo.');
}

/** Who has just opened the first file means that, and who asks again while it opens wants it once. */
function onActiveTab(action: (tab: DocumentTab) => unknown): () => Promise<unknown> {
  let requests = 0;
  return async () => {
    const request = ++requests;
    const tab = activeTab() ?? (await filesShown(), request === requests ? activeTab() : null);
    return tab && action(tab);
  };
}

async function beginPresentation(tab: DocumentTab): Promise<void> {
  setView(tab.info.docId, { layout: 'single' });
  useApp.setState({ presentation: true });
  await bridge.window.fullscreen(true);
  setZoom('fit-page');
}

export async function endPresentation(): Promise<void> {
  useApp.setState({ presentation: false });
  await bridge.window.fullscreen(false);
}
