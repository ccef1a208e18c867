// Runs a command for a button or the palette, where a failure has nobody to go to but the user.
import { holdKeysFor } from '../kit/dialogs/keysForDialog';
import { host } from '../state/host';
import { activeTab, documentToCome } from '../state/store';
import { reportFailure, toast } from '../state/ui';
import { filesShown } from './openDocuments';

/** For a key too, which does nothing where the command can't run. */
export function run(commandId: string): void {
  const toCome = documentToCome();
  if (toCome) return void toCome.then(() => run(commandId));
  const isShown = activeTab() ? undefined : filesShown();
  holdKeysFor(host.execute(commandId), isShown).catch(reportFailure);
}

export function execute(commandId: string): void {
  const command = host.commands.get(commandId);
  if (command?.enabled?.() !== false) return run(commandId);
  const reason = activeTab() ? command.whyDisabled?.() : 'Open a document first.';
  if (reason) toast(reason);
}
