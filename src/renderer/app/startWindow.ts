// Brings the window to life, once for each load of the page.
import type { LostWork } from '../../shared/files';
import { bridge } from '../bridge';
import { anyDialogOpen } from '../kit/dialogs/Dialog';
import { installShortcutHints, setPlatform } from '../kit/shortcutHints';
import { host } from '../state/host';
import { actions, shell } from '../state/windowHooks';
import { activeTab, documentToCome, useApp } from '../state/store';
import { reportFailure } from '../state/ui';
import { answerCloseRequest, closeTab } from './closeTab';
import { onWindowDragOver, onWindowDrop } from './fileDrops';
import { followSearch } from './find';
import { firstRequests } from './firstRequests';
import { follow } from './follow';
import { useFrame } from './frameStore';
import { onWindowKey } from './keyboard';
import { openBytes, openFiles } from './openDocuments';
import { followPanels } from './panels';
import { rememberViews } from './rememberViews';
import {
  followTheme,
  followTitle,
  noteUnsavedDocuments,
  reportMenuState,
  reportOpenTabs,
  reportUnsavedDocuments,
  reportUnsavedWork,
} from './reports';
import { runMenuCommand, type MenuTargets } from './runMenuCommand';
import { earlierWork } from './saving/earlierWork';
import { copyOneLastTime, startRecoveryCopies } from './saving/recoveryCopies';
import { smoke } from './smoke';
import { countSignsOfWork } from './typing';
import { endPresentation, windowActions } from './windowActions';
import { setZoom } from './zoom';

const menuTargets: MenuTargets = {
  dialogOpen: anyDialogOpen,
  focused: () => document.activeElement,
  hasCommand: id => host.commands.has(id),
  runCommand: id => host.execute(id),
  editField: command => document.execCommand(command),
  showAbout: () => useFrame.setState({ aboutOpen: true }),
  closeTab() {
    // Or the next document would be shown to the audience.
    if (useApp.getState().presentation) return endPresentation();
    const tab = activeTab();
    return tab ? closeTab(tab.info.docId) : bridge.window.close();
  },
  setZoom,
  setMode: mode => host.modes.has(mode) && useApp.setState({ mode }),
};

/** Comes after the plugins have started. All that is started here lasts as long as the page. */
export async function startWindow(): Promise<void> {
  Object.assign(actions, windowActions);
  shell.openBytes = openBytes;
  listen();
  followStore();
  await openFirstDocuments().catch(reportFailure);
  useFrame.setState({ starting: false });
}

function listen(): void {
  bridge.onOpenFiles(files => openFiles(files).then(refreshRecent));
  bridge.onCloseRequested(() => answerCloseRequest().catch(reportFailure));
  bridge.window.onEnding(() =>
    copyOneLastTime()
      .then(noteUnsavedDocuments)
      .finally(() => bridge.window.answerEnding()),
  );
  bridge.menu.onCommand(async command => {
    await documentToCome();
    await runMenuCommand(command, menuTargets).catch(reportFailure);
  });
  bridge.window.onFullScreen(fullscreen => useFrame.setState({ fullscreen }));
  window.addEventListener('keydown', onWindowKey);
  countSignsOfWork();
  window.addEventListener('dragenter', onWindowDragOver);
  window.addEventListener('dragover', onWindowDragOver);
  window.addEventListener('drop', onWindowDrop);
}

function followStore(): void {
  followTheme();
  followTitle();
  followSearch();
  followPanels();
  reportOpenTabs();
  reportUnsavedWork();
  reportUnsavedDocuments();
  reportMenuState();
  rememberViews();
  startRecoveryCopies();
  follow(
    ({ tabs }) => tabs.length === 0,
    noTabs => noTabs && refreshRecent(),
  );
}

async function openFirstDocuments(): Promise<void> {
  const { lostWork, settings, startup } = firstRequests();
  useApp.setState({ settings: await settings });
  const { files, platform, smoke: isSmokeTest } = await startup;
  useApp.setState({ platform });
  setPlatform(platform);
  installShortcutHints();
  await openFiles(files);
  if (isSmokeTest) {
    const tab = activeTab();
    return tab ? smoke(tab.info) : bridge.smoke.complete({ checks: { open: false }, error: 'Could not open input' });
  }
  // Not waited for: a save of the window before, which has crashed, may still be under way.
  lostWork.then(offerUnsavedWork).catch(reportFailure);
  await refreshRecent();
}

async function offerUnsavedWork(lostWork: LostWork[]): Promise<void> {
  useFrame.setState({ lostWork, recoveries: await earlierWork() });
}

function refreshRecent(): Promise<void> {
  return bridge.recent.list().then(recent => useFrame.setState({ recent }), reportFailure);
}
