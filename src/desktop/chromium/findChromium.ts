// Finds the installed Chromium, and a place for its profile.
import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

/** Debian's /usr/bin/chromium is a script that adds switches and keys of its own; the program lies behind it. */
const BEHIND_DEBIANS_SCRIPT = '/usr/lib/chromium/chromium';

const SNAP_FOLDER = 'snap/chromium/common';

export function findChromium(): string {
  const program = preferred();
  if (!program)
    throw new Error('Chromium was not found. Install the package "chromium", or name its program in PELLIX_CHROMIUM.');
  return program;
}

function preferred(): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const onPath = NAMES.flatMap(name => folders.map(folder => join(folder, name)));
  const installed = [BEHIND_DEBIANS_SCRIPT, ...onPath].filter(program => existsSync(program));
  return process.env.PELLIX_CHROMIUM || (installed.find(program => !isSnap(program)) ?? installed[0]);
}

/** Ubuntu's Chromium is one: a link to "snap", or a small script that calls that link. It can't reach hidden folders, nor /tmp. */
export function isSnap(program: string): boolean {
  if (!existsSync(program)) return false;
  const file = realpathSync(program);
  return basename(file) === 'snap' || (statSync(file).size < 10_000 && readFileSync(file, 'utf8').includes('/snap/bin/'));
}

/** Where a snap can write, and reads what others have written. Undefined for a browser that reaches all folders. */
export function snapFolder(): string | undefined {
  return isSnap(preferred() ?? '') ? join(homedir(), SNAP_FOLDER) : undefined;
}

export function profileFolder(userData: string): string {
  const folder = snapFolder();
  // The tests' data lies there already, though not always under the same home.
  return folder && !userData.includes(SNAP_FOLDER) ? join(folder, userData) : join(userData, 'browser');
}
