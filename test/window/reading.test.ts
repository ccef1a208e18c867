// A person opens files and reads them.
import { inflateSync } from 'node:zlib';
import type { Protocol } from 'devtools-protocol';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { missingFont } from '../support/fixtures/missingFont';
import { numberedPages, pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import { startTestEngine } from '../support/testEngine';
import { Reader } from '../support/window/Reader';
import {
  answerPrompt,
  button,
  drawnPage,
  expectCurrentPage,
  putFile,
  runCommand,
  startForTest,
  tabNames,
  withPassword,
} from '../support/window/windowDriver';

async function startWith(pdf: Uint8Array) {
  const application = await startForTest({ args: [putFile(temporaryFolder(), 'report.pdf', pdf)] });
  await drawnPage(application.page, 1).waitFor();
  return application;
}

function isInView(element: Locator): Promise<boolean> {
  return element.evaluate(node => {
    const { top, bottom } = node.getBoundingClientRect();
    const view = node.closest('.viewer')!.getBoundingClientRect();
    return top >= view.top && bottom <= view.bottom;
  });
}

/** For each sheet, the colours met on the way down the middle of its picture. A seam between strips would be one more. */
async function stripesOfSheets(job: Buffer): Promise<string[][]> {
  const engine = await startTestEngine();
  const { docId, pages } = await engine.open(job);
  return pages.map(({ index }) => {
    const colours: string[] = [];
    engine.context
      .get(docId)
      .pdf.findPage(index)
      .get('Resources', 'XObject')
      .forEach(picture => {
        const rowBytes = picture.get('Width').asNumber() * 3;
        const samples = inflateSync(picture.readRawStream().asUint8Array());
        for (let at = 3 * Math.floor(rowBytes / 6); at < samples.length; at += rowBytes)
          colours.push(samples.subarray(at, at + 3).join());
      });
    // The one row in which two halves meet is a blend.
    return colours.filter(
      (colour, row) => colour !== colours[row - 1] && (colour === colours[row + 1] || colours[row - 1] === colours[row + 1]),
    );
  });
}

async function pressAndArrive(page: Page, steps: [key: string, pageNumber: number][]): Promise<void> {
  for (const [key, number] of steps) {
    await page.keyboard.press(key);
    await expectCurrentPage(page, number);
  }
}

test('the first page of the file on the command line is drawn', async () => {
  const reader = await Reader.open(pdfOfPages([{ size: [400, 100], content: '1 0 0 rg 0 0 400 50 re f' }]));
  onTestFinished(() => reader.close());
  const red = await reader.pixelsWhere((red, green, blue) => red === 255 && green === 0 && blue === 0);
  const { y, width, height } = (await reader.box(1).boundingBox())!;
  expect(red.count / (width * height)).toBeCloseTo(0.5, 1);
  expect((red.top - y) / height).toBeCloseTo(0.5, 1);
  expect(await reader.page.title()).toBe('document.pdf - Pellix PDF');
});

test('letters of a font that the file only names are drawn, and the window says which page lacks some', async () => {
  const first = pageObject(2);
  const fonts = [missingFont(first, [...'םולש']), missingFont(first + 2, [...'Ꭰש'])];
  const pages = fonts.map(({ shown }, index) => ({
    content: `BT /T 40 Tf 50 700 Td ${shown} Tj ET`,
    resources: `/Font<</T ${first + 2 * index} 0 R>>`,
  }));
  const { page } = await startWith(pdfOfPages(pages, { objects: fonts.flatMap(({ objects }) => objects) }));
  await page.keyboard.press('End');
  await page.getByText('Page 2 can’t show all its letters').waitFor();
});

test('of two files one is protected, and both are read by keyboard alone', async () => {
  const folder = temporaryFolder();
  const secret = putFile(folder, 'secret.pdf', await withPassword(numberedPages(5), 'open', 'owner'));
  const { page } = await startForTest({ args: [putFile(folder, 'plain.pdf', numberedPages(3)), secret] });

  await page.getByRole('dialog').getByText('secret.pdf').waitFor();
  await answerPrompt(page, 'Enter document password', 'wrong');
  await answerPrompt(page, 'Incorrect password. Try again.', 'open');
  await expect.poll(() => tabNames(page)).toEqual(['plain.pdf', 'secret.pdf']);
  await drawnPage(page, 1).waitFor();
  await pressAndArrive(page, [
    ['PageDown', 2],
    ['End', 5],
    ['ArrowUp', 4],
  ]);

  while (!(await page.evaluate(() => document.activeElement?.role === 'tab'))) await page.keyboard.press('Shift+Tab');
  await pressAndArrive(page, [['ArrowLeft', 1]]);
  await page.getByRole('region', { name: 'plain.pdf' }).waitFor();
  await page.keyboard.press('Enter');
  await pressAndArrive(page, [
    ['End', 3],
    ['Control+w', 4],
    ['Home', 1],
  ]);
  expect(await tabNames(page)).toEqual(['secret.pdf']);
});

test('tabs are dragged into another order, and closed with the middle button', async () => {
  const folder = temporaryFolder();
  const { page } = await startForTest({ args: ['a.pdf', 'b.pdf', 'c.pdf'].map(name => putFile(folder, name, numberedPages(1))) });
  const tab = (name: string) => page.getByRole('tab', { name });
  await tab('c.pdf').waitFor();
  await tab('a.pdf').dragTo(tab('c.pdf'));
  await expect.poll(() => tabNames(page)).toEqual(['b.pdf', 'c.pdf', 'a.pdf']);
  await tab('b.pdf').click({ button: 'middle' });
  await expect.poll(() => tabNames(page)).toEqual(['c.pdf', 'a.pdf']);
  await page.getByRole('region', { name: 'c.pdf' }).waitFor();
});

test('files and tabs are dropped also when they are let go just as they reach their target', async () => {
  const { page } = await startWith(numberedPages(1));
  const session = await page.context().newCDPSession(page);
  async function dropOn(target: Locator, dragged: Pick<Protocol.Input.DragData, 'items' | 'files'>): Promise<void> {
    const data = { ...dragged, dragOperationsMask: 1 };
    const { x, y, width, height } = (await target.boundingBox())!;
    await session.send('Input.dispatchDragEvent', { type: 'dragEnter', x: 10, y: 500, data });
    await session.send('Input.dispatchDragEvent', { type: 'drop', x: x + width / 2, y: y + height / 2, data });
  }

  const files = ['a.pdf', 'b.pdf'].map(name => putFile(temporaryFolder(), name, numberedPages(1)));
  await dropOn(page.locator('.viewer'), { items: [], files });
  await expect.poll(() => tabNames(page)).toEqual(['report.pdf', 'a.pdf', 'b.pdf']);
  const docId = (await page.getByRole('region', { name: 'b.pdf' }).getAttribute('data-doc-id'))!;
  await dropOn(page.getByRole('tab').first(), { items: [{ mimeType: 'application/x-pellix-tab', data: docId }] });
  await expect.poll(() => tabNames(page)).toEqual(['b.pdf', 'report.pdf', 'a.pdf']);
});

test('the keys still turn pages after a click in the frame, and in a presentation begun in Edit mode', async () => {
  const { page } = await startWith(numberedPages(9));
  const controls = [button(page, 'Zoom out'), button(page, 'History'), button(page, 'Tools'), page.getByRole('tab')];
  for (const [index, control] of controls.entries()) {
    await control.click();
    await pressAndArrive(page, [['PageDown', index + 2]]);
  }
  await page.getByLabel('Zoom', { exact: true }).click();
  await page.getByRole('option', { name: '150%' }).click();
  await pressAndArrive(page, [['PageDown', 6]]);

  // Whoever works by keyboard stays on the button.
  await button(page, 'Next page').press('Enter');
  await pressAndArrive(page, [['Enter', 8]]);

  await button(page, 'Edit').click();
  await page.keyboard.press('F5');
  await page.locator('.mode-row').waitFor({ state: 'hidden' });
  await pressAndArrive(page, [['PageDown', 9]]);
});

test('a word is found, its hits are stepped through, and an edit leaves the view alone', async () => {
  const atTheFoot = 'BT /F1 18 Tf 40 30 Td (needle) Tj ET';
  const pages = Array.from({ length: 25 }, () => ({ text: 'hay', content: '' }));
  pages[1]!.text = 'a needle';
  pages[11]!.content = atTheFoot;
  pages[24]!.text = 'Needles';
  const { page } = await startWith(pdfOfPages(pages));
  const count = page.locator('.find-bar .count');
  async function expectHit(text: string, pageNumber: number): Promise<void> {
    await expect.poll(() => count.textContent()).toBe(text);
    await expectCurrentPage(page, pageNumber);
    await expect.poll(() => isInView(drawnPage(page, pageNumber).locator('.hit'))).toBe(true);
  }

  await page.keyboard.press('Control+f');
  await page.keyboard.type('needle');
  await expectHit('1 of 3', 2);
  await page.keyboard.press('Shift+Enter');
  await expectHit('3 of 3', 25);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await expectHit('2 of 3', 12);

  await button(page, 'Search results').click();
  await button(page, 'Page 25: needle').click();
  await expectHit('3 of 3', 25);
  await runCommand(page, 'Rotate page clockwise');
  // The former hits stay until the new ones are known, and those lie along the turned word.
  const isUpright = async () => {
    const { width, height } = (await drawnPage(page, 25).locator('.hit').boundingBox())!;
    return height > width;
  };
  await expect.poll(isUpright).toBe(true);
  await expect.poll(() => count.textContent()).toBe('3 of 3');
  await expectCurrentPage(page, 25);

  await page.keyboard.press('Control+f');
  await page.keyboard.type('x');
  await page.keyboard.press('Control+z');
  await expect.poll(() => page.getByLabel('Find text').inputValue()).toBe('needle');
  await page.getByRole('tab').getByLabel('Unsaved changes').waitFor();

  await page.getByLabel('Word').check();
  await expectHit('1 of 2', 2);
  await page.keyboard.press('Escape');
  await count.waitFor({ state: 'detached' });
  await pressAndArrive(page, [['End', 25]]);
});

test('a link is followed, and another one leads back', async () => {
  const link = (target: string) => `/Annots[<</Type/Annot/Subtype/Link/Rect[40 770 200 810]/Dest${target}>>]`;
  const pages = Array.from({ length: 8 }, (_, index) => ({ text: `Page ${index + 1}`, entries: '' }));
  pages[0]!.entries = link('/appendix');
  pages[6]!.entries = link(`[${pageObject(0)} 0 R/Fit]`);
  const { page } = await startWith(pdfOfPages(pages, { catalog: `/Dests<</appendix[${pageObject(6)} 0 R/Fit]>>` }));

  await drawnPage(page, 1).getByRole('button', { name: 'Open link' }).click();
  await expectCurrentPage(page, 7);
  await drawnPage(page, 7).getByRole('button', { name: 'Open link' }).press('Enter');
  await expectCurrentPage(page, 1);
});

test('pages turn in every layout and in a presentation, and the file opens again as it was left', async () => {
  const { page } = await startWith(numberedPages(7));
  for (const layout of ['single', 'two page', 'cover', 'continuous']) {
    await runCommand(page, 'Change page layout');
    await page.locator('.status-bar').getByText(layout).waitFor();
    await pressAndArrive(page, [
      ['PageDown', 2],
      ['PageDown', 3],
      ['End', 7],
      ['PageUp', 6],
      ['Home', 1],
    ]);
  }

  await page.keyboard.press('F5');
  await page.locator('.mode-row').waitFor({ state: 'hidden' });
  await pressAndArrive(page, [
    ['ArrowRight', 2],
    ['ArrowRight', 3],
  ]);
  await expect.poll(() => isInView(drawnPage(page, 3))).toBe(true);
  await page.keyboard.press('Control+w'); // ends the presentation, and closes no document
  await page.locator('.mode-row').waitFor();
  await page.getByLabel('Zoom', { exact: true }).selectOption('0.5');

  await button(page, 'Close report.pdf').click();
  await page.getByRole('button', { name: 'report.pdf' }).filter({ hasText: 'KB' }).click();
  await expectCurrentPage(page, 3);
  await page.locator('.status-bar').getByText('single').waitFor();
  expect(await page.getByLabel('Zoom', { exact: true }).inputValue()).toBe('0.5');
});

test('three pages are printed in the order written, one of them 5,000 points wide and high', async () => {
  const halves = (size: number, upper: string, lower: string) => ({
    size: [size, size] as [number, number],
    content: `${lower} rg 0 0 ${size} ${size} re f ${upper} rg 0 ${size / 2} ${size} ${size / 2} re f`,
  });
  const pdf = pdfOfPages([
    halves(200, '1 0 0', '0 1 0'),
    { text: 'Not printed' },
    halves(200, '0 0 1', '0 0 0'),
    halves(5000, '1 1 0', '0 1 1'),
  ]);
  const { page, system } = await startWith(pdf);

  await page.keyboard.press('Control+p');
  await answerPrompt(page, 'Print document', '3-4, 1');
  await expect.poll(() => system.printer.jobs.length, { timeout: 100_000 }).toBe(1);

  expect(await stripesOfSheets(system.printer.jobs[0]!.pdf)).toEqual([
    ['0,0,255', '0,0,0'],
    ['255,255,0', '0,255,255'],
    ['255,0,0', '0,255,0'],
  ]);
}, 120_000);
