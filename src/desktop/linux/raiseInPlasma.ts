// Brings our window forward in KDE Plasma under Wayland.
import { runProgram } from './runProgram';

/** Of our window there. Chromium makes it of the address with which it starts, and of its profile's name. */
export const WAYLAND_CLASS = 'chrome-_text_html;pellix-pdf-Default';
const SEARCH = ['call', '--session', '-d', 'org.kde.KWin', '-o', '/WindowsRunner', '-m'];

/**
 * As in GNOME, a Wayland window that is already open comes forward only with the token of a click. But Plasma's search for windows
 * turns to what it has found.
 */
export async function raiseInPlasma(): Promise<void> {
  const { WAYLAND_DISPLAY, XDG_CURRENT_DESKTOP = '' } = process.env;
  if (!WAYLAND_DISPLAY || !XDG_CURRENT_DESKTOP.includes('KDE')) return;
  const { output } = await runProgram('gdbus', [...SEARCH, 'org.kde.krunner1.Match', WAYLAND_CLASS]);
  // First comes the id, which begins with what is done to the window: 0 turns to it, and 1 would close it.
  const [, id] = /^\(\[\('(0_[^']+)'/.exec(output) ?? [];
  if (id) await runProgram('gdbus', [...SEARCH, 'org.kde.krunner1.Run', id, '']);
}
