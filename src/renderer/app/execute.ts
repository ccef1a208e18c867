// Runs a command for a button or the palette, where a failure has nobody to go to but the user.
import { host } from '../state/host';
import { activeTab } from '../state/store';
import { reportFailure, toast } from '../state/ui';

export function execute(commandId: string): void {
  const command = host.commands.get(commandId);
  if (command?.enabled?.() !== false) return void host.execute(commandId).catch(reportFailure);
  const reason = activeTab() ? command.whyDisabled?.() : 'Open a document first.';
  if (reason) toast(reason);
}
