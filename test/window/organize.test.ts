// Putting pages in order in the real window: in the grid and in the strip, by key and by hand.
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { bookmarkedPdf } from '../support/fixtures/bookmarkedPdf';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { textsInSecondReader, withSecondReader } from '../support/secondReader';
import { temporaryFolder } from '../support/temporaryFolder';
import { EditWindow } from '../support/window/EditWindow';
import { PageList } from '../support/window/PageList';
import type { Place } from '../support/window/ToolWindow';
import {
  button,
  drawnPage,
  expectCurrentPage,
  putFile,
  runCommand,
  startForTest,
  tabNames,
} from '../support/window/windowDriver';

/** The last of the files is in front. */
async function start(kind: PageList['kind'], files: Record<string, Uint8Array>) {
  const folder = temporaryFolder();
  const paths = Object.entries(files).map(([name, bytes]) => putFile(folder, name, bytes));
  const { page } = await startForTest({ args: paths });
  await expect.poll(() => tabNames(page)).toEqual(Object.keys(files));
  await drawnPage(page, 1).waitFor();
  if (kind === 'grid') await button(page, 'Organize').click();
  const list = new PageList(page, kind);
  await list.renders();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  return { page, folder, paths, list, press };
}

/** Saves, and answers what each page of the file reads, without the word "Page". */
async function savedOrder(page: Page, path: string): Promise<string> {
  await page.keyboard.press('Control+s');
  await page.getByText('All changes saved').waitFor();
  return (await textsInSecondReader(readFileSync(path))).map(text => text.replace('Page', '').trim() || '_').join(' ');
}

async function isInside(tile: Locator, area: Locator): Promise<boolean> {
  const [inner, outer] = [(await tile.boundingBox())!, (await area.boundingBox())!];
  return inner !== null && inner.y >= outer.y - 1 && inner.y + inner.height <= outer.y + outer.height + 1;
}

const turnsIn = (path: string) =>
  withSecondReader(readFileSync(path), document =>
    Promise.all(Array.from({ length: document.numPages }, async (_, index) => (await document.getPage(index + 1)).rotate)),
  );

test('the grid is worked by keyboard alone', async () => {
  const { page, paths, list, press } = await start('grid', { 'a.pdf': numberedPages(6) });
  const renders = await list.renders();
  await press('ArrowRight', 'Shift+ArrowRight');
  await page.getByText('2 pages selected of 6').waitFor();
  await press('Alt+ArrowRight', 'Alt+ArrowRight');
  await list.expectSelected([4, 5], 6);
  await expect.poll(() => list.numbers(':focus')).toEqual([4]);
  expect([await savedOrder(page, paths[0]!), await list.renders()]).toEqual(['1 4 5 2 3 6', renders]);

  await press('Home', 'Control+r');
  await expect.poll(() => list.renders()).toBe(renders + 1);
  await press('Control+d');
  await list.expectSelected([2], 7);
  await press('Control+x');
  await list.expectSelected([2], 6);
  await press('End', 'Control+v');
  await list.expectSelected([7], 7);

  await press('Home', 'ArrowRight', 'Control+ArrowRight', 'Control+ArrowRight', 'Space', 'Delete');
  await page.getByRole('dialog', { name: 'Delete 2 pages?' }).getByText('Pages 2, 4 will be removed.').waitFor();
  await press('Enter');
  await list.expectSelected([2], 5);
  await expect.poll(() => list.numbers(':focus')).toEqual([2]);
  await press('Control+z');
  await list.expectSelected([2, 4], 7);

  await press('Control+a', 'Delete');
  await page.getByText('A document needs at least one page.').waitFor();
  expect([await savedOrder(page, paths[0]!), await turnsIn(paths[0]!)]).toEqual(['1 4 5 2 3 6 1', [90, 0, 0, 0, 0, 0, 90]]);

  expect(await page.locator('.viewer canvas').count()).toBe(0);
  await press('End', 'ArrowLeft', 'Enter');
  await expectCurrentPage(page, 6);
  await press('ArrowUp');
  await expectCurrentPage(page, 5);
});

