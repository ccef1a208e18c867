// Takes a picture of the window, which is never shown.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startApplication } from '../support/window/startApplication';

const LOOK_EVERY_MS = 400;
const MOST_LOOKS = 50;

export interface Scene {
  files: string[];
  width: number;
  height: number;
  mode?: string;
  settings?: object;
  /** What is done in the mode before the picture is taken. */
  act?(page: Page): Promise<unknown>;
}

export async function pictureOfWindow({ files, width, height, mode, settings = {}, act }: Scene): Promise<Buffer> {
  const userData = mkdtempSync(join(tmpdir(), 'pellix-shot-'));
  writeFileSync(join(userData, 'settings.json'), JSON.stringify(settings));
  const { page, stop } = await startApplication({ args: files, userData, env: { PELLIX_TEST_PACKAGED: '1' } });
  try {
    await page.setViewportSize({ width, height });
    if (mode) {
      await settledPicture(page);
      await page.getByText(mode, { exact: true }).first().click();
    }
    if (act) await settledPicture(page).then(() => act(page));
    return await settledPicture(page);
  } finally {
    await stop();
    rmSync(userData, { recursive: true, force: true });
  }
}

/** Pages are drawn in several steps: the picture is taken once it has stayed the same for three looks. */
async function settledPicture(page: Page): Promise<Buffer> {
  await page.getByText('Opening…').waitFor({ state: 'hidden' });
  const pictures: Buffer[] = [];
  while (pictures.length < MOST_LOOKS) {
    await sleep(LOOK_EVERY_MS);
    pictures.push(await page.screenshot({ animations: 'disabled' }));
    if (pictures.length >= 3 && pictures.slice(-3).every(picture => picture.equals(pictures.at(-1)!))) break;
  }
  return pictures.at(-1)!;
}
