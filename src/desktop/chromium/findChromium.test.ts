import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { profileFolder } from './findChromium';

afterEach(() => vi.unstubAllEnvs());

test.each([
  { browser: 'a program', name: 'chromium', script: 'exec /opt/google/chrome/chrome "$@"', profile: '/data/browser' },
  { browser: 'a snap', name: 'snap', script: '', profile: 'snap/chromium/common/data' },
  {
    browser: 'a script that calls a snap',
    name: 'chromium',
    script: 'exec /snap/bin/chromium "$@"',
    profile: 'snap/chromium/common/data',
  },
])('the profile lies where $browser can write', ({ name, script, profile }) => {
  const home = temporaryFolder();
  writeFileSync(join(home, name), `#!/bin/sh\n${script}\n`);
  symlinkSync(name, join(home, 'chromium-browser'));
  vi.stubEnv('HOME', home);
  vi.stubEnv('PELLIX_CHROMIUM', join(home, 'chromium-browser'));
  expect(profileFolder('/data')).toBe(profile.startsWith('/') ? profile : join(home, profile));
});
