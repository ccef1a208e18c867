// The real window at its smallest, worked by keyboard alone.
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { bookmarkedPdf, numberedBookmarks } from '../support/fixtures/bookmarkedPdf';
import { book, pdfOfPages } from '../support/fixtures/pdfFile';
import { textsInSecondReader } from '../support/secondReader';
import { ToolWindow } from '../support/window/ToolWindow';
import { button, expectCurrentPage, runCommand } from '../support/window/windowDriver';

async function startSmall(bytes: Uint8Array): Promise<ToolWindow> {
  const window = await new ToolWindow(595).open(bytes);
  await window.page.setViewportSize({ width: 820, height: 600 });
  return window;
}

const focused = (page: Page, selector: string) => page.locator(`:is(${selector}):focus`).waitFor();

/** `tool` is the command that takes the tool in hand. */
async function placeByKey(page: Page, tool: string): Promise<void> {
  await runCommand(page, tool);
  await page.locator('.annot-layer[data-capture="true"]').first().waitFor();
  await page.keyboard.press('Enter');
}

async function addNote(page: Page, text: string): Promise<void> {
  await placeByKey(page, 'Sticky note');
  await focused(page, '[aria-label="Note text"]');
  await page.keyboard.type(text);
  await page.getByText('Unsaved changes').waitFor();
  await page.keyboard.press('Escape');
  await focused(page, '.viewer');
  await page.locator('.annot-hit').waitFor();
}

test('text is corrected and comments are placed without a pointer, and keys go where the focus is', async () => {
  const window = await startSmall(bookmarkedPdf(numberedBookmarks(2)));
  const { page } = window;
  await runCommand(page, 'Reset form');
  await page.getByText('This document has no form fields.').waitFor();

  await button(page, 'Edit').press('Enter');
  await page.locator('.edit-overlay').first().waitFor();
  await page.keyboard.press('Control+e');
  await focused(page, '.edit-overlay');
  await page.keyboard.press('Enter');
  await focused(page, '[aria-label="Paragraph text"]');
  await page.getByText('All changes saved').waitFor();
  await page.keyboard.type('New ');
  await page.getByText('Unsaved changes').waitFor();
  await page.keyboard.press('Control+Enter');
  await page.locator('[data-open-editor]').waitFor({ state: 'detached' });
  await focused(page, '.viewer, .edit-overlay');
  expect((await textsInSecondReader(await window.save()))[0]).toContain('New Page');

  // The note is selected, and yet Delete is for the bookmark that has the focus, and Enter for the button.
  await addNote(page, 'Stays');
  await button(page, 'Bookmarks').press('Enter');
  await page.getByRole('treeitem').first().click();
  await page.keyboard.press('Delete');
  await expect.poll(() => page.getByRole('treeitem').count()).toBe(1);
  expect(await page.locator('.annot-hit').count()).toBe(1);
  await page.locator('.annot-hit').click();
  await page.keyboard.press('Delete');
  await page.locator('.annot-hit').waitFor({ state: 'detached' });

  // "Sticky note" stands before it in the palette, and has the word in it.
  await runCommand(page, 'Tick');
  await button(page, 'Tick').and(page.locator('[aria-pressed="true"]')).waitFor();
  await page.locator('.annot-layer:not(:has(.forms-layer))').first().waitFor();
  await page.keyboard.press('Enter');
  await page.locator('[data-annot-type="Ink"]').waitFor();
});

test('found words lead to their paragraph, not to the white box that some programs draw behind each line', async () => {
  const boxes = [700, 686].map(y => `40 ${y} 200 14 re f`).join(' ');
  const lines = "BT /F1 12 Tf 14 TL 40 703 Td (Please bring two chairs) Tj (and a long table.) ' ET";
  const { page } = await startSmall(pdfOfPages([{ content: `1 g ${boxes} 0 g ${lines}` }]));
  await button(page, 'Edit').press('Enter');
  await page.keyboard.press('Control+f');
  await page.getByLabel('Find text').fill('chairs');
  await page.getByText('1 of 1').waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+e');
  await focused(page, '.edit-overlay');
  await page.keyboard.press('Enter');
  await focused(page, '[aria-label="Paragraph text"]');

  // It can be seen larger, and smaller again.
  const zoom = () => page.getByLabel('Zoom', { exact: true }).inputValue();
  expect(await zoom()).toBe('fit-width');
  await page.keyboard.press('Control+-');
  await expect.poll(zoom).not.toBe('fit-width');
  await focused(page, '[aria-label="Paragraph text"]');
});

