// Comment mode in the real window, with 5,000 comments on 1,000 pages of text.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { book } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { button } from '../support/window/windowDriver';
import { medianOf, timed, type Figures } from './measure';
import { longestFrame, timeFromRelease } from './windowTimes';

const PAGE_COUNT = 1000;
const RUNS = 5;
/** Long enough for what the last step has started in the background. */
const REST_MS = 1500;
const COMMENTS = [
  '/Subtype/Highlight/Rect[56 755 300 769]/QuadPoints[56 769 300 769 56 755 300 755]',
  '/Subtype/Underline/Rect[56 727 300 741]/QuadPoints[56 741 300 741 56 727 300 727]',
  '/Subtype/Text/Rect[540 780 560 800]',
  '/Subtype/Square/Rect[510 400 570 440]/IC[1 1 0]',
  '/Subtype/Ink/Rect[510 100 570 140]/InkList[[512 102 540 138 568 102]]',
].map(entries => `<</Type/Annot${entries}/F 4/C[1 0.6 0]/T(Maria)/Contents(Please look at this once more.)>>`);

/** From Ctrl+O until the file's first page is sharp. */
async function firstPageMs(bytes: Uint8Array): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-bench-'));
  const file = join(folder, 'long.pdf');
  writeFileSync(file, bytes);
  const reader = await Reader.open(book(1));
  try {
    return await medianOf(RUNS, async () => {
      await sleep(REST_MS);
      reader.application.system.dialogs.answers.open.push([file]);
      const time = await timed(async () => {
        await reader.page.keyboard.press('Control+o');
        await reader.page.waitForFunction(
          () =>
            document.querySelector('[data-page="2"].page-box') && document.querySelector('[data-page="1"] > [aria-busy="false"]'),
        );
      });
      await reader.page.keyboard.press('Control+w');
      await reader.box(2).waitFor({ state: 'detached' });
      return time;
    });
  } finally {
    await reader.close();
    rmSync(folder, { recursive: true });
  }
}

async function panel({ page }: Reader): Promise<Figures> {
  const count = page.getByText(`${PAGE_COUNT * COMMENTS.length} comments`);
  const panelOpenLongestFrameMs = await longestFrame(page, async () => {
    await button(page, 'Comment').click();
    await count.waitFor();
  });
  const { x, y } = (await count.boundingBox())!;
  await page.mouse.move(x + 20, y + 200);
  const panelScrollLongestFrameMs = await longestFrame(page, async () => {
    for (let turn = 0; turn < 120; turn++) await page.mouse.wheel(0, turn < 60 ? 120 : 4000);
  });
  return { panelOpenLongestFrameMs, panelScrollLongestFrameMs };
}

async function tools(reader: Reader): Promise<Figures> {
  const { page } = reader;
  await reader.press('Inspector');
  await reader.zoom('fit-page');
  await sleep(REST_MS);
  const end = await reader.pointOn(1, 0.7, 0.85);
  async function sweepFrom(fx: number, fy: number): Promise<number> {
    await page.mouse.move(...(await reader.pointOn(1, fx, fy)));
    const longest = await longestFrame(page, async () => {
      await page.mouse.down();
      await page.mouse.move(...end, { steps: 90 });
      await page.mouse.up();
    });
    await sleep(2 * REST_MS);
    return longest;
  }
  const selectingLongestFrameMs = await sweepFrom(0.1, 0.2);
  const draggingLongestFrameMs = await sweepFrom(540 / 595, 0.5);
  await reader.press('Draw');
  const drawingLongestFrameMs = await sweepFrom(0.1, 0.2);

  await reader.press('Highlight text');
  let down = 0.3;
  const highlightSeenMs = await medianOf(RUNS, async () => {
    await sleep(REST_MS);
    down += 0.05;
    const [from, to] = [await reader.pointOn(1, 0.1, down), await reader.pointOn(1, 0.6, down)];
    const redrawn = ['[data-page="1"] > .page[aria-busy="true"]', '[data-page="1"] > .page[aria-busy="false"]'];
    return timeFromRelease(page, redrawn, () => reader.drag(from, to));
  });
  return { selectingLongestFrameMs, draggingLongestFrameMs, drawingLongestFrameMs, highlightSeenMs };
}

export default async function measure(): Promise<Figures> {
  const commented = book(PAGE_COUNT, COMMENTS);
  const firstPageWithCommentsRatio = (await firstPageMs(commented)) / (await firstPageMs(book(PAGE_COUNT)));
  const reader = await Reader.open(commented);
  try {
    await sleep(REST_MS);
    return { firstPageWithCommentsRatio, ...(await panel(reader)), ...(await tools(reader)) };
  } finally {
    await reader.close();
  }
}