test.each(['grid', 'strip'] as const)('in the %s, keys typed at once do what they do one by one', async kind => {
  const { page, paths, list, press } = await start(kind, { 'a.pdf': numberedPages(60) });
  const next = kind === 'grid' ? 'ArrowRight' : 'ArrowDown';
  await list.tile(2).click();
  if (kind === 'strip') await list.tile(2).focus();
  await press('Control+d', 'Alt+' + next, 'Control+x', 'Control+z', next, 'Control+d', 'Control+x', 'Home', 'Control+v');
  await list.expectSelected([2], 62);
  expect(await savedOrder(page, paths[0]!)).toMatch(/^1 4 2 3 2 4 5 /);
});

test('the strip is worked by keyboard alone, and its menu too', async () => {
  const { page, paths, list, press } = await start('strip', { 'a.pdf': numberedPages(4) });
  await list.tile(1).focus();
  await press('Alt+ArrowUp', 'Shift+ArrowDown', 'Alt+ArrowDown');
  await list.expectSelected([2, 3], 4);
  await expectCurrentPage(page, 3);

  await press('Delete');
  await page.getByRole('dialog', { name: 'Delete 2 pages?' }).waitFor();
  await press('Enter');
  await list.expectSelected([2], 2);
  await expect.poll(() => list.numbers(':focus')).toEqual([2]);
  await press('Control+z');
  await list.expectSelected([2, 3], 4);
  await expectCurrentPage(page, 2);

  await press('End', 'ContextMenu');
  expect(await page.getByRole('menuitem', { disabled: true }).allTextContents()).toEqual(['Move downAlt+Down']);
  await press('ArrowDown', 'Enter');
  await page.getByText('842 × 595 pt').waitFor();
  await press('ContextMenu', 'End', 'Enter');
  await list.expectSelected([3], 4);
  await press('Control+d');
  await list.expectSelected([4], 5);
  await press('Control+x');
  await list.expectSelected([4], 4);
  await press('Home', 'Control+v');
  await list.expectSelected([2], 5);
  expect([await savedOrder(page, paths[0]!), await turnsIn(paths[0]!)]).toEqual(['3 4 1 4 2', [0, 90, 0, 90, 0]]);

  // One selected page goes along with the viewer; a page that a click leaves selected stays.
  await press('ArrowDown');
  await page.getByLabel('Page number').fill('1');
  await list.expectSelected([1], 5);
  await list.tile(2).click({ modifiers: ['Control'] });
  await list.tile(1).click({ modifiers: ['Control'] });
  await list.expectSelected([2], 5);
});

test('commands act on the pages that are seen highlighted, and on the one in view when none are', async () => {
  const { page, paths, list } = await start('grid', { 'a.pdf': numberedPages(30) });
  const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();
  const dialog = page.getByRole('dialog');
  await list.tile(3).click({ button: 'right' });
  await choose('Insert blank page after');
  await list.expectSelected([4], 31);
  await page.keyboard.press('Control+d');
  await list.expectSelected([5], 32);
  await list.tile(2).click();
  await page.keyboard.press('Control+d');
  await list.expectSelected([3], 33);
  await button(page, 'More').click();
  await choose('Delete pages…');
  expect(await dialog.getByRole('radio', { name: 'Selected' }).isChecked()).toBe(true);
  await button(dialog, 'Delete 1 page').click();
  await page.getByText('Deleted 1 page.').waitFor();
  await list.expectSelected([2], 32);
  expect(await savedOrder(page, paths[0]!)).toMatch(/^1 2 3 _ _ 4 5 /);

  await list.area.hover();
  await page.mouse.wheel(0, 9999);
  await list.tile(31).click();
  await list.tile(32).click({ modifiers: ['Control'] });
  await button(page, 'View').click();
  await page.getByLabel('Page number').fill('1');
  await page.keyboard.press('Enter');
  await expectCurrentPage(page, 1);
  await runCommand(page, 'Rotate pages right');
  await page.getByText('842 × 595 pt').waitFor();
  await button(page, 'Organize').click();
  await list.expectSelected([31, 32], 32);
  await expect.poll(() => list.tile(32).isVisible()).toBe(true);
  expect(await isInside(list.tile(32), list.area)).toBe(true);

  // Scrolled away, they come back with the command.
  await list.area.hover();
  await page.mouse.wheel(0, -9999);
  await expect.poll(() => isInside(list.tile(1), list.area)).toBe(true);
  await button(page, 'Rotate right').click();
  await expect.poll(() => isInside(list.tile(31), list.area)).toBe(true);
  await savedOrder(page, paths[0]!);
  expect((await turnsIn(paths[0]!)).flatMap((turn, index) => (turn ? index + 1 : []))).toEqual([1, 31, 32]);
});

