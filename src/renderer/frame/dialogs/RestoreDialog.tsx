// Offers the unsaved work that an earlier run has left behind, and tells which it has lost.
import { FileText, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { LostWork, RecoveryEntry } from '../../../shared/files';
import { useFrame } from '../../app/frameStore';
import { restoreRecovery } from '../../app/restoreRecovery';
import { bridge } from '../../bridge';
import { Button, IconButton } from '../../kit/Button';
import { Dialog } from '../../kit/dialogs/Dialog';
import { formatMoment } from '../../kit/formatDate';
import { Notice } from '../../kit/messages';
import { host } from '../../state/host';

export function RestoreDialog({ entries, lostWork }: { entries: RecoveryEntry[]; lostWork: LostWork[] }) {
  return (
    <Dialog title="Restore recovered documents?" onClose={dismiss}>
      <div className="body">
        <p>These local snapshots contain changes from an earlier session.</p>
        <ul className="box recoveries">
          {entries.map(entry => (
            <EntryRow key={entry.id} entry={entry} />
          ))}
        </ul>
        <Losses lostWork={lostWork} />
      </div>
      <footer>
        <Button onClick={dismiss}>Later</Button>
      </footer>
    </Dialog>
  );
}

/** For when there is nothing to restore. */
export function LostWorkDialog({ lostWork }: { lostWork: LostWork[] }) {
  return (
    <Dialog title="Pellix PDF ended unexpectedly" onClose={dismiss}>
      <div className="body">
        <Losses lostWork={lostWork} />
      </div>
      <footer>
        <Button onClick={dismiss}>Close</Button>
      </footer>
    </Dialog>
  );
}

function Losses({ lostWork }: { lostWork: LostWork[] }) {
  return lostWork.map(({ name, hasCopy }, index) => (
    <Notice key={index}>
      {hasCopy
        ? `The last changes to ${name} are lost: no save and no snapshot holds them.`
        : `The unsaved changes to ${name} are lost: there is no snapshot of them.`}
    </Notice>
  ));
}

/** The copies stay on the disk, and the next start offers them again. */
function dismiss(): void {
  useFrame.setState({ recoveries: [], lostWork: [] });
}

function leaveOut(entry: RecoveryEntry): void {
  const recoveries = useFrame.getState().recoveries.filter(other => other !== entry);
  if (recoveries.length) useFrame.setState({ recoveries });
  else dismiss();
}

function EntryRow({ entry }: { entry: RecoveryEntry }) {
  const [restoring, setRestoring] = useState(false);

  async function restore(): Promise<void> {
    setRestoring(true);
    await restoreRecovery(entry);
    leaveOut(entry);
  }

  /** Without this, work that nobody wants would be offered at every start. */
  async function remove(): Promise<void> {
    if (!(await host.ctx.ui.confirm(`Delete the recovered changes to ${entry.name}?`))) return;
    await bridge.recovery.delete(entry.id);
    leaveOut(entry);
  }

  return (
    <li>
      <FileText className="large" />
      <span className="cut" title={entry.name}>
        {entry.name}
        <small className="muted">{formatMoment(entry.createdAt)}</small>
      </span>
      <Button disabled={restoring} onClick={restore}>
        Restore
      </Button>
      {/* Last, since the dialog gives its first button the focus. */}
      <IconButton label={`Delete the changes to ${entry.name}`} disabled={restoring} onClick={remove}>
        <Trash2 />
      </IconButton>
    </li>
  );
}
