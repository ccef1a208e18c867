// Making scans smaller, and a long list of things to redact, with the window's share in both.
import { heapBytes } from '../../src/mupdf/library';
import { book } from '../support/fixtures/pdfFile';
import { scannedPages } from '../support/fixtures/scannedPages';
import { BALANCED } from '../support/fixtures/sizeFixture';
import { startTestEngine } from '../support/testEngine';
import { Reader } from '../support/window/Reader';
import { button, runCommand } from '../support/window/windowDriver';
import { medianOf, timed, type Figures } from './measure';

const SCANS = 20;

export default async function measure(): Promise<Figures> {
  const scans = await scannedPages(SCANS, 300);
  // The three parts run one after the other, so the reduction in the engine doesn't compete with
  // the windows for the processor.
  return { ...(await reducing(scans)), ...(await reducingInWindow(scans)), ...(await longResultList()) };
}

async function reducing(scans: Uint8Array): Promise<Figures> {
  const engine = await startTestEngine();
  const { docId } = await engine.open(scans);
  // Starts after the scans were opened, so `reducePageMs` is the reduction alone, divided by the
  // 20 pages.
  const from = performance.now();
  const { afterSize } = await engine.call('optimize.reduce', { docId, settings: BALANCED, baselineSize: scans.length });
  // The saving is the share that has gone: 10 MB reduced to 2 MB gives 1 - 2 / 10 = 0.8.
  return {
    reducePageMs: (performance.now() - from) / SCANS,
    reduceSavedRatio: 1 - afterSize / scans.length,
    reduceHeapBytes: heapBytes(),
  };
}

async function reducingInWindow(scans: Uint8Array): Promise<Figures> {
  const reader = await Reader.open(scans);
  const { page } = reader;
  // Shared by both series of leaps and never reset. The first goes to pages 4, 7 and 10, the
  // second to 13, 16 and 19, so each leap reaches a page not leapt to before, and the last still
  // lies within the 20 scans.
  let number = 1;
  const leap = () =>
    reader.viewer.evaluate(
      async (viewer, { number, count }) => {
        const from = performance.now();
        // Assumes pages of equal height: for page 4 it scrolls to 3/20 of the whole.
        viewer.scrollTop = ((number - 1) * viewer.scrollHeight) / count;
        // A page that isn't in the document yet finds nothing and counts as not ready, just like
        // one that is still busy.
        do await new Promise(requestAnimationFrame);
        while (!viewer.querySelector(`[data-page="${number}"] > [aria-busy="false"]`));
        return performance.now() - from;
      },
      { number: (number += 3), count: SCANS },
    );
  try {
    const aloneMs = await medianOf(3, leap);
    await runCommand(page, 'Reduce file size');
    await button(page.getByRole('dialog'), 'Reduce file size').click();
    // The second series may start only once the compressing has begun, or it would measure an idle
    // window again.
    await page.getByText('Compressing images').waitFor();
    const meanwhileMs = await medianOf(3, leap);
    const reduceCancelMs = await timed(async () => {
      await button(page, 'Cancel').click();
      await page.getByText('Current size').waitFor();
    });
    // 1 means that drawing is as fast during the reduction as without it. With 20 ms alone and 30
    // ms meanwhile the ratio is 1.5.
    return { drawingWhileReducingRatio: meanwhileMs / aloneMs, reduceCancelMs };
  } finally {
    await reader.close();
  }
}

async function longResultList(): Promise<Figures> {
  const reader = await Reader.open(book(100));
  const { page } = reader;
  try {
    await runCommand(page, 'Find and redact');
    // A single common letter, chosen to give more hits than the list takes. The wait below depends
    // on the notice that appears at 5000.
    await page.getByLabel('Text to find').fill('u');
    await page.keyboard.press('Enter');
    await page.getByText('Only the first 5000 results').waitFor();
    const resultsLongestFrameMs = await page.locator('.redaction-rows').evaluate(async list => {
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      let [longest, last] = [0, await nextFrame()];
      // 200 steps of 1/200 of the height go through the list to its end.
      for (let frame = 0; frame < 200; frame++) {
        list.scrollTop += list.scrollHeight / 200;
        // Every tenth frame, 20 times in all, also toggles the first input that the list holds at
        // that moment. The click comes before the wait for the next frame, so its cost falls into
        // the measured gap.
        if (frame % 10 === 0) list.querySelector('input')!.click();
        const now = await nextFrame();
        [longest, last] = [Math.max(longest, now - last), now];
      }
      return longest;
    });
    return { resultsLongestFrameMs };
  } finally {
    await reader.close();
  }
}
