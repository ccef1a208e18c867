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
