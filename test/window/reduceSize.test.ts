// Making a scan smaller in the real window.
import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { formatBytes } from '../../src/renderer/kit/formatBytes';
import { scannedPages } from '../support/fixtures/scannedPages';
import { temporaryFolder } from '../support/temporaryFolder';
import { button, drawnPage, putFile, runCommand, startForTest } from '../support/window/windowDriver';

test('a cancel changes nothing, and the saved file has the promised size', async () => {
  const file = putFile(temporaryFolder(), 'scan.pdf', await scannedPages(6, 240));
  const { size } = statSync(file);
  const { page } = await startForTest({ args: [file] });
  await drawnPage(page, 1).waitFor();
  await runCommand(page, 'Reduce file size');
  const dialog = page.getByRole('dialog');
  await button(dialog, 'Reduce file size').click();
  await button(dialog.getByRole('status'), 'Cancel').click();
  await dialog.getByText(`Current size: ${formatBytes(size)}`).waitFor();

  await button(dialog, 'Reduce file size').click();
  await dialog.getByText('6 of 6 images were compressed.').waitFor();
  const promised = await dialog.getByRole('definition').nth(1).textContent();
  await button(dialog, 'Done').click();
  await page.keyboard.press('Control+s');
  await page.getByText('Saved scan.pdf').waitFor();
  expect([formatBytes(statSync(file).size), statSync(file).size < size]).toEqual([promised, true]);
});
