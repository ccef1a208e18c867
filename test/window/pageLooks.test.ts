// Cropping, resizing, labelling and stamping pages in the real window, judged in the saved file.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { pngOf } from '../support/fixtures/objectFixture';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { textPieces, textsInSecondReader, withSecondReader } from '../support/secondReader';
import { ToolWindow } from '../support/window/ToolWindow';
import { button, openTool, putFile, tabNames } from '../support/window/windowDriver';

const ARABIC = 'تقرير';

async function finish(dialog: Locator, action: string, toast: string): Promise<void> {
  await button(dialog, action).click();
  await dialog.page().getByText(toast).waitFor();
  await dialog.waitFor({ state: 'detached' });
}

/** As shown, in whole points. */
function sizesIn(bytes: Uint8Array): Promise<number[][]> {
  return withSecondReader(bytes, async document => {
    const pages = await Promise.all(Array.from({ length: document.numPages }, (_, index) => document.getPage(index + 1)));
    return pages.map(page => page.getViewport({ scale: 1 })).map(({ width, height }) => [Math.round(width), Math.round(height)]);
  });
}

/** The colour that the preview has at a place given as shares of its size; none before its first picture. */
function previewColor(dialog: Locator, x: number, y: number): Promise<number[]> {
  return dialog.getByRole('img', { name: 'Preview of page' }).evaluate(
    (canvas: HTMLCanvasElement, { x, y }) => [
      ...canvas
        .getContext('2d')!
        .getImageData(x * canvas.width, y * canvas.height, 1, 1)
        .data.slice(0, 3),
    ],
    { x, y },
  );
}

test('white margins go, blank pages are deleted, and the rest become labelled A4 pages, four to a sheet', async () => {
  const block = (text: string) => ({ content: `100 200 200 300 re f BT 1 g /F1 18 Tf 120 400 Td (${text}) Tj ET` });
  const turned = { ...block('Turned'), entries: '/Rotate 90' };
  const tool = await new ToolWindow(595).open(
    pdfOfPages([block('One'), {}, turned, block('Three'), {}, block('Four'), block('Five')]),
  );
  const { page } = tool;

  let dialog = await openTool(page, 'Crop pages');
  expect(await button(dialog, 'Crop').isDisabled()).toBe(true);
  await button(dialog, 'Link margins').click();
  await dialog.getByRole('spinbutton', { name: 'Left' }).fill('10');
  await dialog.getByText('Page 1 · 189.9 × 277 mm after cropping').waitFor();
  await dialog.getByRole('spinbutton', { name: 'Top' }).fill('104');
  await dialog.getByText('The margins leave no page. Make them smaller.').waitFor();
  await dialog.getByLabel('Units').selectOption('pt');
  await dialog.getByRole('radio', { name: 'Current page' }).check();
  await button(dialog, 'Remove white margins').click();
  await dialog.getByText('Margins found for each page separately.').waitFor();
  await dialog.getByRole('radio', { name: 'All pages' }).check();
  await page.getByText('2 pages looked empty and will not be cropped.').waitFor();
  const promised = (await dialog.getByText('after cropping').innerText())
    .match(/(\d+) × (\d+)/)!
    .slice(1)
    .map(Number);
  await finish(dialog, 'Crop', 'Cropped 5 pages.');
  expect((await sizesIn(await tool.save())).slice(0, 2)).toEqual([promised, [595, 842]]);
  expect(promised.map(length => Math.floor(length / 10))).toEqual([21, 31]);

  dialog = await openTool(page, 'Find blank pages');
  await dialog.getByText('2 candidates').waitFor();
  await dialog.getByLabel('Page 5').uncheck();
  await button(dialog, 'Delete 1 page').waitFor();
  await button(dialog, 'Search again').click();
  await finish(dialog, 'Delete 2 pages', 'Deleted 2 blank pages.');

  dialog = await openTool(page, 'Page size');
  expect(await dialog.getByLabel('Units').inputValue()).toBe('pt');
  await finish(dialog, 'Apply', 'Changed the size of 5 pages.');

  dialog = await openTool(page, 'Page labels');
  await dialog.getByLabel('Range 1 style').selectOption('i, ii, iii');
  await button(dialog, 'Add range').click();
  await dialog.getByLabel('Range 2 first page').fill('1');
  await dialog.getByText('Two ranges start on the same page.').waitFor();
  await dialog.getByLabel('Range 2 first page').fill('4');
  const previewed = await dialog.getByRole('region', { name: 'Label preview' }).locator('bdi').allInnerTexts();
  await finish(dialog, 'Apply', 'Page labels updated.');
  const saved = await tool.save();
  expect(previewed).toEqual(['i', 'ii', 'iii', '1', '2']);
  expect(await withSecondReader(saved, document => document.getPageLabels())).toEqual(previewed);
  expect((await sizesIn(saved)).map(size => size.join())).toEqual(['595,842', '842,595', '595,842', '595,842', '595,842']);

  dialog = await openTool(page, 'Pages per sheet');
  await button(dialog, '4').click();
  await dialog.getByLabel('Page order').selectOption('Down, then across');
  await dialog.getByText('5 pages on 2 sheets').waitFor();
  const [first, second] = await Promise.all([0, 1].map(place => dialog.getByRole('listitem').nth(place).boundingBox()));
  expect([second!.x === first!.x, second!.y > first!.y]).toEqual([true, true]);
  await button(dialog, 'Create').click();
  await expect.poll(() => tabNames(page)).toEqual(['document.pdf', expect.stringContaining('document - 4-up.pdf')]);
  await dialog.waitFor({ state: 'detached' });
  const sheets = join(tool.folder, 'sheets.pdf');
  tool.system.dialogs.answers.save.push(sheets);
  await page.keyboard.press('Control+s');
  await page.getByText('Saved sheets.pdf').waitFor();
  const pieces = await withSecondReader(readFileSync(sheets), document => textPieces(document, 0));
  const quarters = pieces.filter(({ text }) => text.trim()).map(({ text, origin: [x, y] }) => [text, x > 297, y > 421]);
  expect(quarters).toEqual([
    ['One', false, false],
    ['Turned', false, true],
    ['Three', true, false],
    ['Four', true, true],
  ]);
});

