import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { ChromiumWindow } from './ChromiumWindow';

afterEach(() => vi.unstubAllEnvs());

const ASKED = 'Match chrome-_text_html;pellix-pdf-Default\n';

test.each([
  { why: 'Plasma turns to it', calls: `${ASKED}Run 0_{a-1}\n` },
  { why: 'Plasma does not find it', found: '@a(sssida{sv}) []', calls: ASKED },
  { why: 'what Plasma found would be closed', found: "[('1_{a-1}', '0_{b-2}', '', 100, 0.8, {})]", calls: ASKED },
  { why: 'a dialog must stay in front of it', isCovered: true, calls: '' },
  { why: 'an X11 window comes by itself', display: '', calls: '' },
  { why: 'another desktop is not asked', desktop: 'GNOME', calls: '' },
])('the open window is to come forward: $why', async options => {
  const { found = `[('0_{a-1}', "it's.pdf", '', 100, 0.8, {})]`, isCovered = false, calls } = options;
  const { display = 'wayland-0', desktop = 'KDE' } = options;
  const folder = temporaryFolder();
  const log = join(folder, 'calls');
  writeFileSync(log, '');
  const script = `#!/bin/sh\necho "\${8#org.kde.krunner1.} $9" >> '${log}'\ncat <<'END'\n(${found},)\nEND`;
  writeFileSync(join(folder, 'gdbus'), script, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:/bin`).stubEnv('WAYLAND_DISPLAY', display).stubEnv('XDG_CURRENT_DESKTOP', desktop);

  const session = { on: () => {}, send: async () => ({ bounds: {} }) };
  const browser = { session, page: session, exited: Promise.resolve({ crashed: false }) };
  const window = new ChromiumWindow(browser as never, {} as never, {} as never);
  window.setCovered(isCovered);
  await window.show();
  expect(readFileSync(log, 'utf8')).toBe(calls);
});
