// The recovery copies that earlier sessions have left.
import type { RecoveryEntry } from '../../../shared/files';
import { bridge } from '../../bridge';
import { useApp } from '../../state/store';

/** Without those of the documents that are open now, which may have been copied, or restored, by the time this is asked. */
export async function earlierWork(): Promise<RecoveryEntry[]> {
  const entries = await bridge.recovery.list();
  const { tabs } = useApp.getState();
  return entries.filter(({ id }) => !tabs.some(tab => tab.info.docId === id || tab.recoverySourceId === id));
}