test('page numbers, an Arabic header and a watermark are found again in the saved file, updated and removed', async () => {
  const adding = await new ToolWindow(595).open(numberedPages(3));
  let dialog = await openTool(adding.page, 'Header and footer');
  await dialog.getByRole('img', { name: 'Preview of page 1' }).waitFor();
  await finish(dialog, 'Add', 'Added the header and footer on 3 pages.');

  dialog = await openTool(adding.page, 'Watermark');
  await finish(dialog, 'Add', 'Added the watermark on 3 pages.');

  dialog = await openTool(adding.page, 'Header and footer');
  await dialog.getByText('This document already has a header and footer (3 pages).').waitFor();
  await dialog.getByLabel('Add another').check();
  await dialog.getByLabel('Footer centre').fill('');
  expect([await button(dialog, 'Add').isDisabled(), await dialog.getByRole('alert').count()]).toEqual([true, 0]);
  await dialog.getByLabel('Header right').fill(ARABIC);
  await dialog.getByLabel('Font').selectOption('Arabic (Noto Naskh)');
  await dialog.getByLabel('Page range').fill('2-3');
  await dialog.getByRole('img', { name: 'Preview of page 2' }).waitFor();
  await finish(dialog, 'Add', 'Added the header and footer on 2 pages.');
  const stamped = await adding.save();
  const texts = await textsInSecondReader(stamped);
  texts.forEach((text, index) => expect(text).toContain(`Page ${index + 1} of 3`));
  expect(texts.map(text => text.includes('CONFIDENTIAL'))).toEqual([true, true, true]);
  expect(texts.map(text => text.normalize('NFKC').includes(ARABIC))).toEqual([false, true, true]);

  const reopened = await new ToolWindow(595).open(stamped);
  dialog = await openTool(reopened.page, 'Watermark');
  await dialog.getByText('This document already has a watermark (3 pages).').waitFor();
  await dialog.getByLabel('Watermark text').fill('DRAFT');
  await finish(dialog, 'Update', 'Updated the watermark on 3 pages.');

  dialog = await openTool(reopened.page, 'Header and footer');
  await dialog.getByText('This document already has 2 header and footers (2 pages).').waitFor();
  expect(await dialog.getByLabel('Header right').inputValue()).toBe(ARABIC);
  // The page that it spares stays spared.
  expect(await dialog.getByRole('radio', { name: 'Range' }).isChecked()).toBe(true);
  expect(await dialog.getByLabel('Page range').inputValue()).toBe('2-3');
  await finish(dialog, 'Remove', 'Removed the header and footer from 3 pages.');
  const words = (await textsInSecondReader(await reopened.save())).map(text => text.replace(/\s/g, ''));
  expect(words).toEqual(['Page1DRAFT', 'Page2DRAFT', 'Page3DRAFT']);
});

test('tokens land at the caret, previews follow the fields, and a picture watermark is not updated into a text', async () => {
  const tool = await new ToolWindow(595).open(numberedPages(2));
  const { page } = tool;
  let dialog = await openTool(page, 'Header and footer');
  await page.keyboard.type('No. !');
  await page.keyboard.press('ArrowLeft');
  await button(dialog, 'Bates number').click();
  await dialog.getByLabel('Bates digits').waitFor();
  await expect.poll(() => dialog.getByLabel('Header left').evaluate((field: HTMLInputElement) => field.selectionStart)).toBe(11);
  await dialog.getByLabel('Bates prefix').fill('A-');
  await finish(dialog, 'Add', 'Added the header and footer on 2 pages.');
  expect((await textsInSecondReader(await tool.save()))[1]).toContain('No. A-000002!');

  dialog = await openTool(page, 'Background');
  await expect.poll(() => previewColor(dialog, 0.5, 0.5)).toEqual([0xff, 0xf8, 0xe1].map(part => expect.closeTo(part, -1)));
  await dialog.getByLabel('Background colour').fill('#0000ff');
  await expect.poll(() => previewColor(dialog, 0.5, 0.5)).toEqual([0, 0, 0xff]);
  await finish(dialog, 'Add', 'Added the background on 2 pages.');

  dialog = await openTool(page, 'Watermark');
  await dialog.getByRole('radio', { name: 'Image' }).check();
  tool.system.dialogs.answers.open.push([tool.path]);
  await button(dialog, 'Choose…').click();
  await dialog.getByText('This file cannot be used as a watermark.').waitFor();
  tool.system.dialogs.answers.open.push([putFile(tool.folder, 'seal.png', pngOf(20, 20))]);
  await button(dialog, 'Choose…').click();
  await dialog.getByRole('radio', { name: 'Bottom left' }).check();
  await expect.poll(() => previewColor(dialog, 0.25, 0.85)).not.toEqual([0, 0, 0xff]);
  await finish(dialog, 'Add', 'Added the watermark on 2 pages.');

  dialog = await openTool(page, 'Watermark');
  await dialog.getByText('No image chosen').waitFor();
  expect(await button(dialog, 'Update').isDisabled()).toBe(true);
  expect(await dialog.getByRole('radio', { name: 'Bottom left' }).isChecked()).toBe(true);
});
