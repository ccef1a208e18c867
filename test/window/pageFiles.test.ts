// The page tools that bring pages in and make files of them, in the real window, judged in the files by pdf.js.
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { bookmarkedPdf } from '../support/fixtures/bookmarkedPdf';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { putFiles, textIn } from '../support/folderContent';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import type { RunningApplication } from '../support/window/startApplication';
import {
  answerPrompt,
  button,
  drawnPage,
  openTool,
  putFile,
  startForTest,
  tabNames,
  withPassword,
} from '../support/window/windowDriver';

const pagesReading = (...texts: string[]) => pdfOfPages(texts.map(text => ({ text })));
const textsOf = async (path: string) => (await textsInSecondReader(readFileSync(path))).map(text => text.trim());
const fileNames = (dialog: Locator) => dialog.locator('.file-list .cut').allTextContents();

async function chooseFromMore(page: Page, entry: string): Promise<Locator> {
  await button(page, 'More').click();
  await page.getByRole('menuitem', { name: entry }).click();
  return page.getByRole('dialog');
}

/** Presses "Cancel" as soon as the footer tells such progress, and answers that text: making files takes less time than a click. */
function cancelAt(dialog: Locator, moment: RegExp) {
  return dialog.evaluateHandle((element, moment) => {
    const progress: string[] = [];
    const watcher = new MutationObserver(() => {
      const status = element.querySelector('footer [role="status"]')?.textContent ?? '';
      if (!moment.test(status)) return;
      watcher.disconnect();
      progress.push(status);
      [...element.querySelectorAll('button')].find(({ textContent }) => textContent === 'Cancel')!.click();
    });
    watcher.observe(element, { childList: true, characterData: true, subtree: true });
    return progress;
  }, moment);
}

/** The texts of the pages of the document in front. */
async function savedTexts({ page, system }: RunningApplication, name: string): Promise<string[]> {
  const path = join(temporaryFolder(), name);
  system.dialogs.answers.save.push(path);
  await page.keyboard.press('Control+Shift+s');
  await page.getByText(`Saved ${name}`).waitFor();
  return textsOf(path);
}

test('pages are inserted, replaced, deleted, collated, and extracted into a new tab with deletion', async () => {
  const folder = temporaryFolder();
  const annex = putFile(folder, 'annex.pdf', pagesReading('A', 'B', 'C'));
  const report = putFile(folder, 'report.pdf', numberedPages(4));
  const application = await startForTest({ args: [report] });
  const { page, system } = application;
  await drawnPage(page, 1).waitFor();
  await button(page, 'Organize').click();

  const insert = await openTool(page, 'Insert pages');
  system.dialogs.answers.open.push([annex], [annex]);
  await button(insert, 'Choose…').click();
  await insert.getByText('annex.pdf').waitFor();
  await insert.getByRole('textbox', { name: 'Pages of the file' }).fill('odd');
  await insert.getByText('Use page numbers like 1-3, 7.').waitFor();
  await insert.getByRole('textbox', { name: 'Pages of the file' }).fill('4');
  await page.keyboard.press('Enter');
  await insert.getByRole('alert').getByText('annex.pdf: Page 4 is outside this document (1-3).').waitFor();
  await insert.getByRole('textbox', { name: 'Pages of the file' }).fill('3-2');
  await insert.getByRole('combobox', { name: 'Position' }).selectOption('Before page');
  await insert.getByLabel('Page number').fill('3');
  await page.keyboard.press('Enter');
  await page.getByText('Inserted 2 pages.').waitFor();

  // It starts behind the pages that have just arrived.
  await button(await chooseFromMore(page, 'Insert blank pages…'), 'Insert').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  const replace = await chooseFromMore(page, 'Replace pages…');
  system.dialogs.answers.open.unshift([report]);
  await button(replace, 'Choose…').click();
  await page.getByText('report.pdf is open with changes that are not saved yet.').waitFor();
  await button(replace, 'Choose…').click();
  await replace.getByText('annex.pdf').waitFor();
  await replace.getByLabel('Page range').fill('1, 3');
  await button(replace, 'Replace').click();
  await page.getByText('Replace works on a continuous run of pages.').waitFor();
  await replace.getByLabel('Page range').fill('1');
  await button(replace, 'Replace').click();
  await page.getByText('Replaced 1 page.').waitFor();
  expect(await savedTexts(application, 'first.pdf')).toEqual(['A', 'Page 2', 'C', 'B', '', 'Page 3', 'Page 4']);

  const remove = await chooseFromMore(page, 'Delete pages…');
  await remove.waitFor();
  await page.keyboard.press('Tab');
  expect(await remove.getByRole('radio', { name: 'Range' }).isChecked()).toBe(false);
  await remove.getByLabel('Page range').fill('1-');
  await remove.getByText('A document needs at least one page.').waitFor();
  await remove.getByLabel('Page range').fill('4-5');
  await button(remove, 'Delete 2 pages').click();
  await page.getByText('Deleted 2 pages.').waitFor();
  await chooseFromMore(page, 'Collate scanned sides');
  await page.getByText('Pages collated').waitFor();

  const extract = await openTool(page, 'Extract pages');
  await extract.getByLabel('Page range').fill('even');
  await extract.getByLabel('Delete the pages from this document').check();
  await button(extract, 'Extract').click();
  await page.getByRole('tab', { name: 'first - pages.pdf', selected: true }).waitFor();
  expect(await savedTexts(application, 'taken.pdf')).toEqual(['Page 4', 'Page 3']);
  await page.getByRole('tab', { name: 'first.pdf' }).click();
  await page.getByText('Unsaved changes').waitFor();
  expect(await savedTexts(application, 'rest.pdf')).toEqual(['A', 'Page 2', 'C']);

  // Another tab comes to the front under the dialog, as when a file is opened from outside.
  const combine = await openTool(page, 'Combine files');
  system.dialogs.answers.open.push([annex]);
  await button(combine, 'Add files…').click();
  await page.getByRole('tab', { name: 'taken.pdf' }).dispatchEvent('click');
  await page.getByRole('tab', { name: 'taken.pdf', selected: true }).waitFor();
  await button(combine, 'Combine').click();
  await page.getByText('Combined 2 files into 6 pages.').waitFor();
  await page.getByRole('listbox', { name: 'Pages of Combined.pdf' }).locator(':focus').waitFor();
});

