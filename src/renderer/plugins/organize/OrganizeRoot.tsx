// What the plugin draws: in Organize mode the grid over the viewer, and in every mode the question of a page command.
import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { focusViewer } from '../../frame/focusViewer';
import { PluginBoundary } from '../../kit/PluginBoundary';
import { activeTab, useApp } from '../../state/store';
import { useViewer } from '../../viewer/viewerHandle';
import { OrganizeGrid } from './grid/OrganizeGrid';
import { QuestionDialog } from './QuestionDialog';
import './OrganizeRoot.css';

const COVERED = 'organize-active';

/** While it is answered, the viewer in it keeps its place but is not shown. */
function useViewerContainer(active: boolean): Element | null {
  const [found, setFound] = useState<Element | null>(null);
  const container = active ? found : null;

  // The window's own tree is drawn apart from this one, so the container may come later than its document.
  useLayoutEffect(() => {
    if (!active) return;
    const look = () => setFound(document.querySelector('.viewer-container'));
    const observer = new MutationObserver(look);
    observer.observe(document.body, { childList: true, subtree: true });
    look();
    return () => observer.disconnect();
  }, [active]);

  useLayoutEffect(() => {
    if (!container) return;
    container.classList.add(COVERED);
    useViewer.setState({ covered: true });
    return () => {
      container.classList.remove(COVERED);
      useViewer.setState({ covered: false });
      // By then the grid has gone, and React no longer puts the focus back where it was.
      queueMicrotask(() => document.activeElement === document.body && focusViewer());
    };
  }, [container]);

  return container;
}

export function OrganizeRoot() {
  const tab = useApp(state => (state.mode === 'Organize' && !state.presentation ? activeTab(state) : undefined));
  const container = useViewerContainer(tab !== undefined);
  const grid = tab && (
    <PluginBoundary key={tab.info.docId} name="The pages">
      <OrganizeGrid tab={tab} />
    </PluginBoundary>
  );
  return (
    <>
      {container && createPortal(grid, container)}
      <QuestionDialog />
    </>
  );
}
