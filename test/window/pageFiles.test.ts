// The page tools that bring pages in and make files of them, in the real window, judged in the files by pdf.js.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { bookmarkedPdf } from '../support/bookmarkedPdf';
import { putFiles, textIn } from '../support/folderContent';
import { numberedPages, pdfOfPages } from '../support/pdfFile';
import { textsInSecondReader } from '../support/secondReader';
import type { RunningApplication } from '../support/startApplication';
import { temporaryFolder } from '../support/temporaryFolder';
import {
  answerPrompt,
  button,
  drawnPage,
  putFile,
  runCommand,
  startForTest,
  tabNames,
  withPassword,
} from '../support/windowDriver';

const pagesReading = (...texts: string[]) => pdfOfPages(texts.map(text => ({ text })));
const textsOf = async (path: string) => (await textsInSecondReader(readFileSync(path))).map(text => text.trim());
const fileNames = (dialog: Locator) => dialog.locator('.file-list .cut').allTextContents();

async function openTool(page: Page, title: string): Promise<Locator> {
  await runCommand(page, title);
  const dialog = page.getByRole('dialog', { name: title });
  await dialog.waitFor();
  return dialog;
}

async function chooseFromMore(page: Page, entry: string): Promise<Locator> {
  await button(page, 'More').click();
  await page.getByRole('menuitem', { name: entry }).click();
  return page.getByRole('dialog');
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
  const application = await startForTest({ args: [putFile(folder, 'report.pdf', numberedPages(4))] });
  const { page, system } = application;
  await drawnPage(page, 1).waitFor();
  await button(page, 'Organize').click();

  const insert = await openTool(page, 'Insert pages');
  system.dialogs.answers.open.push([annex], [annex]);
  await button(insert, 'Choose…').click();
  await insert.getByRole('textbox', { name: 'Pages of the file' }).fill('odd');
  await insert.getByText('Use page numbers like 1-3, 7.').waitFor();
  await insert.getByRole('textbox', { name: 'Pages of the file' }).fill('3-2');
  await insert.getByRole('combobox', { name: 'Position' }).selectOption('Before page');
  await insert.getByLabel('Page number').fill('3');
  await page.keyboard.press('Enter');
  await page.getByText('Inserted 2 pages.').waitFor();

  // It starts behind the pages that have just arrived.
  await button(await chooseFromMore(page, 'Insert blank pages…'), 'Insert').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  const replace = await chooseFromMore(page, 'Replace pages…');
  await button(replace, 'Choose…').click();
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
});

test('two files are combined from the start screen, and a file that cannot be opened is named', async () => {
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
  await button(dialog, 'Combine').click();
  await page.getByText('Could not open locked.pdf: This file is protected with a password.').waitFor();

  await button(dialog, 'Remove locked.pdf').click();
  await button(dialog, 'Move two.pdf up').click();
  await dialog.getByLabel('Pages of one.pdf').fill('3-2');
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

  // Making three files takes less time than a second click.
  const stopped = await dialog.evaluateHandle(element => {
    const progress: string[] = [];
    const watcher = new MutationObserver(() => {
      const status = element.querySelector('footer [role="status"]');
      if (!status) return;
      watcher.disconnect();
      progress.push(status.textContent);
      [...element.querySelectorAll('button')].find(({ textContent }) => textContent === 'Cancel')!.click();
    });
    watcher.observe(element, { childList: true, subtree: true });
    return progress;
  });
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