test('keys that have lost their control go to the pages, and Tab to what is on the current page', async () => {
  const link = (top: number) =>
    `<</Type/Annot/Subtype/Link/Rect[56 ${top - 14} 90 ${top}]/A<</S/URI/URI(https://example.org/)>>>>`;
  const { page } = await startSmall(book(4, [link(800), link(60)]));
  const focusedPage = () => page.evaluate(() => document.activeElement!.closest<HTMLElement>('.page-box')?.dataset.page);
  // On the last page, the button that has led there is disabled.
  for (let turned = 1; turned < 4; turned++) await button(page, 'Next page').press('Enter');
  await expectCurrentPage(page, 4);
  const isNowhere = () => page.evaluate(() => document.activeElement === document.body);
  await expect.poll(isNowhere).toBe(true);
  // Screen readers fall silent at it, and would read on from elsewhere.
  await page.keyboard.press('Control');
  expect(await isNowhere()).toBe(true);
  await page.keyboard.press('PageUp');
  await expectCurrentPage(page, 3);
  await focused(page, '.page');
  expect(await focusedPage()).toBe('3');

  await page.locator('.page-box[data-page="3"] .page-link').first().waitFor();
  await page.keyboard.press('Tab');
  await focused(page, '.page-link');
  expect(await focusedPage()).toBe('3');
  // Where the pages were scrolled, too.
  await page.locator('.viewer').focus();
  await page.locator('.page-box[data-page="2"]').evaluate(box => box.scrollIntoView());
  await expectCurrentPage(page, 2);
  await page.locator('.page-box[data-page="2"] .page-link').first().waitFor();
  await page.keyboard.press('Tab');
  await focused(page, '.page-link');
  expect(await focusedPage()).toBe('2');

  // A tool takes Enter on a page as it does on the viewer.
  await page.keyboard.press('Escape');
  await page.keyboard.press('PageUp');
  await focused(page, '.page');
  await placeByKey(page, 'Sticky note');
  await focused(page, '[aria-label="Note text"]');
  expect(await focusedPage()).toBe('1');
});

test("who doesn't see the page hears what was found, places a note beside it, and hears what Undo has taken back", async () => {
  const { page } = await startSmall(book(3));
  const hears = (text: string) => page.locator('.spoken[aria-live]').getByText(text).waitFor();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('Line 7 of page 2');
  await hears('Page 2: Line 7 of page 2: the quick brown fox');
  await page.keyboard.press('Escape');
  // A screen reader reads on from there.
  await page.locator('.page-box[data-page="2"] .text-line:focus').getByText('Line 7 of page 2').waitFor();

  // The palette gives the focus back to a field that has a use for Enter, too.
  await page.getByLabel('Page number').focus();
  await runCommand(page, 'Sticky note');
  await hears('beside the words that you have found');
  await focused(page, '.viewer, .page');
  await page.keyboard.press('Enter');
  await focused(page, '[aria-label="Note text"]');
  await page.keyboard.type('Why a fox?');
  await page.keyboard.press('Escape');
  const note = (await page.locator('.annot-hit').boundingBox())!;
  const line = (await page.getByText('Line 7 of page 2').boundingBox())!;
  expect(Math.abs(note.y + note.height / 2 - line.y - line.height / 2)).toBeLessThan(line.height);

  await runCommand(page, 'Highlight text');
  await hears('Enter marks the words that you have found.');
  await page.keyboard.press('Enter');
  await hears('Highlight added on page 2');
  await page.keyboard.press('Escape'); // back to the tool that selects
  const mark = (await page.locator('[data-annot-type="Highlight"]').boundingBox())!;
  expect(Math.abs(mark.y + mark.height / 2 - line.y - line.height / 2)).toBeLessThan(line.height / 2);

  // Who calls the list by name is in it, and closing a comment leads back to its row.
  await runCommand(page, 'Comments list');
  await focused(page, '.comment-row button');
  await page.keyboard.press('Enter');
  await page.getByLabel('Reply to comment').focus();
  await page.keyboard.type('A quick one');
  await page.keyboard.press('Enter');
  await hears('Reply added');
  await page.locator('.comment-details > button').focus();
  await page.keyboard.press('Escape');
  await focused(page, '.comment-row button');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+z');
  await hears('Undone: Reply to comment');
  await page.keyboard.press('Control+z');
  await hears('Undone: Add highlight');

  await page.keyboard.press('Control+z');
  await hears('Undone: Add sticky note');
  // As long as it is shown, Escape is for the note that is selected.
  await expect.poll(() => page.locator('.annot-hit').count()).toBe(0);
  await button(page, 'Bookmarks').focus();
  await page.keyboard.press('Escape');
  await focused(page, '.text-line');
});
