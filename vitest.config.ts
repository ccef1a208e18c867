import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

// What the tests would otherwise take from whoever runs them. Their threads and programs inherit it.
for (const name of Object.keys(process.env))
  if (/^(LANGUAGE|LC_\w+|PELLIX_(?!(CHROMIUM|SEEDS)$)\w+)$/.test(name)) delete process.env[name];
Object.assign(process.env, {
  LANG: 'C.UTF-8',
  TZ: 'UTC',
  FONTCONFIG_FILE: fileURLToPath(new URL('test/support/fonts.conf', import.meta.url)),
});

export default defineConfig({
  test: {
    // Threads and the real window run what is built.
    globalSetup: ['scripts/build.mjs', 'test/support/reachableFolder.ts'],
    include: ['{src,test}/**/*.test.{ts,tsx}'],
    // Many tests start a browser or an engine thread of their own, so the limits are generous and the workers few.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    maxWorkers: 4,
    // Newer versions of Node have a localStorage of their own, which hides that of the window in the tests.
    execArgv: process.allowedNodeEnvironmentFlags.has('--experimental-webstorage') ? ['--no-experimental-webstorage'] : [],
    // Chromium itself crashes once in thousands of starts.
    retry: { count: 1, condition: /Target crashed/ },
    expect: { poll: { timeout: 20_000 } },
  },
});
