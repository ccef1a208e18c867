// Sets the application's menu, and on macOS keeps it in step with the interface.
import type { Desktop } from '../../desktop/types';
import type { Handle } from '../handle';
import { APP_NAME, WEBSITE } from '../product';
import { checkForUpdates } from './checkForUpdates';
import { emptyMenuState, menuTemplate, type MenuState } from './menuTemplate';

export function installMenu(handle: Handle, desktop: Desktop, send: (command: string) => void): void {
  const { platform, packaged } = desktop.app;

  function refreshMenu(state: MenuState): void {
    desktop.menu.set(
      menuTemplate({
        platform,
        packaged,
        appName: APP_NAME,
        state,
        send,
        openWebsite: WEBSITE ? () => void desktop.system.openLink(WEBSITE).catch(console.error) : undefined,
        checkForUpdates: () => void checkForUpdates(desktop).catch(console.error),
      }),
    );
  }

  refreshMenu(emptyMenuState);
  handle('menu-state', state => {
    if (platform === 'darwin') refreshMenu(state);
  });
  handle('check-for-updates', () => checkForUpdates(desktop));
}
