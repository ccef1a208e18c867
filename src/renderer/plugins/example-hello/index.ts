// An example to learn from: commands, toolbar items, engine calls and an edit provider. Packaged builds show none of it.
import { Hash, RotateCw, Shapes } from 'lucide-react';
import { bridge } from '../../bridge';
import { definePlugin } from '../../host/definePlugin';
import type { Dispose, PluginContext } from '../../host/types';
import { queueOf } from '../../state/engine';
import { registerDemo } from './registerDemo';

export default definePlugin({
  id: 'example-hello',
  name: 'Example extension',
  version: '1.0.0',
  activate(context) {
    let gone = false;
    void isDevelopmentBuild().then(development => {
      if (development && !gone) registerCommands(context);
    });
    // The registrations need no word here: the host takes them back.
    return () => {
      gone = true;
    };
  },
});

async function isDevelopmentBuild(): Promise<boolean> {
  try {
    return !(await bridge.appInfo()).packaged;
  } catch {
    return false;
  }
}

function registerCommands(context: PluginContext): void {
  const { commands, toolbar } = context;
  commands.register({ id: 'example.pageCount', title: 'Show page count', icon: Hash, run: () => showPageCount(context) });
  commands.register({ id: 'example.rotate', title: 'Rotate page clockwise', icon: RotateCw, run: () => rotatePage(context) });
  commands.register({ id: 'example.testProvider', title: 'Toggle edit demonstration', icon: Shapes, run: demoToggle(context) });
  toolbar.addItem('Tools', { id: 'example.count', command: 'example.pageCount', label: 'Page count' });
  toolbar.addItem('Tools', { id: 'example.rotate', command: 'example.rotate', label: 'Rotate page' });
  toolbar.addItem('Tools', { id: 'example.testProvider', command: 'example.testProvider', label: 'Edit demonstration' });
}

async function showPageCount({ documents, engine, ui }: PluginContext): Promise<void> {
  const active = documents.active();
  if (!active) return;
  const count = await engine.call('example.pageCount', { docId: active.docId });
  ui.toast(`${count} pages in this document`);
}

/** The answer needs no handling: a change result reaches the tab by itself. */
async function rotatePage({ documents, engine }: PluginContext): Promise<void> {
  const { docId, pageId } = documents.active() ?? {};
  if (!docId || pageId === undefined) return;
  await queueOf(docId).change(() => engine.call('example.rotate', { docId, pageId, degrees: 90 }));
}

function demoToggle(context: PluginContext): () => void {
  let removeDemo: Dispose | undefined;
  return () => {
    if (removeDemo) {
      removeDemo();
      removeDemo = undefined;
      context.selection.set([]);
      context.ui.toast('Edit demonstration removed');
    } else {
      removeDemo = registerDemo(context);
      context.ui.toast('Edit demonstration enabled. Switch to Edit to move the rectangles.');
    }
  };
}
