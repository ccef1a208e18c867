// npm run shot -- [FILE…] OUT.png [--mode NAME] [--size WxH] [--theme light|dark]: a picture of the window, which is never shown.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import { startApplication } from '../support/startApplication';

const USAGE = 'Usage: npm run shot -- [FILE…] OUT.png [--mode NAME] [--size WxH] [--theme light|dark]';
const LOOK_EVERY_MS = 400;
const MOST_LOOKS = 50;

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    mode: { type: 'string' },
    size: { type: 'string', default: '1440x900' },
    theme: { type: 'string', default: 'light' },
  },
});
const files = positionals.map(path => resolve(path));
const output = files.pop();
const [width, height] = values.size.split('x').map(Number);
if (!output?.endsWith('.png') || !width || !height || !['light', 'dark'].includes(values.theme)) {
  console.error(USAGE);
  process.exit(1);
}

/** Pages are drawn in several steps: the picture is taken once it has stayed the same for three looks. */
async function settledPicture(page: Page): Promise<Buffer> {
  const pictures: Buffer[] = [];
  while (pictures.length < MOST_LOOKS) {
    await sleep(LOOK_EVERY_MS);
    pictures.push(await page.screenshot({ animations: 'disabled' }));
    if (pictures.length >= 3 && pictures.slice(-3).every(picture => picture.equals(pictures.at(-1)!))) break;
  }
  return pictures.at(-1)!;
}

const userData = mkdtempSync(join(tmpdir(), 'pellix-shot-'));
writeFileSync(join(userData, 'settings.json'), JSON.stringify({ theme: values.theme }));
const { page, stop } = await startApplication({ args: files, userData });
try {
  await page.setViewportSize({ width, height });
  await settledPicture(page);
  if (values.mode) await page.getByText(values.mode, { exact: true }).first().click();
  writeFileSync(output, await settledPicture(page));
} finally {
  await stop();
  rmSync(userData, { recursive: true, force: true });
}
