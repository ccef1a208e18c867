// Starts the built-in plugins. Only the window's start-up may import this, since it imports every plugin.
import { errorText } from '../kit/errorText';
import { discoverPlugins } from '../plugins/discoverPlugins';
import { host } from './host';
import { toast } from './ui';

/** A plugin that fails costs its own features only. */
export function initializePlugins(): void {
  const failures: string[] = [];
  for (const manifest of discoverPlugins()) {
    try {
      host.activate(manifest);
    } catch (error) {
      console.error(error);
      failures.push(`"${manifest.name}" could not be started (${errorText(error)}).`);
    }
  }
  if (failures.length > 0) toast(failures.join(' '));
}
