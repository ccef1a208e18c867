// The undo steps of the active document. Choosing one goes back or forward to it.
import { useEffect, useState } from 'react';
import type { Journal } from '../../../shared/documents';
import { engine, queueOf } from '../../state/engine';
import { host, useHostVersion } from '../../state/host';
import { useApp, useRevision } from '../../state/store';
import { reportFailure } from '../../state/ui';
import { PanelRow } from './PanelRow';

export function HistoryPanel() {
  const docId = useApp(state => state.activeId);
  return docId && <Steps key={docId} docId={docId} />;
}

function Steps({ docId }: { docId: string }) {
  const { position, steps } = useJournal(docId);
  return (
    <div className="panel-rows">
      {['Opened document', ...steps].map((label, index) => (
        <PanelRow
          key={index}
          current={index === position}
          className={index > position ? 'undone' : undefined}
          onClick={() => goTo(docId, index).catch(reportFailure)}
        >
          <span className="cut">{label}</span>
        </PanelRow>
      ))}
      {host.getLocalHistory().steps.map((label, index) => (
        <p key={index} className="row muted">
          Demo: {label}
        </p>
      ))}
    </div>
  );
}

function goTo(docId: string, position: number): Promise<unknown> {
  return queueOf(docId).undo(() => engine.call('core.gotoHistory', { docId, position }));
}

function useJournal(docId: string): Journal {
  const revision = useRevision(docId);
  const hostVersion = useHostVersion();
  const [journal, setJournal] = useState<Journal>({ position: 0, steps: [] });
  useEffect(() => {
    let wanted = true;
    engine.call('core.history', { docId }).then(
      result => wanted && setJournal(result.journal),
      () => {}, // the next change asks again
    );
    return () => void (wanted = false);
  }, [docId, revision, hostVersion]);
  return journal;
}
