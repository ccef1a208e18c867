// A page that hangs or traps its worker in the real window: the pages around it are shown all the same.
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { endlessPage, trappingPage, untouchablePage } from '../support/fixtures/hostilePages';
import { temporaryFolder } from '../support/temporaryFolder';
import { button, dragOver, openTool, putFile, runCommand, startForTest } from '../support/window/windowDriver';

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
  { how: 'traps at a mere look', file: untouchablePage },
  { how: 'hangs', file: endlessPage },
])('the pages around one that $how are drawn, and it is given up', async ({ how, file }) => {
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'hostile.pdf', file())] });

  for (const number of [1, 3]) await expect.poll(() => showsInk(page, number)).toBe(true);
  if (how === 'hangs') await page.evaluate('globalThis.__pellixGuardScale = 0.02');
  await page.locator('[data-page="2"]').getByText('This page is too complex to show').waitFor();

  // However low the page and its thumbnail are, the way out is not cut off.
  const buttonsInside = () =>
    page.locator('.page-not-shown').evaluateAll(notes =>
      notes.map(note => {
        const [room, button] = [note.getBoundingClientRect(), note.querySelector('button')!.getBoundingClientRect()];
        return button.top >= room.top && button.bottom <= room.bottom;
      }),
    );
  for (const zoom of ['fit-width', '1', '0.25']) {
    await page.getByLabel('Zoom', { exact: true }).selectOption(zoom);
    await expect.poll(buttonsInside).toEqual([true, true]);
  }
});

test('"Try again" tries the page in a worker of its own, and shows it when that goes well', async () => {
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'hostile.pdf', trappingPage())] });
  const tryAgain = button(page.locator('.page-box[data-page="2"]'), 'Try again');
  await expect.poll(() => showsInk(page, 3)).toBe(true);
  await tryAgain.waitFor();

  const ownWorker = page.workers().at(-1);
  await Promise.all([page.waitForEvent('worker'), tryAgain.press('Enter')]);
  await tryAgain.waitFor();
  await expect.poll(() => page.workers().map(worker => worker === ownWorker)).toEqual([true]);

  // As if the trap had been bad luck: from now on the workers run the first page when they are asked for the second.
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (message, transfer) {
      if (message.args?.pageId === 2) message = { ...message, args: { ...message.args, pageId: 1 } };
      postMessage.call(this, message, transfer as StructuredSerializeOptions);
    };
  });
  await tryAgain.press('Enter');
  await expect.poll(() => showsInk(page, 2)).toBe(true);
  expect(await button(page, 'Try again').count()).toBe(0);
});

test('redacting and erasing name the page that they had to leave out', async () => {
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'hostile.pdf', endlessPage())] });
  await expect.poll(() => showsInk(page, 3)).toBe(true);
  await page.evaluate('globalThis.__pellixGuardScale = 0.02');
  await page.locator('[data-page="2"]').getByText('This page is too complex to show').waitFor();
  await page.evaluate('globalThis.__pellixGuardScale = 1');

  const dialog = await openTool(page, 'Find and redact');
  await page.keyboard.type('Zoe\n');
  await dialog.getByText('No results for "Zoe" on the pages that could be searched.').waitFor();
  await dialog.getByText('Not searched: page 2, too complex to show.').waitFor();
  await page.keyboard.press('Escape');

  await runCommand(page, 'Remove logo or stamp');
  await dragOver(page, 1, [0.01, 0.1, 0.5, 0.9]);
  await page.getByLabel('Every page (3)').check();
  await button(page, 'Remove').click();
  await page.getByText('Removed from 2 pages. Undo brings it back.').waitFor();
  await page.getByText('left these as they were: page 2, too complex to show.').waitFor();
});
