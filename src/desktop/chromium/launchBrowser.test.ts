import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { windowOptions } from '../../main/window/windowOptions';
import { launchBrowser } from './launchBrowser';

afterEach(() => vi.unstubAllEnvs());

test.each([
  { says: 'ERROR: No usable sandbox! You can try using --no-sandbox.', told: /^Chromium cannot .* "chromium-sandbox"/ },
  { says: 'ERROR: Missing X server', told: /^No screen was found/ },
  { says: 'Something new', told: /^Chromium ended before its window came. Something new$/ },
])('a browser that ends with "$says" is explained', async ({ says, told }) => {
  const profile = temporaryFolder();
  const program = join(profile, 'chromium');
  writeFileSync(program, `#!/bin/sh\necho '${says}' >&2\nexit 1\n`, { mode: 0o755 });
  vi.stubEnv('PELLIX_CHROMIUM', program);
  const window = windowOptions('linux', { show: true });
  await expect(launchBrowser({ profile, window, switches: [], preferences: {} })).rejects.toThrow(told);
});

test('in a Wayland session of GNOME, the browser is told to show an X11 window, and not from which click it comes', async () => {
  const profile = temporaryFolder();
  const scripts = {
    chromium: 'echo "$@" "click:$DESKTOP_STARTUP_ID$XDG_ACTIVATION_TOKEN" >&2; exit 1',
    xprop: '',
    gdbus: `echo '[(0, 0, 1.0, uint32 0, true, ['`,
  };
  for (const [name, script] of Object.entries(scripts)) {
    writeFileSync(join(profile, name), `#!/bin/sh\n${script}`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', profile).stubEnv('PELLIX_CHROMIUM', join(profile, 'chromium'));
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0').stubEnv('XDG_CURRENT_DESKTOP', 'GNOME');
  vi.stubEnv('DESKTOP_STARTUP_ID', 'files_TIME1').stubEnv('XDG_ACTIVATION_TOKEN', 'files_TIME1');
  const window = windowOptions('linux', { show: true });
  await expect(launchBrowser({ profile, window, switches: [], preferences: {} })).rejects.toThrow(/--ozone-platform=x11 click:$/);
});
