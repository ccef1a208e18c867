// A turned scan is signed in the real window, and another reader finds every item where it was put.
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import { pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import { commentsIn, firstPagePixels, greyPng, near } from '../support/window/placedItems';
import { ToolWindow, type Place } from '../support/window/ToolWindow';
import { button, putFile, runCommand } from '../support/window/windowDriver';

await startMuPDFInNode();

/** Shown 600 by 800, with a signature field from 300, 700 to 500, 740. */
function turnedScan(): Uint8Array {
  const field = `${pageObject(1)} 0 R`;
  return pdfOfPages([{ size: [800, 600], entries: `/Rotate 90/Annots[${field}]` }], {
    catalog: `/AcroForm<</Fields[${field}]>>`,
    objects: ['<</Type/Annot/Subtype/Widget/FT/Sig/T(signature)/F 4/Rect[700 300 740 500]>>'],
  });
}

const tool = (page: Page, title: string) => button(page.getByRole('toolbar', { name: 'Fill & Sign tools' }), title);

/** Answers once the item lies there and is selected. */
async function placeAt(window: ToolWindow, place: Place): Promise<void> {
  await window.page.locator('.toolbar[aria-label="Fill & Sign tools"] > [aria-pressed="true"]').waitFor();
  await window.click(place);
  await window.page.locator('.annot-frame').waitFor();
}

test('signatures are typed, drawn and imported, placed with a date, a tick and text, and are there after a restart', async () => {
  const options = { userData: temporaryFolder(), env: { PELLIX_ALLOW_BASIC_TEXT_KEYRING: '1' } };
  const window = await new ToolWindow(600).start('Fill & Sign', turnedScan(), options);
  const { page } = window;

  await tool(page, 'Sign').click();
  const name = page.getByRole('textbox', { name: 'Your name' });
  await name.fill('李');
  await button(page, 'Use').click();
  await page.getByText('No font on this computer has the letter “李”.').waitFor();
  await name.fill('Ada Lovelace');
  await button(page, 'Use').click();
  await placeAt(window, [150, 100]);

  await tool(page, 'Initials').click();
  await page.getByRole('tab', { name: 'Draw' }).click();
  const pad = (await page.getByLabel('Signature drawing area').boundingBox())!;
  await page.mouse.move(pad.x + 100, pad.y + 40);
  await page.mouse.down();
  await page.mouse.move(pad.x + 200, pad.y + 140, { steps: 5 });
  await page.mouse.up();
  await page.getByLabel('Save initials for next time').uncheck();
  await button(page, 'Use').click();
  await placeAt(window, [150, 200]);

  await tool(page, 'Initials').click();
  await button(page, 'Use Drawn initials').waitFor();
  await button(page, 'Cancel').click();
  await tool(page, 'Add date').click();
  await placeAt(window, [100, 300]);
  await tool(page, 'Tick').click();
  await page.mouse.dblclick(...(await window.inWindow([100, 400])));
  await expect.poll(() => page.locator('[data-annot-type="Ink"]').count()).toBe(1);
  // When the engine was quicker than the second click, that has taken the selection away.
  await window.click([98.5, 404]);
  await page.locator('.annot-frame').waitFor();
  await window.drag([98.5, 404], [108.5, 404]);
  await tool(page, 'Cross').click();
  await page.keyboard.press('Escape');
  await tool(page, 'Add text').click();
  await window.click([100, 500]);
  await page.getByLabel('New text').fill('Read and agreed');
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('[data-annot-type="FreeText"]').count()).toBe(2);

  await button(page, 'Sign here').click();
  await button(page, 'New signature').click();
  await page.getByRole('tab', { name: 'Image' }).click();
  window.system.dialogs.answers.open.push([putFile(window.folder, 'scan.png', greyPng())]);
  await button(page, 'Choose picture').click();
  await button(page, 'Use').click();
  const pictures = () => page.locator('[data-annot-type="Stamp"]').count();
  await expect.poll(pictures).toBe(3);
  await page.keyboard.press('Control+z');
  await expect.poll(pictures).toBe(2);
  await button(page, 'Sign here').click();
  await button(page, 'Use Picture signature').click();
  await expect.poll(pictures).toBe(3);

  const signed = await window.save();
  expect(await commentsIn(signed)).toMatchObject([
    { type: 'Stamp', text: 'Signature', box: near([70, 83, 230, 117], 10) },
    { type: 'Stamp', text: 'Initials', box: near([133, 183, 167, 217]) },
    { type: 'FreeText', text: expect.stringMatching(/^\d\d\/\d\d\/\d{4}$/), box: near([100, 287, 174, 313]) },
    { type: 'Ink', box: near([105, 395, 116, 404], 9) },
    { type: 'FreeText', text: 'Read and agreed' },
    { type: 'Stamp', text: 'Signature', box: near([364, 702, 436, 738]) },
  ]);
  const inField = 3 * (720 * 600 + 400);
  expect([...firstPagePixels(signed).subarray(inField, inField + 3)]).toEqual([0x40, 0x40, 0x40]);

  await tool(page, 'Flatten signatures and text').click();
  await button(page, 'Continue').click();
  await page.getByText('6 items flattened into the page.').waitFor();
  const flattened = await window.save();
  expect(await commentsIn(flattened)).toEqual([]);
  expect(firstPagePixels(flattened)[inField]).toBe(0x40);

  await window.application.stop();
  const { page: later } = await new ToolWindow(600).start('Fill & Sign', turnedScan(), options);
  await tool(later, 'Initials').click();
  await later.getByRole('dialog', { name: 'Create initials' }).waitFor();
  await button(later, 'Cancel').click();
  await tool(later, 'Sign').click();
  await button(later, 'Delete Picture signature').click();
  await button(later, 'Use Picture signature').waitFor({ state: 'detached' });
  await button(later, 'Use Ada Lovelace').click();
  await later.locator('[title="Sign"][aria-pressed="true"]').waitFor();
});

test('a tool chosen in the command list is lit only once a click on the page counts', async () => {
  const { page } = await new ToolWindow(600).open(turnedScan());
  const isReadyWhenLit = page.evaluate(
    () =>
      new Promise(resolve => {
        const watcher = new MutationObserver(() => {
          if (!document.querySelector('[title="Tick"][aria-pressed="true"]')) return;
          watcher.disconnect();
          requestAnimationFrame(() => resolve(document.querySelector('.annot-layer') !== null));
        });
        watcher.observe(document.body, { subtree: true, childList: true, attributes: true });
      }),
  );
  await runCommand(page, 'Tick');
  expect(await isReadyWhenLit).toBe(true);
});
