// What the main process and the page's own root element are kept told of.
import type { UnsavedDocument } from '../../shared/files';
import { bridge } from '../bridge';
import type { Dispose } from '../host/types';
import { host } from '../state/host';
import { activeTab, useApp } from '../state/store';
import { hasUncopiedMark, isUnsaved, onUnsavedMarks } from '../state/unsavedWork';
import { follow } from './follow';

const ignore = () => {};

/** The files of the tabs. That of the tab in front comes first: the system's dialogs start beside it. */
export function openHandles(state = useApp.getState()): string[] {
  return [...new Set([activeTab(state), ...state.tabs].flatMap(tab => tab?.file.handle || []))];
}

/** The main process never lets a save replace a file that another tab holds. */
export function reportOpenTabs(): Dispose {
  return follow(openHandles, handles => bridge.setOpenFiles(handles).catch(ignore));
}

/** The main process then has its check of saved files ready. */
export function reportUnsavedWork(): Dispose {
  return follow(
    ({ tabs }) => tabs.some(tab => tab.info.dirty),
    isUnsaved => bridge.expectSave(isUnsaved).catch(ignore),
  );
}

/** After a crash, the main process knows from this what the recovery copies lack. */
export function reportUnsavedDocuments(): Dispose {
  let reported = '[]';
  function report(): void {
    const list = JSON.stringify(unsavedDocuments());
    if (list !== reported) void noteUnsavedDocuments();
    reported = list;
  }
  const stops = [useApp.subscribe(report), onUnsavedMarks(report)];
  return () => stops.forEach(stop => stop());
}

/** Settles when the list is on the disk. */
export function noteUnsavedDocuments(): Promise<void> {
  return bridge.recovery.noteUnsaved(unsavedDocuments()).catch(ignore);
}

/** Text that is still being typed, and in no recovery copy, counts as the revision that it will make. */
function unsavedDocuments(): UnsavedDocument[] {
  const { tabs } = useApp.getState();
  return tabs
    .filter(({ info }) => isUnsaved(info))
    .map(({ info, file, recoverySourceId }) => ({
      id: info.docId,
      name: file.name,
      revision: info.revision + (hasUncopiedMark(info.docId) ? 1 : 0),
      sourceId: recoverySourceId,
    }));
}

/** Only macOS has a menu that shows this. */
export function reportMenuState(): Dispose {
  let reported = '';
  function report(): void {
    const { platform, tabs, mode } = useApp.getState();
    if (platform !== 'darwin') return;
    const state = { hasDocument: tabs.length > 0, mode, modes: [...host.modes.keys()] };
    if (JSON.stringify(state) === reported) return;
    reported = JSON.stringify(state);
    bridge.menu.setState(state).catch(ignore);
  }
  const stops = [useApp.subscribe(report), host.subscribe(report)];
  return () => stops.forEach(stop => stop());
}

/** The system shows it in the window's frame and in its list of windows. */
export function followTitle(): Dispose {
  return follow(
    state => activeTab(state)?.file.name,
    name => (document.title = name ? `${name} - Pellix PDF` : 'Pellix PDF'),
  );
}

export function followTheme(): Dispose {
  const systemIsDark = window.matchMedia('(prefers-color-scheme: dark)');
  function apply(): void {
    const { theme } = useApp.getState().settings;
    const systemTheme = systemIsDark.matches ? 'dark' : 'light';
    document.documentElement.dataset.theme = theme === 'system' ? systemTheme : theme;
  }
  systemIsDark.addEventListener('change', apply);
  const stop = follow(state => state.settings.theme, apply);
  return () => {
    stop();
    systemIsDark.removeEventListener('change', apply);
  };
}