test('the grid is worked by mouse: its menu, the buttons of a tile, the slider', async () => {
  const { page, paths, list } = await start('grid', { 'a.pdf': numberedPages(3) });
  const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();
  await list.tile(2).click({ button: 'right' });
  expect(await page.getByRole('menuitem', { disabled: true }).allTextContents()).toEqual(['Paste afterCtrl+V']);
  await choose('Copy');
  await page.getByText('Copied 1 page.').waitFor();
  await list.area.click({ button: 'right', position: { x: 300, y: 400 } });
  await choose('Paste after');
  await list.expectSelected([4], 4);
  await list.tile(1).click({ button: 'right' });
  await choose('Insert blank page after');
  await list.expectSelected([2], 5);

  await list.tile(1).hover();
  await button(page, 'Rotate this page left').click();
  await list.tile(4).hover();
  await button(page, 'Delete this page').click();
  await button(page.getByRole('dialog', { name: 'Delete page 4?' }), 'Delete').click();
  await list.expectSelected([4], 4);
  expect([await savedOrder(page, paths[0]!), await turnsIn(paths[0]!)]).toEqual(['1 _ 2 2', [270, 0, 0, 0]]);

  await page.getByLabel('Thumbnail size').press('End');
  await expect.poll(async () => (await list.tile(1).boundingBox())?.width).toBe(336);
  await button(page, 'Zoom out').click();
  await expect.poll(async () => (await list.tile(1).boundingBox())?.width).toBe(272);
  await list.tile(2).dblclick();
  await expectCurrentPage(page, 2);
});

test.each(['grid', 'strip'] as const)('in the %s, pages are dragged out of view and to another tab', async kind => {
  const count = kind === 'grid' ? 40 : 10;
  const { page, paths, list } = await start(kind, { 'b.pdf': pdfOfPages([{ text: 'B' }]), 'a.pdf': numberedPages(count) });
  await list.tile(1).click();
  await list.tile(3).click({ modifiers: ['Shift'] });
  await list.pickUp(2);
  const { x, y, width, height } = (await list.area.boundingBox())!;
  const edge: Place = [x + width - 30, y + height - 4];
  await list.carryTo(edge);
  await expect.poll(() => list.area.evaluate(area => area.scrollHeight - area.scrollTop - area.clientHeight)).toBeLessThan(1);
  await list.list.locator('.drop-mark').waitFor();
  await list.dropAt(edge);
  await list.expectSelected([count - 2, count - 1, count], count);
  expect(await savedOrder(page, paths[1]!)).toMatch(new RegExp(`^4 5 .* ${count} 1 2 3$`));

  const other = page.getByRole('tab', { name: 'b.pdf' });
  const tab = (await other.boundingBox())!;
  const onTab: Place = [tab.x + 50, tab.y + 15];
  await list.pickUp(count);
  await list.dropAt(onTab);
  await page.getByText('Copied 3 pages to the end of b.pdf.').waitFor();

  // Held over the tab, they bring it forward and can be placed.
  await page.getByRole('tab', { name: 'a.pdf' }).click();
  await list.tile(count - 3).click();
  await list.pickUp(count - 3);
  await list.carryTo(onTab);
  await page.getByRole('tab', { name: 'b.pdf', selected: true }).waitFor();
  await list.expectSelected([2, 3, 4], 4);
  await list.dropAt(await list.before(2));
  await page.getByText('Copied 1 page.').waitFor();
  await list.expectSelected([2], 5);
  expect(await savedOrder(page, paths[0]!)).toBe(`B ${count} 1 2 3`);
});

