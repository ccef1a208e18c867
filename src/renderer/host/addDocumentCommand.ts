// The usual command of a tool: it has a button in its mode, and works on the document in front.
import type { CommandSpec, PluginContext, ToolbarItem } from './types';

export interface DocumentCommand extends Omit<CommandSpec, 'enabled' | 'run'> {
  /** Of its button, where the title is too long. */
  label?: string;
  isFirst?: ToolbarItem['isFirst'];
  run(docId: string): unknown;
}

export function addDocumentCommand(
  { commands, documents, toolbar }: PluginContext,
  mode: string,
  command: DocumentCommand,
): void {
  const { label = command.title, isFirst, run, ...spec } = command;
  commands.register({ ...spec, enabled: () => documents.active() !== null, run: () => run(documents.active()!.docId) });
  toolbar.addItem(mode, { id: spec.id, command: spec.id, label, isFirst });
}
