// Tells the main process how each file is being viewed, so that it opens the same way next time.
import type { FileHandle, ViewState } from '../../shared/files';
import { bridge } from '../bridge';
import type { Dispose } from '../host/types';
import { activeTab } from '../state/store';
import type { AppState } from '../state/types';
import { follow } from './follow';

const QUIET_MILLISECONDS = 250;

const unsent = new Map<FileHandle, ViewState>();
let timer: ReturnType<typeof setTimeout> | undefined;

export function rememberViews(): Dispose {
  return follow(activeView, view => {
    if (!view?.handle) return;
    const { handle, ...state } = view;
    unsent.set(handle, state);
    clearTimeout(timer);
    timer = setTimeout(sendViewStates, QUIET_MILLISECONDS);
  });
}

/** Sends at once what is still waiting. Never fails. */
export async function sendViewStates(): Promise<void> {
  clearTimeout(timer);
  const sending = [...unsent].map(([handle, state]) => bridge.recent.setView(handle, state));
  unsent.clear();
  await Promise.allSettled(sending);
}

function activeView(state: AppState): (ViewState & { handle: FileHandle }) | undefined {
  const tab = activeTab(state);
  if (!tab) return undefined;
  const { file, page, zoom, fit, rotation, layout } = tab;
  return { handle: file.handle, page, zoom, fit, rotation, layout };
}