test.each(['grid', 'strip'] as const)('in the %s, a PDF and a photo are dropped between two pages', async kind => {
  const { page, folder, paths, list } = await start(kind, { 'a.pdf': numberedPages(2) });
  const files = [
    putFile(folder, 'b.pdf', pdfOfPages([{ text: 'B' }])),
    putFile(folder, 'notes.txt', Buffer.from('Notes')),
    putFile(folder, 'photo.JPG', await page.screenshot({ type: 'jpeg' })),
  ];
  await list.dropFiles(files, await list.before(2));
  await page.getByText('Only PDF, PNG and JPEG files can be added as pages (skipped notes.txt).').waitFor();
  await list.expectSelected([2, 3], 4);
  expect([await savedOrder(page, paths[0]!), await tabNames(page)]).toEqual(['1 B _ 2', ['a.pdf']]);
});

test('text in an open editor is on the copy of its page', async () => {
  const window = await EditWindow.open(numberedPages(1), 595);
  const { page } = window;
  await window.click([60, 54]);
  await page.locator('[aria-label="Paragraph text"]:focus').filter({ hasText: 'Page 1' }).waitFor();
  await page.keyboard.press('End');
  await page.keyboard.type('a');
  const strip = new PageList(page, 'strip');
  await strip.tile(1).press('Control+d');
  await strip.expectSelected([2], 2);
  expect(await savedOrder(page, window.path)).toBe('1a 1a');
});

test('the bookmarks follow their pages, and a dragged tile keeps no buttons', async () => {
  const { page, list, press } = await start('grid', { 'a.pdf': bookmarkedPdf([{ title: 'Annex', page: 0 }], { pageCount: 3 }) });
  await button(page, 'Bookmarks').dblclick();
  const bookmark = page.getByRole('treeitem');
  await expect.poll(() => bookmark.textContent()).toBe('Annex1');
  await list.tile(3).click();
  await page.keyboard.down('Control');
  await list.pickUp(1);
  await list.dropAt(await list.before(3));
  await page.keyboard.up('Control');
  await expect.poll(() => bookmark.textContent()).toBe('Annex2');
  await list.expectSelected([2], 3);
  await page.mouse.move(0, 0);
  await button(page, 'Delete this page').waitFor({ state: 'hidden' });
  await press('Control+z');
  await expect.poll(() => bookmark.textContent()).toBe('Annex1');
  await press('Home', 'Control+x');
  await list.expectSelected([1], 2);
  await bookmark.waitFor({ state: 'detached' });
  await press('End', 'Control+v');
  await list.expectSelected([3], 3);
  await expect.poll(() => bookmark.textContent()).toBe('Annex3');
  // Once the paste is undone, the next one brings the same page again, and no second one.
  await press('Control+z');
  await list.expectSelected([1], 3);
  await list.tile(2).click();
  await press('Control+v');
  await list.expectSelected([2], 3);
  await expect.poll(() => bookmark.textContent()).toBe('Annex2');
});

test('with many documents open, a click on the end of a tab shows its document and closes none', async () => {
  const folder = temporaryFolder();
  const names = Array.from({ length: 12 }, (_, index) => `paper ${index + 10}.pdf`);
  const { page } = await startForTest({ args: names.map(name => putFile(folder, name, numberedPages(1))) });
  await page.getByRole('tab', { name: names.at(-1) }).waitFor();
  const tab = page.getByRole('tab', { name: names[9] });
  const { width, height } = (await tab.boundingBox())!;
  await tab.click({ position: { x: width - 12, y: height / 2 } });
  await page.getByRole('tab', { name: names[9], selected: true }).waitFor();
  expect(await tabNames(page)).toEqual(names);
});
