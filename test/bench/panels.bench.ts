// The Bookmarks panel in the real window, with 5,000 bookmarks over 1,000 pages.
import type { Page } from 'playwright-core';
import { bookmarkedPdf, numberedBookmarks } from '../support/fixtures/bookmarkedPdf';
import { Reader } from '../support/window/Reader';
import { medianOf, type Figures } from './measure';

const PAGE_COUNT = 1000;
const RUNS = 5;

/** From a click on a button until the frame in which the row of that number has been painted with the title. */
function timeUntilRow(page: Page, button: string, row: number, title: string): Promise<number> {
  return page.getByRole('button', { name: button, exact: true }).evaluate(
    async (pressed: HTMLElement, { row, title }) => {
      const start = performance.now();
      pressed.click();
      do await new Promise(requestAnimationFrame);
      while (document.querySelector(`[data-row="${row}"] > .cut`)?.textContent !== title);
      await new Promise(resolve => setTimeout(resolve));
      return performance.now() - start;
    },
    { row, title },
  );
}

export default async function measure(): Promise<Figures> {
  const reader = await Reader.open(bookmarkedPdf(numberedBookmarks(5000, PAGE_COUNT), { pageCount: PAGE_COUNT }));
  const { page } = reader;
  try {
    const open = () => timeUntilRow(page, 'Bookmarks', 0, 'Bookmark 1');
    const bookmarksFirstOpenMs = await open();
    const bookmarksOpenMs = await medianOf(RUNS, () => reader.press('Bookmarks').then(open));
    await page.getByRole('treeitem').first().click();
    let row = 0;
    const bookmarkMoveMs = await medianOf(RUNS, () => timeUntilRow(page, 'Move down', ++row, 'Bookmark 1'));
    return { bookmarksFirstOpenMs, bookmarksOpenMs, bookmarkMoveMs };
  } finally {
    await reader.close();
  }
}
