// Opens the recovery copy of a document that a crash has left unsaved.
import type { FileDescriptor, RecoveryEntry } from '../../shared/files';
import { bridge } from '../bridge';
import { errorText } from '../kit/errorText';
import { engine } from '../state/engine';
import { noteEarlierRemoval } from '../state/removals';
import { toast } from '../state/ui';
import { isUnsaved } from '../state/unsavedWork';
import { closeTab } from './closeTab';
import { openings, showOpened, tabOfFile, unreadableText } from './openDocuments';
import { PLAIN_VIEW } from './readIntoTab';

/**
 * Never fails. The copy stays on the disk until the restored document is saved. The document takes the place of its own file's
 * tab, unless that has changes: beside it, it could not be saved under its own name.
 */
export function restoreRecovery({ id, name, originalHandle = '', createdAt, encrypted, redacted }: RecoveryEntry): Promise<void> {
  return openings
    .run(async () => {
      const bytes = await bridge.recovery.read(id);
      const size = bytes.byteLength;
      const info = await engine.call('core.open', { bytes, unsaved: true });
      const earlier = tabOfFile(originalHandle);
      if (earlier && !isUnsaved(earlier.info)) await closeTab(earlier.info.docId).catch(console.error);
      // With one handle in two tabs, each would save over the other's work without a question.
      const handle = tabOfFile(originalHandle) ? '' : originalHandle;
      const view = handle ? await bridge.recent.viewOf(handle).catch(() => undefined) : undefined;
      const file: FileDescriptor = { handle, name, kind: 'pdf', size, lastModified: createdAt };
      if (redacted) noteEarlierRemoval(info.docId);
      showOpened({ info: { ...info, dirty: true, encrypted }, file, recoverySourceId: id, ...PLAIN_VIEW, ...view });
      toast(`Restored ${name}. Save a copy to keep it.`);
    })
    .catch(error => toast(unreadableText(`The copy of ${name}`, error) ?? errorText(error)));
}
