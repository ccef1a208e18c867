// Whether the browser should show an X11 window, where a Wayland session offers both.
import { runProgram } from './runProgram';

const DISPLAYS = 'org.gnome.Mutter.DisplayConfig';
const STATE = ['call', '--session', '-d', DISPLAYS, '-o', '/org/gnome/Mutter/DisplayConfig', '-m', `${DISPLAYS}.GetCurrentState`];
const X11 = 'org.gnome.Mutter.X11';
const GET = 'org.freedesktop.DBus.Properties.Get';
const X11_SCALE = ['call', '--session', '-d', X11, '-o', '/org/gnome/Mutter/X11', '-m', GET, X11, 'UiScalingFactor'];
const ANSWER_LIMIT_MS = 3000;

/**
 * GNOME lets a Wayland window come forward only with the token of a click, and Chromium accepts none for a window that is already
 * open. The frame is Chromium's own there, too, without edges to resize it by. An X11 window needs no token, has GNOME's frame, and
 * looks the same on most screens.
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
  if (scales.length === 0) return false;
  // In the second layout X11 windows scale themselves, to one size for all screens.
  if (displays.output.includes("'layout-mode': <uint32 2>")) return scales.every(scale => scale === scales[0]);
  // In the first GNOME scales the windows. Versions before 47, which still name a scale here, enlarge X11 ones, and they blur.
  if (scales.every(scale => scale === 1)) return true;
  if (displays.output.includes('legacy-ui-scaling-factor')) return false;
  // Newer ones can have them drawn large enough, and tell at what scale a moment after the X server has started.
  await runProgram('gdbus', ['wait', '--session', '--timeout', '1', X11], limit);
  const drawnAt = await runProgram('gdbus', X11_SCALE, limit);
  return scales.every(scale => scale <= Number(/<(\d+)>/.exec(drawnAt.output)?.[1]));
}
