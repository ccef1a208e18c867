// The requests by which the interface steers its window.
import type { Handle } from '../handle';
import type { MainWindow } from './MainWindow';

export function registerWindowRequests(handle: Handle, mainWindow: MainWindow): void {
  /** Only the window's own page gets past the sender check, so there is one. */
  const window = () => mainWindow.current!;

  handle('window-minimize', () => window().minimize());
  handle('window-maximize', async () => window().setMaximized(!(await window().isMaximized())));
  handle('window-is-maximized', () => window().isMaximized());
  handle('window-fullscreen', value => window().setFullScreen(value));
  handle('window-close', () => mainWindow.close());
  handle('window-close-answer', () => mainWindow.answerClose());
  handle('window-ending-answer', () => void mainWindow.emit('ready-to-end'));
}
