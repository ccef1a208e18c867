// The real window at its smallest, worked by keyboard alone.
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { bookmarkedPdf, numberedBookmarks } from '../support/fixtures/bookmarkedPdf';
import { formPdf } from '../support/fixtures/formPdf';
import { textsInSecondReader } from '../support/secondReader';
import { namelessControls } from '../support/window/accessibility';
import { ToolWindow } from '../support/window/ToolWindow';
import { button, runCommand } from '../support/window/windowDriver';

/** The commands that open a dialog. A comment must be there for the first. */
// prettier-ignore
const DIALOG_COMMANDS = [
  'Flatten all comments', 'Stamp', 'Document properties', 'Export pages as images', 'Save pages as PDF', 'Create PDF from images',
  'Sign', 'Initials', 'Reset form', 'Flatten form', 'Delete selected pages', 'Combine files', 'Insert pages from a file',
  'Extract pages', 'Split document', 'Crop pages', 'Header and footer', 'Watermark', 'Background', 'Page size', 'Pages per sheet',
  'Page labels', 'Replace pages', 'Delete pages', 'Find blank pages', 'Add password', 'Find and redact', 'Apply redactions',
  'Sanitize document', 'Reduce file size', 'Print', 'Settings', 'Export to Word',
];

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

test('every dialog takes the focus, keeps it and gives it back, and every control has a name', { timeout: 180_000 }, async () => {
  const { page } = await startSmall(formPdf());
  await addNote(page, 'Why?');
  await runCommand(page, 'Duplicate pages');
  await page.getByText('of 2').waitFor();
  await page.locator('.viewer').focus();

  for (const command of DIALOG_COMMANDS) {
    await runCommand(page, command);
    const dialog = page.locator('[role="dialog"]:not(.commands)');
    await dialog.and(page.locator(':focus-within')).waitFor();
    expect(await namelessControls(page), command).toEqual([]);
    await button(dialog, 'Close dialog').press('Shift+Tab');
    expect(await dialog.evaluate(element => element.contains(document.activeElement)), command).toBe(true);
    await page.keyboard.press('Escape');
    await focused(page, '.viewer');
  }

  await button(page, 'Inspector').click();
  for (const control of await page.locator('.mode-row .segmented button, .rail button').all()) {
    await control.press('Enter');
    expect(await namelessControls(page)).toEqual([]);
  }
});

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
