// Vitest calls this before the tests, which inherit the folder for temporary files.
import { mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { snapFolder } from '../../src/desktop/chromium/findChromium';

/** Ubuntu's Chromium reaches no temporary files but those in a folder of its own. */
export function setup(): void {
  process.env.TMPDIR = snapFolder() ?? tmpdir();
  mkdirSync(tmpdir(), { recursive: true });
}
