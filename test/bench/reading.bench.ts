// Reading a document page by page: how soon each comes, what that takes of processor and memory, and the first save after it.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { book } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { runCommand } from '../support/window/windowDriver';
import { median, timed, type Figures } from './measure';
import { browserProcessIds, bytesHeld, processorMs } from './processes';

/**
 * Turns the pages of a document in a running window, then takes the other figures one after
 * another in that same window: memory, processor time at rest, the first save, and drawing in a
 * worker of its own. Each step leaves the window changed for the next, so their order is part of
 * what is measured. The process ids are collected once, after the reading, and serve all later
 * readings. At the end `mutool` draws the same bytes for comparison.
 */
const PAGES_READ = 18;
const PAGES_DRAWN = 8;
const READING_MS = 800;
const IDLE_SECONDS = 10;
const DPI = 144;

/** PELLIX_BENCH_FILE may name a real file of at least 20 pages. */
export default async function measure(): Promise<Figures> {
  const { PELLIX_BENCH_FILE } = process.env;
  const bytes = PELLIX_BENCH_FILE ? readFileSync(PELLIX_BENCH_FILE) : book(40);
  const reader = await Reader.open(bytes);
  try {
    const turns = [];
    for (let number = 2; number <= PAGES_READ; number++) turns.push(await pageDown(reader, number));
    const ids = [reader.application.processId, ...(await browserProcessIds(reader.page))];
    await sleep(3 * READING_MS);
    // The properties are evaluated in the order written, each await ending before the next begins.
    // With firstSave moved to the front, the memory figure would include what saving takes.
    return {
      pageDownMs: median(turns),
      memoryAfterReadingBytes: bytesHeld(ids),
      idleProcessorPerSecondMs: (await processorMs(ids, () => sleep(IDLE_SECONDS * 1000))) / IDLE_SECONDS,
      firstSaveMs: await firstSave(reader),
      ...(await drawingBesideNative(reader, ids, bytes)),
    };
  } finally {
    await reader.close();
  }
}

/** From the key until the frame in which the page is sharp. */
async function pageDown(reader: Reader, number: number): Promise<number> {
  await sleep(READING_MS);
  return reader.viewer.evaluate(async (viewer, number) => {
    const from = performance.now();
    viewer.dispatchEvent(new KeyboardEvent('keydown', { key: 'PageDown', bubbles: true }));
    // At least one frame passes before the first check, so a page that was already drawn still
    // costs a frame.
    do await new Promise(requestAnimationFrame);
    while (!viewer.querySelector(`[data-page="${number}"] > [aria-busy="false"]`));
    return performance.now() - from;
  }, number);
}

async function firstSave(reader: Reader): Promise<number> {
  await runCommand(reader.page, 'Rotate page clockwise');
  await sleep(4 * READING_MS);
  return timed(async () => {
    await reader.page.keyboard.press('Control+s');
    await reader.page.waitForFunction(() => document.querySelector('.toast')?.textContent.startsWith('Saved'));
  });
}

/** In a worker of the window that is ready. The ratio is left out where `mutool` is not installed. */
async function drawingBesideNative({ page }: Reader, ids: number[], bytes: Uint8Array): Promise<Figures> {
  // Arguments reach the page serialised, so the bytes travel as base64 text. The handle keeps
  // worker and buffer in the page, and this preparation stays out of the timed part.
  const prepared = await page.evaluateHandle(async text => {
    const worker = new Worker('/worker.js', { type: 'module', name: 'compiling' });
    await new Promise(resolve => (worker.onmessage = ({ data }) => data.type === 'ready' && resolve(data)));
    return { worker, bytes: Uint8Array.from(atob(text), letter => letter.charCodeAt(0)).buffer };
  }, Buffer.from(bytes).toString('base64'));
  await sleep(3 * READING_MS);
  const drawingProcessorMs = await processorMs(ids, () =>
    prepared.evaluate(
      async ({ worker, bytes }, { count, scale }) => {
        const call = (id: number, method: string, args: object) =>
          new Promise(resolve => {
            // Each call replaces the handler, so calls must run one after another. Messages
            // without `ok` are passed over, and a returned bitmap is closed at once so that drawn
            // pages don't pile up in memory.
            worker.onmessage = ({ data }) => 'ok' in data && resolve(data.result?.bitmap?.close());
            worker.postMessage({ type: 'call', id, method, args: { docId: 'measured', ...args }, priority: 0 });
          });
        await call(0, 'core.open', { bytes });
        // The scale is 144 / 72 = 2, and `mutool` is given the same 144, so both draw pages 1 to 8
        // at one resolution.
        for (let pageId = 1; pageId <= count; pageId++) await call(pageId, 'core.render', { pageId, scale, cache: false });
      },
      { count: PAGES_DRAWN, scale: DPI / 72 },
    ),
  );
  const nativeMs = await nativeDrawing(bytes);
  return { drawingProcessorMs, ...(nativeMs && { drawingRatio: drawingProcessorMs / nativeMs }) };
}

/** It works on one thread, so its time is its processor time. */
async function nativeDrawing(bytes: Uint8Array): Promise<number | undefined> {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-bench-'));
  const file = join(folder, 'document.pdf');
  writeFileSync(file, bytes);
  let status: number | null = null;
  const args = ['draw', '-q', '-r', String(DPI), '-F', 'ppm', '-o', '/dev/null', file, `1-${PAGES_DRAWN}`];
  const took = await timed(() => ({ status } = spawnSync('mutool', args)));
  rmSync(folder, { recursive: true });
  // If `mutool` can't be started, spawnSync doesn't throw but leaves the status null, which ends
  // here as undefined.
  return status === 0 ? took : undefined;
}
