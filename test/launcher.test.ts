// The desktop entry that lets a file manager hand us files.
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { browserSwitches } from '../src/desktop/chromium/browserSwitches';
import { WAYLAND_CLASS } from '../src/desktop/linux/raiseInPlasma';
import { programFolder } from '../src/main/programFolder';
import { windowOptions } from '../src/main/window/windowOptions';
import { temporaryFolder } from './support/temporaryFolder';

test('the entry names the start and our window, sets no default, and is taken away again', () => {
  const folder = temporaryFolder();
  const env = { ...process.env, XDG_DATA_HOME: folder, XDG_CONFIG_HOME: folder, XDG_CURRENT_DESKTOP: '', PATH: '' };
  const run = (...args: string[]) =>
    execFileSync(process.execPath, [join(programFolder, 'scripts/launcher.mjs'), ...args], { env });
  const files = () => readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.includes('.'));

  run();
  expect(files().sort()).toEqual(['applications/pellix-pdf.desktop', 'icons/hicolor/scalable/apps/pellix-pdf.svg']);
  const entry = readFileSync(join(folder, 'applications/pellix-pdf.desktop'), 'utf8');
  expect(entry).toMatch(/^Exec=".+" ".+\/scripts\/start\.mjs" %F$/m);
  const window = windowOptions('linux', { show: true });
  const switches = browserSwitches({ profile: folder, window, switches: [], preferences: {} });
  expect(switches).toContain('--class=pellix-pdf'); // under X11, by the entry's file name
  const { pathname } = new URL(switches.find(one => one.startsWith('--app='))!.slice('--app='.length));
  expect(WAYLAND_CLASS).toBe(`chrome-_${pathname.replace('/', '_')}-Default`);
  expect(entry).toContain(`\nStartupWMClass=${WAYLAND_CLASS}\n`);
  writeFileSync(join(folder, 'applications/chromium_chromium.pellix-pdf.desktop'), ''); // of a browser that has gone
  run('--remove');
  expect(files()).toEqual([]);
});
