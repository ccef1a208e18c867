// Finds the installed Chromium.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

/** Debian's /usr/bin/chromium is a script that adds switches and keys of its own; the program lies behind it. */
const BEHIND_DEBIANS_SCRIPT = '/usr/lib/chromium/chromium';

export function findChromium(): string {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const onPath = NAMES.flatMap(name => folders.map(folder => join(folder, name)));
  const program = process.env.PELLIX_CHROMIUM || [BEHIND_DEBIANS_SCRIPT, ...onPath].find(existsSync);
  if (!program)
    throw new Error('Chromium was not found. Install the package "chromium", or name its program in PELLIX_CHROMIUM.');
  return program;
}
