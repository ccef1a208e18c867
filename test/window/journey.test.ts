// One contract through all the tools, each working on what the one before has left.
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startMuPDFInNode } from '../../src/mupdf/node';
import type { Bridge } from '../../src/shared/requests';
import { pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import { commentsIn } from '../support/window/placedItems';
import { ToolWindow, type Place } from '../support/window/ToolWindow';
import { answerPrompt, button, drawnPage, killWorkers, putFile, runCommand, startForTest } from '../support/window/windowDriver';

declare const pellix: Bridge;

await startMuPDFInNode();

const WHOLE_JOURNEY_MS = 240_000;
const DATE: Place = [150, 136];
const BOX: Place = [70, 300];

function contract(): Uint8Array {
  const field = `${pageObject(1)} 0 R`;
  const content = 'BT /F1 14 Tf 60 660 Td (Signed on 12 March 2024) Tj 0 -80 Td (Witness: Ada Byron) Tj ET';
  return pdfOfPages([{ content, size: [600, 800], entries: `/Annots[${field}]` }], {
    catalog: `/AcroForm<</Fields[${field}]>>`,
    objects: ['<</Type/Annot/Subtype/Widget/FT/Tx/T(Town)/F 4/DA(/Helv 12 Tf 0 g)/Rect[60 400 260 424]>>'],
  });
}

const wordsOf = async (bytes: Uint8Array, password?: string) =>
  (await textsInSecondReader(bytes, password))[0]!.replace(/\s+/g, ' ').trim();
const editorOf = (page: Page) => page.locator('[aria-label="Paragraph text"]:focus');
const tool = (page: Page, title: string) => button(page.getByRole('toolbar'), title);

async function mode(window: ToolWindow, name: string): Promise<void> {
  await button(window.page, name).click();
  await window.sharp();
}

async function goOnTyping(window: ToolWindow, place: Place, keys: string): Promise<void> {
  await window.click(place);
  await editorOf(window.page).waitFor();
  await window.page.keyboard.press('End');
  await window.page.keyboard.type(keys);
}

async function applyText({ page }: ToolWindow): Promise<void> {
  await page.keyboard.press('Control+Enter');
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
}

async function header(page: Page, text: string, action: 'Add' | 'Update'): Promise<void> {
  await runCommand(page, 'Header and footer');
  const dialog = page.getByRole('dialog');
  await button(dialog, action).waitFor();
  await dialog.getByLabel('Footer centre').fill(text);
  await button(dialog, action).click();
  await dialog.waitFor({ state: 'detached' });
}

test(
  'a contract is corrected, stamped, commented, filled in, signed, redacted and protected, and can be edited again',
  async () => {
    const window = await new ToolWindow(600).start('Edit', contract());
    const { page, system, path } = window;
    let steps = 0;
    const step = async (work: () => Promise<unknown>, count = 1) => void ((steps += count), await work());

    await step(() => goOnTyping(window, DATE, '5').then(() => applyText(window)));
    await step(async () => {
      await button(page, 'Add text').click();
      await window.click(BOX);
      await editorOf(page).waitFor();
      await page.keyboard.type('Clause nine');
      await applyText(window);
    });
    await step(() => header(page, 'Lease {page}', 'Add'));
    await killWorkers(page);

    await mode(window, 'Comment');
    await step(async () => {
      await tool(page, 'Sticky note').click();
      await page.mouse.dblclick(...(await window.inWindow([400, 300])));
      await page.getByLabel('Note text').fill('Agreed');
      await page.keyboard.press('Escape');
    }, 2);
    await mode(window, 'Fill & Sign');
    await step(() => page.getByRole('textbox', { name: 'Town' }).fill('Łódź'));
    await step(async () => {
      await tool(page, 'Sign').click();
      await page.getByRole('textbox', { name: 'Your name' }).fill('Tenant');
      await button(page, 'Use').dblclick();
      await page.getByRole('toolbar').locator('[aria-pressed="true"]').first().waitFor();
      await page.getByRole('dialog').waitFor({ state: 'detached' });
      await window.click([300, 600]);
      await page.locator('.annot-frame').waitFor();
    });
    const signed = await window.save();
    expect(await commentsIn(signed)).toMatchObject([{ type: 'Text', text: 'Agreed' }, { type: 'Stamp' }]);

    await window.page.locator('.viewer').focus();
    for (let undone = 0; undone < steps; undone++) await page.keyboard.press('Control+z');
    const undone = await window.save();
    expect([await wordsOf(undone), await commentsIn(undone)]).toEqual([await wordsOf(contract()), []]);
    for (let redone = 0; redone < steps; redone++) await page.keyboard.press('Control+Shift+z');
    const redone = await window.save();
    expect([await wordsOf(redone), await commentsIn(redone)]).toEqual([await wordsOf(signed), await commentsIn(signed)]);

    await runCommand(page, 'Find and redact');
    await page.getByLabel('Text to find').fill('Ada Byron');
    await page.keyboard.press('Enter');
    await button(page, 'Mark and apply').click();
    await button(page, 'Apply 1 redaction').click();
    await page.getByText('Redacted 1 area on 1 page.').waitFor();
    await runCommand(page, 'Add password');
    for (const name of ['Password', 'Confirm password']) await page.getByPlaceholder(name, { exact: true }).fill('secret');
    await page.keyboard.press('Enter');
    await page.getByText('Password added.').waitFor();

    await page.getByRole('tab', { name: 'document.pdf' }).getByRole('button').click();
    system.dialogs.answers.open.push([path]);
    await page.keyboard.press('Control+o');
    await answerPrompt(page, 'Enter document password', 'secret');
    await drawnPage(page, 1).waitFor();
    await mode(window, 'Edit');
    await goOnTyping(window, [BOX[0] + 20, BOX[1] + 4], ' holds');
    await applyText(window);
    await header(page, 'Final {page}', 'Update');
    await page.keyboard.press('Control+s');
    await button(page, 'Keep protection').click();
    await answerPrompt(page, 'Current password', 'secret');
    await page.getByText('All changes saved').waitFor();

    const final = readFileSync(path);
    const words = await wordsOf(final, 'secret');
    for (const kept of ['12 March 20245', 'Witness:', 'Clause nine holds', 'Final 1']) expect(words).toContain(kept);
    expect(words).not.toMatch(/Byron|Lease/);
    const fields = await withSecondReader(final, document => document.getFieldObjects(), 'secret');
    expect(fields).toMatchObject({ Town: [{ value: 'Łódź' }] });
  },
  WHOLE_JOURNEY_MS,
);

test('text that is being typed stays with its document, through a switch of tabs and the end of the program', async () => {
  const userData = temporaryFolder();
  const window = await new ToolWindow(600).start('Edit', contract(), { userData });
  const { page, system } = window;
  system.dialogs.answers.open.push([putFile(window.folder, 'twin.pdf', contract())]);
  await page.keyboard.press('Control+o');
  await page.getByRole('tab', { name: 'twin.pdf', selected: true }).waitFor();
  await window.zoom('fit-page');
  await goOnTyping(window, DATE, ' in twin');
  await page.getByRole('tab', { name: 'document.pdf' }).click();
  await page.getByRole('tab', { name: 'document.pdf', selected: true }).waitFor();
  await window.sharp();
  await goOnTyping(window, DATE, ' at noon');
  await window.application.stop();

  const next = await startForTest({ userData });
  const restored = await next.page.evaluate(async () => {
    const { recovery } = pellix;
    return Promise.all(
      (await recovery.list()).map(async ({ id, name }) => ({ name, bytes: [...new Uint8Array(await recovery.read(id))] })),
    );
  });
  const texts = Object.fromEntries(
    await Promise.all(restored.map(async ({ name, bytes }) => [name, await wordsOf(Uint8Array.from(bytes))])),
  );
  expect(texts).toEqual({
    'document.pdf': expect.stringMatching(/2024 at noon/),
    'twin.pdf': expect.stringMatching(/2024 in twin/),
  });
});
