// Keeps the mode, the page tool and the sidebar in step while the person enters and leaves the Comment mode.
import { follow } from '../../../app/follow';
import type { Dispose, PluginContext } from '../../../host/types';
import { NOTHING_CHOSEN, useAnnots } from '../../../services/annotations/store/annotationStore';
import { useApp } from '../../../state/store';
import { useTools, type ToolId } from './toolStore';

export const MODE = 'Comment';
export const PANEL = 'Comments';

let pageTools: PluginContext['tools'] | undefined;

export const pageToolId = (tool: ToolId) => `comment.${tool}`;
export const isInMode = () => useApp.getState().mode === MODE;
const holdsCommentTool = () => Boolean(pageTools?.active()?.startsWith('comment.'));

/** Works from any mode. */
export function activateTool(tool: ToolId): void {
  if (!pageTools) return;
  useApp.setState({ mode: MODE, hand: false });
  useTools.setState({ tool });
  useAnnots.setState({ textSelection: null, ...(tool !== 'select' && NOTHING_CHOSEN) });
  pageTools.activate(pageToolId(tool));
}

/** Answers whether the tool was in hand: the person may have gone on to another one or another mode, which then stays. */
export function putAway(tool: ToolId): boolean {
  const isInHand = pageTools?.active() === pageToolId(tool);
  if (isInHand) activateTool('select');
  return isInHand;
}

export function followMode({ tools }: PluginContext): Dispose {
  let sidebarBefore: string | undefined;
  pageTools = tools;

  function enter(): void {
    // A tool's command that has caused the entry has chosen its tool by then.
    queueMicrotask(() => isInMode() && !holdsCommentTool() && activateTool('select'));
    const { tabs, sidebar } = useApp.getState();
    if (tabs.length === 0 || (sidebar !== 'Thumbnails' && sidebar !== '')) return;
    sidebarBefore = sidebar;
    useApp.setState({ sidebar: PANEL });
  }

  function leave(): void {
    if (holdsCommentTool()) tools.activate(null);
    useAnnots.setState({ draft: null, textSelection: null, editing: null, popup: null });
    if (sidebarBefore !== undefined && useApp.getState().sidebar === PANEL) useApp.setState({ sidebar: sidebarBefore });
    sidebarBefore = undefined;
  }

  const stop = follow(
    state => state.mode === MODE,
    (isIn, wasIn) => {
      if (isIn) enter();
      else if (wasIn) leave();
    },
  );
  return () => {
    stop();
    leave();
    pageTools = undefined;
  };
}
