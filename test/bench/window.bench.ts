// The window as a person meets it: opening a long file, switching tabs, finding one letter, and what closed files leave behind.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import type { DocumentInfo } from '../../src/shared/documents';
import type { Bridge } from '../../src/shared/requests';
import { book } from '../support/fixtures/pdfFile';
import { startApplication, type RunningApplication } from '../support/window/startApplication';
import { median, medianOf, type Figures } from './measure';
import { browserProcessIds, bytesHeld } from './processes';

/**
 * Drives the running application by clicks and keys, in one new window for speed and another for
 * memory. Files are written to a temporary folder and opened through the dialog, whose answer is
 * queued beforehand. Opening is timed twice, through the window and by a bare worker given the
 * same compiled library, so that the ratio shows what the window adds. The memory part compares
 * what the processes hold after the first and after the fiftieth closed file.
 */
declare const pellix: Bridge;

const RUNS = 9;
const LONG_PAGES = 1000;
/** The letter stands twice in each line. */
const [LETTER, HITS] = ['u', LONG_PAGES * 52 * 2];
const SHARP_PAGE = '.page-box[data-page="1"] > [aria-busy="false"]';
/** Time for what goes on in the background to end: thumbnails, reading ahead, a closed document's worker. */
const REST_MS = 2000;

export default async function measure(): Promise<Figures> {
  // The first window is stopped before the second starts, so neither takes time or memory from the
  // other.
  return { ...(await inNewWindow(speed)), ...(await inNewWindow(memory)) };
}

type Open = (name: string, pdf: Uint8Array) => Promise<void>;

async function inNewWindow(work: (page: Page, open: Open) => Promise<Figures>): Promise<Figures> {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-bench-'));
  const application = await startApplication();
  try {
    // The await is needed: with a bare return the finally block would stop the application while
    // the work still ran.
    return await work(application.page, (name, pdf) => openThroughDialog(application, join(folder, name), pdf));
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true });
  }
}

async function openThroughDialog({ page, system }: RunningApplication, path: string, pdf: Uint8Array): Promise<void> {
  writeFileSync(path, pdf);
  // The answer must be queued before the click that opens the dialog.
  system.dialogs.answers.open.push([path]);
  await page.locator('.mode-row').getByLabel('Open files').click();
  await page.locator(`.viewer[aria-label="${path.split('/').at(-1)}"] ${SHARP_PAGE}`).waitFor();
}

async function closeActiveTab(page: Page): Promise<void> {
  await page.getByRole('tab', { selected: true }).getByRole('button').click();
}

async function speed(page: Page, open: Open): Promise<Figures> {
  await open('short.pdf', book(20));
  await closeActiveTab(page);
  // This must come before long.pdf is opened, since it catches the next message to a worker, and
  // openDirectly needs what it keeps.
  await overhearLibrary(page);
  await open('long.pdf', book(LONG_PAGES));
  // A canvas 1190 pixels wide gives 1190 / 595 = 2. openDirectly draws at this scale, so both ways
  // produce a page of the same size.
  const scale = await page.locator(`${SHARP_PAGE} canvas`).evaluate((canvas: HTMLCanvasElement) => canvas.width / 595);

  const [throughWindow, direct]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    // Closes long.pdf, opened above or by the round before. The last round leaves it open for the
    // tab switches.
    await closeActiveTab(page);
    await sleep(REST_MS);
    direct.push(await openDirectly(page, scale));
    throughWindow.push(await timeUntilSharp(page.locator('.recent').getByRole('button', { name: 'long.pdf' }), 'long.pdf'));
  }

  await open('short.pdf', book(20));
  await sleep(REST_MS);
  let switches = 0;
  const tabSwitchMs = await medianOf(2 * RUNS + 1, async () => {
    // short.pdf was opened last, so the first switch goes to long.pdf and each one changes the
    // tab. The count is odd, 2 * 9 + 1 = 19, so the last switch ends on long.pdf, whose hits are
    // counted next.
    const name = switches++ % 2 ? 'short.pdf' : 'long.pdf';
    await sleep(300);
    return timeUntilSharp(page.getByRole('tab', { name }), name);
  });

  await page.getByLabel('Search results').click();
  return {
    openMs: median(throughWindow),
    openDirectlyMs: median(direct),
    openRatio: median(throughWindow) / median(direct),
    tabSwitchMs,
    findLongestFrameMs: await medianOf(3, () => longestFrameWhileFinding(page)),
  };
}

