// Comment mode: marking, drawing, notes and their replies.
import { Layers, MessagesSquare } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { showPanel, togglePanel } from '../../app/panels';
import { definePlugin } from '../../host/definePlugin';
import type { CommandSpec, PluginContext } from '../../host/types';
import { mountDialogRoot, openSharedDialog } from '../../kit/dialogs/sharedDialogs';
import { loadedAhead } from '../../kit/loadedAhead';
import { installAnnotKeys } from '../../services/annotations/layer/installAnnotKeys';
import { connectAnnotStore } from '../../services/annotations/store/annotationStore';
import { useApp } from '../../state/store';
import { flattenAllComments } from './flattenComments';
import './toolbar.css';
import { activateTool, followMode, isInMode, MODE, pageToolId, PANEL } from './tools/commentMode';
import { COMMENT_TOOLS } from './tools/commentTools';
import { loadStyles, useTools, type StampChoice, type ToolId } from './tools/toolStore';

/** Those that people begin with. */
const FIRST_TOOLS: ToolId[] = ['highlight', 'note', 'textbox'];

const overlay = loadedAhead(async () => (await import('./tools/CommentOverlay')).CommentOverlay);
const CommentsPanel = lazy(async () => ({ default: (await import('./panels/CommentsPanel')).CommentsPanel }));
const ToolOptions = lazy(async () => ({ default: (await import('./panels/ToolOptions')).ToolOptions }));
const AnnotationInspector = lazy(async () => ({ default: (await import('./panels/AnnotationInspector')).AnnotationInspector }));

export default definePlugin({
  id: 'comment',
  name: 'Comment',
  version: '1.0.0',
  activate(context) {
    loadStyles();
    for (const tool of Object.keys(COMMENT_TOOLS) as ToolId[]) registerTool(context, tool);
    addCommand(context, {
      id: 'comment.list',
      title: 'Comments list',
      icon: MessagesSquare,
      run: showList,
    });
    addCommand(context, {
      id: 'comment.flatten',
      title: 'Flatten all comments',
      icon: Layers,
      run: () => flattenAllComments(context.documents.active()!.docId),
    });

    context.panels.register('left', {
      id: PANEL,
      title: PANEL,
      icon: MessagesSquare,
      component: () => (
        <Suspense>
          <CommentsPanel />
        </Suspense>
      ),
    });
    context.panels.register('right', { id: 'comment-tool-options', title: 'Tool options', component: ToolOptionsInMode });
    context.inspector.register('annotation', ({ selection }) => (
      <Suspense>
        <AnnotationInspector selection={selection} />
      </Suspense>
    ));

    const ends = [
      connectAnnotStore(context),
      mountDialogRoot(),
      followMode(context),
      installAnnotKeys({ active: isInMode, allow: item => !item.fillSign, onEscape: backToSelect }),
    ];
    return () => ends.toReversed().forEach(end => end());
  },
});

/** Its button closes the list, too. Who calls it by name wants to be there. */
function showList(): void {
  const isPressed = document.activeElement?.closest('.context-toolbar') != null;
  if (isPressed) return togglePanel(PANEL);
  showPanel(PANEL);
  focusList();
}

function focusList(): void {
  const list = document.querySelector('.comments');
  const control = list?.querySelector<HTMLElement>('.comment-row button') ?? list?.querySelector('select');
  if (control) control.focus();
  else if (useApp.getState().sidebar === PANEL) requestAnimationFrame(focusList);
}

function addCommand(context: PluginContext, command: CommandSpec, isFirst?: boolean): void {
  context.commands.register({ ...command, enabled: () => context.documents.active() !== null });
  context.toolbar.addItem(MODE, { id: command.id, command: command.id, isFirst });
}

function registerTool(context: PluginContext, tool: ToolId): void {
  const { title, icon, cursor } = COMMENT_TOOLS[tool];
  const id = pageToolId(tool);
  context.tools.register({
    id,
    cursor,
    overlay: ({ page }) => <overlay.Component key={`${page.docId} ${page.pageId}`} page={page} tool={tool} />,
  });
  const command: CommandSpec = {
    id: `comment.tool.${tool}`,
    title,
    icon,
    pressed: () => context.tools.active() === id,
    async run() {
      await overlay.prepare();
      return tool === 'stamp' ? chooseStamp() : activateTool(tool);
    },
  };
  addCommand(context, command, FIRST_TOOLS.includes(tool));
}

async function chooseStamp(): Promise<void> {
  const { StampPicker } = await import('./panels/StampPicker');
  function pick(stamp: StampChoice): void {
    useTools.setState({ stamp });
    activateTool('stamp');
  }
  void openSharedDialog('Choose a stamp', close => <StampPicker onPick={pick} close={close} />);
}

function backToSelect(): boolean {
  if (useTools.getState().tool === 'select') return false;
  activateTool('select');
  return true;
}

function ToolOptionsInMode() {
  return (
    useApp(state => state.mode === MODE) && (
      <Suspense>
        <ToolOptions />
      </Suspense>
    )
  );
}
