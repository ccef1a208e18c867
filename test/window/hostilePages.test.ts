// A page that hangs or traps its worker in the real window: the pages around it are shown all the same.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { endlessPage, trappingPage } from '../support/hostilePages';
import { startApplication } from '../support/startApplication';
import { temporaryFolder } from '../support/temporaryFolder';

function showsInk(page: Page, number: number): Promise<boolean> {
  return page.locator(`[data-page="${number}"] canvas`).evaluateAll((pictures: HTMLCanvasElement[]) =>
    pictures.some(picture => {
      if (!picture.width) return false;
      const copy = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
      copy.drawImage(picture, 0, 0);
      const { data } = copy.getImageData(0, 0, picture.width, picture.height);
      return data.some((red, at) => at % 4 === 0 && red < 100 && data[at + 3] === 255);
    }),
  );
}

test.each([
  { how: 'traps', file: trappingPage },
  { how: 'hangs', file: endlessPage },
])('the pages around one that $how are drawn, and it is given up', async ({ how, file }) => {
  const path = join(temporaryFolder(), 'hostile.pdf');
  writeFileSync(path, file());
  const { page, stop } = await startApplication({ args: [path] });
  onTestFinished(() => stop());

  for (const number of [1, 3]) await expect.poll(() => showsInk(page, number)).toBe(true);
  if (how === 'hangs') await page.evaluate('globalThis.__pellixGuardScale = 0.02');
  await page.locator('[data-page="2"]').getByText('This page is too complex to show').waitFor();
});
