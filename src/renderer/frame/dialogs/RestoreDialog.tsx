// Offers the unsaved work that an earlier run has left behind.
import { FileText } from 'lucide-react';
import { useState } from 'react';
import type { RecoveryEntry } from '../../../shared/files';
import { useFrame } from '../../app/frameStore';
import { restoreRecovery } from '../../app/openDocuments';
import { Button } from '../../kit/Button';
import { Dialog } from '../../kit/dialogs/Dialog';

export function RestoreDialog({ entries }: { entries: RecoveryEntry[] }) {
  return (
    <Dialog title="Restore recovered documents?" onClose={offerLater}>
      <div className="body">
        <p>These local snapshots contain changes from an earlier session.</p>
        <ul className="box recoveries">
          {entries.map(entry => (
            <EntryRow key={entry.id} entry={entry} />
          ))}
        </ul>
      </div>
      <footer>
        <Button onClick={offerLater}>Later</Button>
      </footer>
    </Dialog>
  );
}

/** The copies stay on the disk, and the next start offers them again. */
function offerLater(): void {
  useFrame.setState({ recoveries: [] });
}

function EntryRow({ entry }: { entry: RecoveryEntry }) {
  const [restoring, setRestoring] = useState(false);

  async function restore(): Promise<void> {
    setRestoring(true);
    await restoreRecovery(entry);
    useFrame.setState(({ recoveries }) => ({ recoveries: recoveries.filter(other => other !== entry) }));
  }

  return (
    <li>
      <FileText className="large" />
      <span className="cut" title={entry.name}>
        {entry.name}
        <small className="muted">
          {new Date(entry.createdAt).toLocaleString([], { dateStyle: 'medium', timeStyle: 'short' })}
        </small>
      </span>
      <Button disabled={restoring} onClick={restore}>
        Restore
      </Button>
    </li>
  );
}
