// The Organize grid in the real window, with 1,000 pages of text.
import type { Page } from 'playwright-core';
import { book } from '../support/fixtures/pdfFile';
import { PageList } from '../support/window/PageList';
import { Reader } from '../support/window/Reader';
import { button } from '../support/window/windowDriver';
import { medianOf, type Figures } from './measure';
import { longestFrame } from './windowTimes';

const RUNS = 5;

/** From the click on the mode until the frames in which the grid, and all thumbnails in its view, have been painted. */
function timeOpening(page: Page): Promise<Figures> {
  // Clicking and timing both happen inside the window, so no messages between the test and the
  // browser are counted.
  return button(page, 'Organize').evaluate(async (mode: HTMLElement) => {
    const start = performance.now();
    async function until(isSeen: () => boolean): Promise<number> {
      do await new Promise(requestAnimationFrame);
      while (!isSeen());
      // Callbacks of `requestAnimationFrame` run before the frame is painted. The timeout lets
      // that painting happen before the clock is read.
      await new Promise(resolve => setTimeout(resolve));
      return performance.now() - start;
    }
    const canvases = () => [...document.querySelectorAll<HTMLElement>('.organize canvas')];
    // A thumbnail counts as missed while it is hidden and its tile begins above the lower edge of
    // the window. The parent is measured because a hidden canvas has no box of its own.
    const isMissed = (canvas: HTMLElement) => canvas.hidden && canvas.parentElement!.getBoundingClientRect().top < innerHeight;
    mode.click();
    // The order matters: `some` is false for an empty list, so without the first wait the second
    // could end before there is any canvas. Both times count from the same click, so the second
    // includes the first.
    return {
      gridSeenMs: await until(() => canvases().length > 0),
      gridThumbnailsMs: await until(() => !canvases().some(isMissed)),
    };
  });
}

async function timeDrop(grid: PageList): Promise<number> {
  // The id identifies the page wherever it goes, while tile 2 is just a position that holds
  // another page after the drop.
  const id = await grid.tile(2).getAttribute('data-page-id');
  await grid.pickUp(2);
  await grid.dropAt(await grid.before(5));
  // Taking page 2 out and putting it before page 5 gives 1, 3, 4, 2, 5, so it has to turn up in
  // fourth place.
  await grid.list.locator(`[aria-posinset="4"][data-page-id="${id}"]`).waitFor();
  await grid.page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))));
  // The figure is the grid's own measurement, read after a frame has passed. The waiting above
  // isn't part of it.
  return Number(await grid.page.locator('.grid-stats').getAttribute('data-last-op-ms'));
}

async function repeat(times: number, step: (count: number) => Promise<unknown>): Promise<void> {
  for (let count = 0; count < times; count++) await step(count);
}

export default async function measure(): Promise<Figures> {
  const reader = await Reader.open(book(1000));
  const { page } = reader;
  const grid = new PageList(page, 'grid');
  try {
    const opening = await timeOpening(page);
    // The counter of drawn thumbnails is read once those in view are there. Later differences then
    // show what the moves and the rotation caused.
    const atFirst = await grid.renders();
    const pageDroppedMs = await medianOf(RUNS, () => timeDrop(grid));
    const afterMoves = await grid.renders();
    await page.keyboard.press('Control+r');
    // Waits for the counter to leave its old value, the sign that drawing after the turn has
    // begun. The 30 frames that follow give the other thumbnails time to be counted too.
    await page.locator(`.grid-stats:not([data-renders="${afterMoves}"])`).waitFor({ state: 'attached' });
    await reader.frames(30);
    const afterTurn = await grid.renders();

    const selectAllFrameMs = await longestFrame(page, () => page.keyboard.press('Control+a'));
    // Follows Control+a, so the drag starts with everything selected.
    await grid.pickUp(1);
    const [x, y] = await grid.before(1);
    // Twenty steps, 0 to 19, carry the pages up to 665 pixels right and 380 down from where they
    // were picked up.
    const dragFrameMs = await longestFrame(page, () => repeat(20, step => grid.carryTo([x + 35 * step, y + 20 * step])));
    // Ends the drag before the wheel is used, so that scrolling is measured by itself.
    await page.mouse.up();
    const scrollFrameMs = await longestFrame(page, () => repeat(80, () => page.mouse.wheel(0, 240)));
    const slider = (await page.getByLabel('Thumbnail size').boundingBox())!;
    await page.mouse.move(slider.x + slider.width / 4, slider.y + slider.height / 2);
    await page.mouse.down();
    // From a quarter of its width the slider is pulled to the left end in turn 0 and to the right
    // end in turn 1, with 30 mouse moves for each.
    const sliderFrameMs = await longestFrame(page, () =>
      repeat(2, turn => page.mouse.move(slider.x + turn * slider.width, slider.y, { steps: 30 })),
    );
    return {
      ...opening,
      pageDroppedMs,
      rendersAfterMove: afterMoves - atFirst,
      rendersAfterRotation: afterTurn - afterMoves,
      selectAllFrameMs,
      dragFrameMs,
      scrollFrameMs,
      sliderFrameMs,
    };
  } finally {
    await reader.close();
  }
}
