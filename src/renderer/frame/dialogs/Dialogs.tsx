// What lies over the window: its own dialogs, the pending question and the toast.
import { useEffect } from 'react';
import { useFrame, type PrintProgress } from '../../app/frameStore';
import { Dialog } from '../../kit/dialogs/Dialog';
import { Progress } from '../../kit/forms';
import { Toast } from '../../kit/messages';
import { useApp } from '../../state/store';
import { closeNotice, useUI } from '../../state/ui';
import { focusViewer } from '../focusViewer';
import { About } from './About';
import { CommandPalette } from './CommandPalette';
import './Dialogs.css';
import { RequestDialog } from './RequestDialog';
import { LostWorkDialog, RestoreDialog } from './RestoreDialog';
import { SettingsDialog } from './SettingsDialog';

export function Dialogs() {
  const { settingsOpen, aboutOpen, palette, recoveries, lostWork, printing } = useFrame();
  const { request, toast, notices, spoken } = useUI();
  const activeId = useApp(state => state.activeId);
  // A dialog gives the focus back to where it was, which may be gone: an editor that closed, or the start screen.
  useEffect(() => {
    if (document.activeElement === document.body) focusViewer();
  }, [request, recoveries, lostWork, palette]);
  // Two changes may have the same to tell. It holds until both are undone.
  const told = new Set(notices.flatMap(({ docId, text, isUndone }) => (docId === activeId && !isUndone ? text : [])));
  return (
    <>
      {settingsOpen && <SettingsDialog />}
      {aboutOpen && <AboutDialog />}
      {palette && <CommandPalette />}
      {recoveries.length > 0 && <RestoreDialog entries={recoveries} lostWork={lostWork} />}
      {recoveries.length === 0 && lostWork.length > 0 && <LostWorkDialog lostWork={lostWork} />}
      {printing && <PrintProgressDialog {...printing} />}
      {request && <RequestDialog request={request} />}
      {/* A region that is there before its words: screen readers pass over one that comes with them. */}
      <div className="toasts" aria-live="polite">
        {[...told].map(text => (
          <Toast key={text} onClose={() => closeNotice(activeId!, text)}>
            {text}
          </Toast>
        ))}
        {toast && <Toast>{toast}</Toast>}
      </div>
      <div className="spoken" aria-live="polite">
        <p key={spoken.times}>{spoken.text}</p>
      </div>
    </>
  );
}

function AboutDialog() {
  return (
    <Dialog title="About Pellix PDF" onClose={() => useFrame.setState({ aboutOpen: false })}>
      <div className="body">
        <About />
      </div>
    </Dialog>
  );
}

function PrintProgressDialog({ page, total, cancel }: PrintProgress) {
  return (
    <Dialog title="Preparing print" onClose={cancel}>
      <div className="body">
        <Progress label="Page" done={page} total={total} onCancel={cancel} />
      </div>
    </Dialog>
  );
}
