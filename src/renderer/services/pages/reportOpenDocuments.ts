// Tells the main process which files are open, so that saving into a folder never replaces one of them.
import { follow } from '../../app/follow';
import { openHandles } from '../../app/reports';
import { bridge } from '../../bridge';
import type { Dispose } from '../../host/types';

/** Never fails: the main process then keeps the list that it has. */
export async function reportOpenDocuments(): Promise<void> {
  try {
    await bridge.reportOpenDocuments(openHandles());
  } catch {
    // The next report brings it up to date.
  }
}

export function watchOpenDocuments(): Dispose {
  return follow(openHandles, () => void reportOpenDocuments());
}
