// Whether the browser should show an X11 window, where a Wayland session offers both.
import { runProgram } from './runProgram';

const DISPLAYS = 'org.gnome.Mutter.DisplayConfig';
const STATE = ['call', '--session', '-d', DISPLAYS, '-o', '/org/gnome/Mutter/DisplayConfig', '-m', `${DISPLAYS}.GetCurrentState`];
const ANSWER_LIMIT_MS = 3000;

/**
 * GNOME lets a Wayland window come forward only with the token of a click, and Chromium accepts none for a window that is already
 * open. An X11 window needs none, and looks the same on most screens.
 */
export async function prefersX11(): Promise<boolean> {
  const { WAYLAND_DISPLAY, XDG_CURRENT_DESKTOP = '' } = process.env;
  if (!WAYLAND_DISPLAY || !XDG_CURRENT_DESKTOP.includes('GNOME')) return false;
  const limit = { signal: AbortSignal.timeout(ANSWER_LIMIT_MS) };
  const asked = [runProgram('xprop', ['-root', '_NET_SUPPORTED'], limit), runProgram('gdbus', STATE, limit)];
  const [server, displays] = await Promise.all(asked).catch(() => []);
  if (!displays || server?.code !== 0) return false;
  // Of each screen: place, scale, rotation, whether it is the main one.
  const screens = displays.output.matchAll(/\(-?\d+, -?\d+, ([\d.]+), (?:uint32 )?\d, (?:true|false), \[/g);
  const scales = [...screens].map(([, scale]) => Number(scale));
  // In the second layout X11 windows scale themselves, to one size for all screens. In the first GNOME enlarges them, and they blur.
  const itsOwn = displays.output.includes("'layout-mode': <uint32 2>") ? scales[0] : 1;
  return scales.length > 0 && scales.every(scale => scale === itsOwn);
}
