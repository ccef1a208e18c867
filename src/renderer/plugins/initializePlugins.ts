// Starts the built-in plugins, and the watch over the engine client that they rely on.
// Only the window's start-up may import this, since it imports every plugin.
import { errorText } from '../kit/errorText';
import { raw } from '../state/engine';
import { host } from '../state/host';
import { notShownActions, useNotShown } from '../state/notShown';
import { onGuardEvent } from '../state/onGuardEvent';
import { toast } from '../state/ui';
import { discoverPlugins } from './discoverPlugins';

/** Called once, before any document is opened. */
export function initializePlugins(): void {
  followEngineClient();
  activateAll();
}

function followEngineClient(): void {
  raw.subscribe(onGuardEvent);
  notShownActions.retry = (docId, pageId) => raw.retryPage(docId, pageId);
  host.ctx.documents.subscribe('closed', ({ docId }) => useNotShown.getState().forget(docId));
}

/** A plugin that fails costs its own features only. */
function activateAll(): void {
  const failures: string[] = [];
  for (const manifest of discoverPlugins()) {
    try {
      host.activate(manifest);
    } catch (error) {
      console.error(error);
      failures.push(`"${manifest.name}" could not be started (${errorText(error)}).`);
    }
  }
  if (failures.length > 0) toast(failures.join(' '));
}
