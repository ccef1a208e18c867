// Makes sure that the main process knows which files are open before files are saved into a folder: it never replaces one of them.
import { openHandles } from '../../app/reports';
import { bridge } from '../../bridge';

/** Never fails: the main process then keeps the list that it has. */
export async function reportOpenDocuments(): Promise<void> {
  try {
    await bridge.reportOpenDocuments(openHandles());
  } catch {
    // The next report brings it up to date.
  }
}
