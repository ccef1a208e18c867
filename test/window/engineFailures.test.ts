// A document's worker dies in the real window, or the whole program: what the person sees, and what becomes of their work.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { UnsavedDocument } from '../../src/shared/files';
import { numberedPages, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import {
  button,
  copyOften,
  drawnPage,
  expectCurrentPage,
  killWorkers,
  putFile,
  recoverable,
  startForTest,
  turnPage,
} from '../support/window/windowDriver';

/** Too large for the window to keep a copy of its bytes: it shares those of the worker. */
const largeFile = () =>
  pdfOfPages([{ text: 'A' }, { text: 'B' }, { text: 'C' }], { objects: [stream(' '.repeat(17 * 2 ** 20))] });

/**
 * Goes to pages 1 to 3 in turn, waits until each is current and measures how it is drawn. A page
 * counts as turned when it is wider than tall, so this fits only upright pages given a quarter
 * turn: two turns of the same page would read as none. The document needs at least three pages.
 */
async function turnedPages(page: Page): Promise<number[]> {
  const turned = [];
  for (const number of [1, 2, 3]) {
    await page.getByLabel('Page number').fill(String(number));
    await expectCurrentPage(page, number);
    const { width, height } = (await drawnPage(page, number).boundingBox())!;
    if (width > height) turned.push(number);
  }
  return turned;
}

/** After a slow copy another one waits, which would hold the next change too. */
const endWaiting = (page: Page) =>
  page.evaluate(() => {
    // Browsers hand out timer ids as rising whole numbers, so a fresh timer has the highest one.
    // Counting down from it clears every timer still pending in the window, not just that of the
    // copy.
    for (let timer = Number(setTimeout(() => {})); timer > 0; timer--) clearTimeout(timer);
  });

/** Page 1 is turned in the file, page 2 in the recovery copy, and page 3 only in the worker. */
async function withWorkInThreePlaces(userData?: string) {
  const application = await startForTest({ args: [putFile(temporaryFolder(), 'atlas.pdf', largeFile())], userData });
  const { page } = application;
  await turnPage(page, 1);
  await page.keyboard.press('Control+s');
  // The save has to finish before page 2 is turned, or that turn could end up in the file too.
  await page.getByText('Saved atlas.pdf').waitFor();
  await turnPage(page, 2);
  await copyOften(page);
  // The copy must exist before the interval is raised, otherwise the turn of page 2 might be in no
  // copy at all.
  await expect.poll(() => recoverable(page)).toEqual(['atlas.pdf']);
  await button(page, 'Settings').click();
  await page.getByLabel('Recovery interval').selectOption('30 minutes');
  await button(page, 'Close dialog').click();
  // Comes after the new interval and before the last turn: a wait already begun under the short
  // interval could still copy page 3.
  await endWaiting(page);
  await turnPage(page, 3);
  return application;
}

test('unsaved changes and their undo steps outlive the worker, without a word', async () => {
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'lease.pdf', numberedPages(3))] });
  for (const number of [1, 3]) await turnPage(page, number);
  await killWorkers(page);
  await turnPage(page, 2);
  // The turns were made in the order 1, 3, 2, so two undos take back 2 and then 3. The second one
  // undoes a change from before the kill.
  for (const _ of [1, 2]) await page.keyboard.press('Control+z');
  await expect.poll(() => turnedPages(page)).toEqual([1]);
  expect(await page.locator('.toast').count()).toBe(0);
});

test('a large document outlives its worker as well, also after a save', async () => {
  const { page } = await withWorkInThreePlaces();
  await killWorkers(page);
  for (const _ of [1, 2]) await page.keyboard.press('Control+z');
  await expect.poll(() => turnedPages(page)).toEqual([1]);
  expect(await page.getByText('Please make that change again').count()).toBe(0);
});

test('what is left of a lost document outlives its tab, and is offered at the next start', async () => {
  const userData = temporaryFolder();
  const first = await withWorkInThreePlaces(userData);
  // Has to precede the kill, so that any attempt to start a replacement worker throws.
  await first.page.evaluate('Worker = class { constructor() { throw new Error("Out of memory") } }');
  await killWorkers(first.page);
  const notice = first.page.getByText('atlas.pdf could not be reopened. What Pellix PDF still holds of it is kept');
  // The pattern is anchored at the end: page 3 must be the last and only change listed, since page
  // 2 is in the recovery copy.
  expect(await notice.textContent()).toMatch(/ Not in it: Rotate page 3\.$/);
  // Pages that fail from now on leave the notice where it is.
  await button(first.page, 'Zoom out').click();
  await first.page.getByText('This page could not be shown').first().waitFor();
  expect(await first.page.getByText('Close it and open it again.').count()).toBe(0);
  await first.closeWindow();
  await button(first.page, "Don't save").click();
  // The second start uses the same folder, so the first program must be gone by then.
  await first.ended;

  const { page } = await startForTest({ userData });
  await button(page, 'Restore').click();
  await page.getByText('Restored atlas.pdf.').waitFor();
  expect(await turnedPages(page)).toEqual([1, 2]);
});

test('after a kill the next start tells what the recovery copies lack, and after a plain end it tells nothing', async () => {
  const userData = temporaryFolder();
  // Reads the file anew at each call, so it can be polled and still works once the program has
  // ended.
  const unsavedRevisions = () =>
    (JSON.parse(readFileSync(join(userData, 'unsaved.json'), 'utf8')) as UnsavedDocument[]).map(({ revision }) => revision);
  const first = await withWorkInThreePlaces(userData);
  first.system.dialogs.answers.open.push([putFile(temporaryFolder(), 'lease.pdf', numberedPages(1))]);
  await first.page.keyboard.press('Control+o');
  await first.page.getByRole('tab', { name: 'lease.pdf', selected: true }).waitFor();
  await turnPage(first.page, 1);
  // Three turns in atlas.pdf, with the save not setting the number back, and one in lease.pdf.
  // Both must be on disk before the kill, as SIGKILL leaves a process no chance to write anything
  // more.
  await expect.poll(unsavedRevisions).toEqual([3, 1]);
  await first.stop('SIGKILL');

  const second = await startForTest({ userData });
  const notices = second.page.getByRole('dialog').getByRole('status');
  await expect
    .poll(() => notices.allInnerTexts())
    .toEqual([
      'The last changes to atlas.pdf are lost: no save and no snapshot holds them.',
      'The unsaved changes to lease.pdf are lost: there is no snapshot of them.',
    ]);
  await button(second.page, 'Restore').click();
  await second.page.getByText('Restored atlas.pdf.').waitFor();
  expect(await turnedPages(second.page)).toEqual([1, 2]);
  await second.closeWindow();
  await button(second.page, "Don't save").click();
  await second.ended;
  expect(unsavedRevisions()).toEqual([]);
});
