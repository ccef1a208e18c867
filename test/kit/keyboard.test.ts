// Focus, keys and tooltips of the kit, in the real browser.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openGallery } from './openGallery';

let page: Page;
let close: () => Promise<void>;

beforeAll(async () => void ({ page, close } = await openGallery()));
// Wrapped, because close gets its value only when beforeAll has run.
afterAll(() => close());
// All tests share one page. The reload clears open dialogs, the changed title and added listeners.
beforeEach(async () => void (await page.reload()));

/**
 * The gallery is there twice, light before dark, so first() picks the light one. Without it
 * Playwright would refuse the ambiguous match.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).first();
const dialogCount = () => page.getByRole('dialog').count();
/**
 * Takes the first quoted text of the snapshot: '- button "Open dialog"' gives 'Open dialog'.
 */
const focusedName = async () => /"(.*?)"/.exec(await page.locator(':focus').ariaSnapshot())?.[1];

/** Answers the name of what has the focus after each key. */
async function press(...keys: string[]) {
  const names = [];
  for (const key of keys) {
    await page.keyboard.press(key);
    names.push(await focusedName());
  }
  return names;
}

/**
 * Waits for exactly one match, so it can't open a second dialog above the first; the Escape test
 * polls the count for that.
 */
async function open(name: string, role: 'dialog' | 'menu'): Promise<void> {
  await button(name).press('Enter');
  await page.getByRole(role).waitFor();
}

test('every control has a name', async () => {
  await button('Open dialog').waitFor();
  const lines = (await page.locator('.gallery').first().ariaSnapshot()).split('\n');
  const controls = lines.filter(line => /- (button|textbox|combobox|spinbutton|slider|checkbox|radio|tab)\b/.test(line));
  // Guards the next check, which would pass on an empty list, too.
  expect(controls.length).toBeGreaterThan(50);
  expect(controls.filter(line => !/- \w+ "/.test(line))).toEqual([]);
});

test('a dialog takes the focus, keeps it, and gives it back', async () => {
  await open('Open dialog', 'dialog');
  expect(await focusedName()).toBe('Pages');
  // Goes back from Pages to the close button, then round to Cancel, since Extract is disabled
  // while no pages are entered. Tab goes round the other way.
  expect(await press('Shift+Tab', 'Shift+Tab', 'Tab', 'Escape')).toEqual([
    'Close dialog',
    'Cancel',
    'Close dialog',
    'Open dialog',
  ]);

  await open('Open wide dialog', 'dialog');
  expect(await focusedName()).toBe('Save');
  await page.mouse.click(5, 5);
  expect([await dialogCount(), await focusedName()]).toEqual([0, 'Open wide dialog']);
});

test('Escape closes only what lies on top, and never reaches the window', async () => {
  // An Escape that bubbles up to the window leaves its trace in the title, which the last line
  // reads.
  await page.evaluate(() => addEventListener('keydown', ({ key }) => key === 'Escape' && (document.title = 'Reached')));
  await open('Open dialog', 'dialog');
  await page.getByRole('combobox', { name: 'Files' }).press('Space');
  await page.locator('option:focus').waitFor();
  expect(await press('Escape')).toEqual(['Files']);

  await button('Ask a question').press('Enter');
  await expect.poll(dialogCount).toBe(2);
  // Save has the focus at first and is the last button, so Tab goes round to the top.
  expect(await press('Tab', 'Escape')).toEqual(['Close dialog', 'Ask a question']);

  // This button disables itself, and the dialog takes its focus.
  await button('Choose folder…').press('Enter');
  await page.locator('[role="dialog"]:focus').waitFor();
  expect(await press('Escape')).toEqual(['Open dialog']);
  expect(await page.title()).not.toBe('Reached');
});

test('a menu is walked with the arrows, past what is disabled, and closes on a press beside it', async () => {
  await open('Open menu', 'menu');
  // The names hold label and shortcut. Between Duplicate and Remove lies the disabled Paste after,
  // which both directions skip.
  expect(await press('ArrowUp', 'ArrowUp', 'Home', 'ArrowDown', 'ArrowDown', 'Escape')).toEqual([
    'Remove Delete',
    'Duplicate Ctrl+D',
    'Rotate right Ctrl+R',
    'Duplicate Ctrl+D',
    'Remove Delete',
    'Open menu',
  ]);
  await open('Open menu', 'menu');
  await page.mouse.click(5, 5);
  expect(await page.getByRole('menu').count()).toBe(0);
});

test('tooltips come for the pointer and for Tab, and the title stays', async () => {
  // Doesn't wait, hence the polling. Label and shortcut are joined without a space.
  const tooltips = () => page.getByRole('tooltip').allTextContents();
  const save = page.getByTitle('Save (Ctrl+S)').first();
  await save.hover();
  await expect.poll(tooltips).toEqual(['SaveCtrl+S']);
  expect(await save.getAttribute('title')).toBe('Save (Ctrl+S)');
  await page.mouse.move(5, 5);
  await expect.poll(tooltips).toEqual([]);

  // Tab moves from the first Crop button to the one beside it, which has the same name.
  await button('Crop').press('Tab');
  await expect.poll(tooltips).toEqual(['Crop']);
  await page.getByRole('img', { name: 'About this file' }).first().focus();
  await expect.poll(tooltips).toEqual(['About this file (Ctrl+I)']);
});

test("a plugin's component that fails costs only itself, and can be tried again", async () => {
  const failing = page.getByLabel('Make the panel fail').first();
  await failing.check();
  await page.getByText('Bookmarks could not be shown.').waitFor();
  await failing.uncheck();
  // Only after the box is unchecked, or the panel would throw again.
  await button('Try again').click();
  // One in each half: the dark one never failed.
  expect(await page.getByText("A plugin's panel.").count()).toBe(2);
});
