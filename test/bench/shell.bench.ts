// How soon the window can be used, and how fast a large file crosses between the disk and the page.
import { randomBytes } from 'node:crypto';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findChromium } from '../../src/desktop/chromium/findChromium';
import type { Bridge } from '../../src/shared/requests';
import { book } from '../support/fixtures/pdfFile';
import { startApplication } from '../support/window/startApplication';
import { startDisplay } from '../support/window/startDisplay';
import { median, medianOf, timed, type Figures } from './measure';

declare const pellix: Bridge;

const RUNS = 5;
const LARGE_BYTES = 100_000_000;

export default async function measure(): Promise<Figures> {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-bench-'));
  try {
    const startMs = await laterStarts(() => timeOurStart(join(folder, 'data')));
    const emptyBrowserMs = await laterStarts(() => timeEmptyBrowser(join(folder, 'profile')));
    writeFileSync(join(folder, 'book.pdf'), book(20));
    const firstPageMs = await laterStarts(() => timeOurStart(join(folder, 'data'), join(folder, 'book.pdf')));
    const ratios = { startRatio: startMs / emptyBrowserMs, firstPageRatio: firstPageMs / emptyBrowserMs };
    const shown = await timeShownWindow(folder);
    return { startMs, firstPageMs, emptyBrowserMs, ...ratios, ...shown, ...(await timeLargeFile(folder)) };
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  }
}

/** The first start makes the profile, and doesn't count. */
async function laterStarts(start: () => Promise<number>): Promise<number> {
  await start();
  return medianOf(RUNS, start);
}

/** As a person waits: in a window on a screen, beside an empty browser's. The two take turns, so that other work slows both. */
async function timeShownWindow(folder: string): Promise<Figures> {
  const { env, stop } = await startDisplay();
  const [ours, empty]: [number[], number[]] = [[], []];
  for (let run = 0; run <= RUNS; run++) {
    const ms = await timeOurStart(join(folder, 'shown data'), join(folder, 'book.pdf'), env);
    const emptyMs = await timeEmptyBrowser(join(folder, 'shown profile'), env);
    if (run === 0) continue; // it makes the profiles
    ours.push(ms);
    empty.push(emptyMs);
  }
  stop();
  const [shownFirstPageMs, shownEmptyBrowserMs] = [median(ours), median(empty)];
  return { shownFirstPageMs, shownEmptyBrowserMs, shownFirstPageRatio: shownFirstPageMs / shownEmptyBrowserMs };
}

/** From `npm start`'s script to the start screen, or to a file's sharp first page. */
async function timeOurStart(userData: string, file?: string, env?: NodeJS.ProcessEnv): Promise<number> {
  const from = performance.now();
  const { page, stop } = await startApplication({ userData, args: file ? [file] : [], env });
  await page.waitForFunction(sign => document.querySelector(sign), file ? '.page[aria-busy="false"]' : 'main button');
  const took = performance.now() - from;
  await stop();
  return took;
}

async function timeEmptyBrowser(profile: string, display?: NodeJS.ProcessEnv): Promise<number> {
  const from = performance.now();
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium(),
    headless: !display,
    env: { ...process.env, ...display },
  });
  await context.pages()[0]!.waitForFunction(() => document.body);
  const took = performance.now() - from;
  await context.close();
  return took;
}

/** The way to the disk is that of an attachment, which is written, synced and read back, but not parsed. */
async function timeLargeFile(folder: string): Promise<Figures> {
  const path = join(folder, 'large.pdf');
  writeFileSync(path, randomBytes(LARGE_BYTES));
  const { page, system, stop } = await startApplication();
  try {
    system.dialogs.answers.open.push([path]);
    const handle = await page.evaluate(async () => (await pellix.openDialog())[0]!.handle);
    const bytes = await page.evaluateHandle(handle => pellix.readFile(handle), handle);
    const read = () => page.evaluate(async handle => void (await pellix.readFile(handle)), handle);
    const write = () => {
      system.dialogs.answers.save.push(join(folder, 'copy.bin'));
      return bytes.evaluate(bytes => pellix.p4b.saveAs({ suggestedName: 'copy.bin', bytes, kind: 'any' }));
    };
    return {
      diskToPage100MbMs: await medianOf(RUNS, () => timed(read)),
      pageToDisk100MbMs: await medianOf(RUNS, () => timed(write)),
    };
  } finally {
    await stop();
  }
}
