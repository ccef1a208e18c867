// The middle of the window while a document is open: panels on both sides of the viewer.
import { useEffect } from 'react';
import { PluginBoundary } from '../kit/PluginBoundary';
import { activeTab, useApp } from '../state/store';
import { speak } from '../state/ui';
import { Viewer } from '../viewer/Viewer';
import { FindBar } from './bars/FindBar';
import { focusLineToRead, focusViewer, whenPageIsRead } from './focusViewer';
import { Inspector } from './Inspector';
import { Rail, Sidebar } from './Sidebar';
import './Workspace.css';

export function Workspace() {
  const findOpen = useApp(state => state.findOpen);
  const inspector = useApp(state => state.inspector);
  return (
    <div className="workspace">
      <Rail />
      <Sidebar />
      {/* Only this: Orca follows a selection that changes beside the pages, such as that of the thumbnails, when both are in here. */}
      <main className="document-area">
        <ViewerContainer />
        {findOpen && <FindBar />}
      </main>
      {inspector && <Inspector />}
    </div>
  );
}

function ViewerContainer() {
  const tab = useApp(activeTab);
  const presentation = useApp(state => state.presentation);
  const name = tab?.file.name;
  // A document that comes to the front can be read at once, by keyboard and by ear.
  useEffect(() => {
    if (document.activeElement?.matches('[role="tab"]:focus-visible')) return;
    focusViewer();
    if (name) speak(name);
    return whenPageIsRead(focusLineToRead);
  }, [tab?.info.docId, presentation]);
  return (
    <div className="viewer-container">
      <PluginBoundary name="The document">{tab && <Viewer tab={tab} />}</PluginBoundary>
    </div>
  );
}