/** From a click on the element until the frame after that document's first page has become sharp. */
function timeUntilSharp(clicked: Locator, name: string): Promise<number> {
  return clicked.evaluate(async (element: HTMLElement, sharp) => {
    const from = performance.now();
    element.click();
    while (!document.querySelector(sharp)) await new Promise(requestAnimationFrame);
    // A frame callback runs before its frame is painted. The timeout lets that frame go first.
    await new Promise(resolve => setTimeout(resolve));
    return performance.now() - from;
  }, `.viewer[aria-label="${name}"] ${SHARP_PAGE}`);
}

/** Keeps the compiled PDF library that the window hands to its next worker. */
function overhearLibrary(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (library) {
      Object.assign(window, { library });
      // The original is put back before the message is passed on; otherwise the next line would
      // call this function again without end.
      Worker.prototype.postMessage = postMessage;
      this.postMessage(library);
    };
  });
}

/** The least that shows the newest recent file: read it, start a worker, open, and draw one page. */
function openDirectly(page: Page, scale: number): Promise<number> {
  return page.evaluate(async scale => {
    // long.pdf must be the newest recent file here. Asking for the list isn't timed.
    const [file] = await pellix.recent.list();
    const from = performance.now();
    const worker = new Worker('/worker.js', { type: 'module' });
    const exchange = <Result>(message: unknown, transfer: Transferable[] = []) =>
      new Promise<Result>((resolve, reject) => {
        // There is one handler for all answers, so an exchange must end before the next begins.
        // Messages that are neither ready nor carry a true or false `ok` are passed over.
        worker.onmessage = ({ data }) => {
          if (data.type === 'ready' || data.ok) resolve(data.result);
          else if (data.ok === false) reject(new Error(data.error));
        };
        worker.postMessage(message, transfer);
      });
    // Reading the file and starting the worker overlap, so the slower of the two sets the time,
    // not their sum.
    const [bytes] = await Promise.all([pellix.readFile(file!.handle), exchange(Reflect.get(window, 'library'))]);
    const call = { type: 'call', priority: 0 };
    // The buffer is transferred, not copied, and can't be used here afterwards.
    const { docId } = await exchange<DocumentInfo>({ ...call, id: 1, method: 'core.open', args: { bytes } }, [bytes]);
    await exchange({ ...call, id: 2, method: 'core.render', args: { docId, pageId: 1, scale, annots: true, forms: true } });
    const elapsed = performance.now() - from;
    worker.terminate();
    return elapsed;
  }, scale);
}

async function longestFrameWhileFinding(page: Page): Promise<number> {
  await page.keyboard.press('Control+f');
  await sleep(REST_MS);
  // Not awaited yet: the frames must be watched while the letter is typed below.
  const longest = page.locator('.find-bar > .count').evaluate(async (count, all) => {
    let [longest, last] = [0, await new Promise<number>(requestAnimationFrame)];
    // Goes on until the count has read "1 of 104000", from 1000 * 52 * 2, in ten frames, so that
    // the work just after the last hit is included. A different total would keep it waiting.
    for (let framesAfter = 0; framesAfter < 10; framesAfter += Number(count.textContent === all)) {
      const now = await new Promise<number>(requestAnimationFrame);
      [longest, last] = [Math.max(longest, now - last), now];
    }
    return longest;
  }, `1 of ${HITS}`);
  await page.keyboard.type(LETTER, { delay: 100 });
  await longest;
  await page.keyboard.press('Escape');
  return longest;
}

async function memory(page: Page, open: Open): Promise<Figures> {
  const sizes: number[] = [];
  // Only one file is open at a time, so a ratio well above 1 means that closed files leave
  // something behind.
  for (let number = 1; number <= 50; number++) {
    await open(`${number}.pdf`, book(100));
    await closeActiveTab(page);
    if (number === 1 || number === 50) sizes.push(await bytesInUse(page));
  }
  const [memoryAfterFirstBytes, memoryAfterFiftyBytes] = sizes as [number, number];
  return { memoryAfterFirstBytes, memoryAfterFiftyBytes, memoryRatio: memoryAfterFiftyBytes / memoryAfterFirstBytes };
}

async function bytesInUse(page: Page): Promise<number> {
  await sleep(2 * REST_MS);
  // Garbage not yet collected would count as memory held. The rest before lets background work
  // end, and the one after gives the processes time to settle.
  await (await page.context().newCDPSession(page)).send('HeapProfiler.collectGarbage');
  await sleep(REST_MS);
  return bytesHeld(await browserProcessIds(page));
}
