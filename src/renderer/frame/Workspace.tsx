// The middle of the window while a document is open: panels on both sides of the viewer.
import { useEffect } from 'react';
import { PluginBoundary } from '../kit/PluginBoundary';
import { activeTab, useApp } from '../state/store';
import { Viewer } from '../viewer/Viewer';
import { FindBar } from './bars/FindBar';
import { focusViewer } from './focusViewer';
import { Inspector } from './Inspector';
import { Rail, Sidebar } from './Sidebar';
import './Workspace.css';

export function Workspace() {
  const findOpen = useApp(state => state.findOpen);
  const inspector = useApp(state => state.inspector);
  return (
    <main className="workspace">
      <Rail />
      <Sidebar />
      <div className="document-area">
        <ViewerContainer />
        {findOpen && <FindBar />}
      </div>
      {inspector && <Inspector />}
    </main>
  );
}

function ViewerContainer() {
  const tab = useApp(activeTab);
  const presentation = useApp(state => state.presentation);
  // A document that comes to the front can be read by keyboard at once.
  useEffect(() => {
    if (!document.activeElement?.matches('[role="tab"]:focus-visible')) focusViewer();
  }, [tab?.info.docId, presentation]);
  return (
    <div className="viewer-container">
      <PluginBoundary name="The document">{tab && <Viewer tab={tab} />}</PluginBoundary>
    </div>
  );
}