test('two files are combined from the start screen, and a file that cannot be opened is marked', async () => {
  const folder = temporaryFolder();
  const application = await startForTest({});
  const { page, system } = application;
  system.dialogs.answers.open.push([
    putFile(folder, 'locked.pdf', await withPassword(numberedPages(1), 'user', 'owner')),
    putFile(folder, 'one.pdf', numberedPages(3)),
    putFile(folder, 'two.pdf', pagesReading('A', 'B')),
  ]);
  await button(page, 'Combine files').click();
  const dialog = page.getByRole('dialog', { name: 'Combine files' });
  await button(dialog, 'Add files…').click();
  await dialog.getByRole('listitem').first().getByText('This file is protected with a password.').waitFor();
  expect(await button(dialog, 'Combine').isDisabled()).toBe(true);

  // Without the focus in the list, a second Enter would be for the dialog.
  await button(dialog, 'Remove locked.pdf').press('Enter');
  await dialog.locator('[aria-label="Remove one.pdf"]:focus').waitFor();
  await button(dialog, 'Move two.pdf up').press('Enter');
  await dialog.locator('[aria-label="Move two.pdf up"]:focus').waitFor();
  await dialog.getByLabel('Pages of one.pdf').fill('3-2');
  system.dialogs.answers.open.push([putFile(temporaryFolder(), 'one.pdf', numberedPages(1))]);
  await button(dialog, 'Add files…').click();
  await dialog.getByLabel('Pages of one.pdf').nth(1).fill('3');
  await button(dialog, 'Combine').click();
  await dialog.getByRole('listitem').nth(2).getByText('Page 3 is outside this document').waitFor();
  await button(dialog, 'Remove one.pdf').nth(1).click();
  await button(dialog, 'Combine').click();
  await page.getByText('Combined 2 files into 4 pages.').waitFor();
  expect(await tabNames(page)).toEqual([expect.stringContaining('Combined.pdf')]);
  expect(await savedTexts(application, 'both.pdf')).toEqual(['A', 'B', 'Page 3', 'Page 2']);
});

test('a document is split by bookmarks into a folder where one name is taken and another file is open', async () => {
  const folder = temporaryFolder();
  const chapters = ['Start', 'Middle', 'End'].map((title, index) => ({ title, page: 2 * index }));
  const book = putFile(temporaryFolder(), 'book.pdf', bookmarkedPdf(chapters, { pageCount: 5 }));
  putFiles(folder, { 'Start.pdf': 'old', 'Middle.pdf': pagesReading('Open') });
  const { page, system } = await startForTest({ args: [join(folder, 'Middle.pdf'), book] });
  await page.getByRole('tab', { name: 'book.pdf', selected: true }).waitFor();

  const dialog = await openTool(page, 'Split document');
  await dialog.getByText('book - part 2.pdf').waitFor();
  await dialog.getByLabel('Top-level bookmarks').check();
  system.dialogs.answers.folder.push(folder);
  // At once: the button must hold back until the plan is that of the bookmarks.
  await button(dialog, 'Choose folder…').click();
  await dialog.getByText('A file with one of these names is already in this folder.').waitFor();
  await dialog.getByText('Middle.pdf is open in Pellix PDF, so it will not be replaced.').waitFor();
  expect(await fileNames(dialog)).toEqual(['Start.pdf', 'Middle.pdf', 'End.pdf']);

  const stopped = await cancelAt(dialog, /^Preparing/);
  await button(dialog, 'Keep both').click();
  await button(dialog, 'Back').click();
  expect(await stopped.jsonValue()).toEqual(['Preparing 0 of 3 files…']);
  expect(readdirSync(folder).sort()).toEqual(['Middle.pdf', 'Start.pdf']);
  expect(textIn(folder, 'Start.pdf')).toBe('old');

  await button(dialog, 'Continue').click();
  await button(dialog, 'Replace').click();
  await dialog.getByText(/^Saved 3 files in .*\. 1 file was replaced\.$/).waitFor();
  const names = readdirSync(folder).sort();
  expect(Object.fromEntries(await Promise.all(names.map(async name => [name, await textsOf(join(folder, name))])))).toEqual({
    'Start.pdf': ['Page 1', 'Page 2'],
    'Middle.pdf': ['Open'],
    'Middle (2).pdf': ['Page 3', 'Page 4'],
    'End.pdf': ['Page 5'],
  });
  await button(dialog, 'Show in folder').click();
  await expect.poll(() => system.shownInFolder).toEqual([join(folder, 'Start.pdf')]);
});

