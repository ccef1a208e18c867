// Runs a command for a button or a key, where a failure has nobody to go to but the user.
import { host } from '../state/host';
import { reportFailure } from '../state/ui';

export function execute(commandId: string): void {
  host.execute(commandId).catch(reportFailure);
}