test('pages of a protected document go into a file each, with a warning, and are deleted only then', async () => {
  const folder = temporaryFolder();
  const secret = putFile(temporaryFolder(), 'secret.pdf', await withPassword(numberedPages(3), 'user', 'owner'));
  const { page, system } = await startForTest({ args: [secret] });
  await answerPrompt(page, 'Password', 'owner');
  await drawnPage(page, 1).waitFor();
  const dialog = await openTool(page, 'Extract pages');
  await dialog.getByText('The new files are not password protected.').waitFor();
  await dialog.getByLabel('Page range').fill('2-3');
  await dialog.getByLabel('Save each page as a separate file').check();
  await dialog.getByLabel('Delete the pages from this document').check();
  system.dialogs.answers.folder.push(folder);
  await button(dialog, 'Choose folder…').click();
  await button(dialog, 'Save 2 files').click();
  await button(dialog, 'Done').click();
  expect(await textsOf(join(folder, 'secret - page 3.pdf'))).toEqual(['Page 3']);
  await expect.poll(() => page.locator('.page-box').count()).toBe(1);
});

test('a long split is stopped on its way, and a shorter one goes into another folder', async () => {
  const [first, second] = [temporaryFolder(), temporaryFolder()];
  const { page, system } = await startForTest({ args: [putFile(temporaryFolder(), 'long.pdf', numberedPages(2001))] });
  await drawnPage(page, 1).waitFor();
  const dialog = await openTool(page, 'Split document');
  await dialog.getByLabel('Pages per file').fill('1');
  await dialog.getByText('This would make more than 2,000 files.').waitFor();
  await dialog.getByLabel('Pages per file').fill('2');
  system.dialogs.answers.folder.push(first, second);
  await button(dialog, 'Choose folder…').click();
  await button(dialog, 'Change folder…').waitFor();
  await dialog.getByText('and 801 more').waitFor();

  const stopped = await cancelAt(dialog, /^Preparing [1-9]/);
  await button(dialog, 'Save 1,001 files').click();
  await button(dialog, 'Back').click();
  expect(await stopped.jsonValue()).toHaveLength(1);

  await dialog.getByLabel('Pages per file').fill('2000');
  await button(dialog, 'Continue').click();
  await button(dialog, 'Change folder…').click();
  await dialog.getByText(basename(second)).waitFor();
  await button(dialog, 'Save 2 files').click();
  await button(dialog, 'Done').waitFor();
  expect([readdirSync(first), await textsOf(join(second, 'long - part 2.pdf'))]).toEqual([[], ['Page 2001']]);
});

test('a picture is fitted to a paper size, a file that is no PDF is refused in a sentence, and a tool goes with the last tab', async () => {
  const folder = temporaryFolder();
  const path = putFile(folder, 'report.pdf', numberedPages(1));
  const { page, system } = await startForTest({ args: [path] });
  await drawnPage(page, 1).waitFor();
  const dialog = await openTool(page, 'Insert pages');
  system.dialogs.answers.open.push(
    [putFile(folder, 'fake.pdf', Buffer.from('Hello'))],
    [putFile(folder, 'photo.png', await page.screenshot())],
    [path],
  );
  await button(dialog, 'Choose…').click();
  await button(dialog, 'Insert').click();
  await page.getByText('fake.pdf: This file is not a PDF.').waitFor();

  await button(dialog, 'Choose…').click();
  await dialog.getByText('photo.png').waitFor();
  await dialog.getByLabel('Fit images').check();
  await dialog.getByRole('combobox', { name: 'Page size' }).selectOption('Legal');
  await button(dialog, 'Insert').click();
  await page.getByText('Inserted 1 page.').waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText('All changes saved').waitFor();
  expect(await withSecondReader(readFileSync(path), async document => (await document.getPage(2)).view)).toEqual([
    0, 0, 612, 1008,
  ]);

  await openTool(page, 'Crop pages');
  await page.locator('.document-tab button').last().dispatchEvent('click');
  await button(page, 'Combine files').waitFor();
  await page.keyboard.press('Control+o');
  await drawnPage(page, 1).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});
