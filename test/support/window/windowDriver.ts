// What tests in the real window do again and again, in the words of a person in front of it.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import type { Bridge } from '../../../src/shared/requests';
import { startTestEngine } from '../testEngine';
import { startApplication, type RunningApplication, type StartOptions } from './startApplication';

declare const pellix: Bridge;

/** Ends with the test. An uncaught error in the page fails it. */
export async function startForTest(options: StartOptions): Promise<RunningApplication> {
  const application = await startApplication(options);
  const errors: string[] = [];
  application.page.on('pageerror', error => errors.push(error.stack ?? error.message));
  onTestFinished(async () => {
    await application.stop();
    expect(errors).toEqual([]);
  });
  return application;
}

/** Answers the file's path. */
export function putFile(folder: string, name: string, bytes: Uint8Array): string {
  writeFileSync(join(folder, name), bytes);
  return join(folder, name);
}

export async function withPassword(pdf: Uint8Array, userPassword: string, ownerPassword: string): Promise<Uint8Array> {
  const engine = await startTestEngine();
  const { docId } = await engine.open(pdf);
  const { bytes } = await engine.call('core.save', { docId, encryption: { mode: 'set', userPassword, ownerPassword } });
  return new Uint8Array(bytes);
}

export function button(within: Page | Locator, name: string): Locator {
  return within.getByRole('button', { name, exact: true });
}

/** The page of that number in the viewer, once it is sharp. */
export function drawnPage(page: Page, number: number): Locator {
  return page.locator(`.page-box[data-page="${number}"] > .page[aria-busy="false"]`);
}

export async function expectCurrentPage(page: Page, number: number): Promise<void> {
  await expect.poll(() => page.getByLabel('Page number').inputValue()).toBe(String(number));
  await drawnPage(page, number).waitFor();
}

export function tabNames(page: Page): Promise<(string | null)[]> {
  return page.getByRole('tab').evaluateAll(tabs => tabs.map(tab => tab.ariaLabel));
}

/** By a hand that isn't quite steady. */
export async function unsteadyClick({ mouse }: Page, [x, y]: [x: number, y: number]): Promise<void> {
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + 4, y + 4);
  await mouse.move(x, y);
  await mouse.up();
}

/** Moves a mouse whose button was released where the window didn't hear of it. */
export async function moveReleased(page: Page, [x, y]: [x: number, y: number]): Promise<void> {
  const input = await page.context().newCDPSession(page);
  await input.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y, button: 'none', buttons: 0 });
  await input.detach();
}

/** Through the command palette, by keyboard. */
export async function runCommand(page: Page, title: string): Promise<void> {
  await page.keyboard.press('Control+k');
  await page.getByLabel('Search commands').fill(title);
  await page.getByRole('option', { name: title, selected: true }).waitFor();
  await page.keyboard.press('Enter');
}

/** For a command whose dialog has its title. */
export async function openTool(page: Page, title: string): Promise<Locator> {
  await runCommand(page, title);
  const dialog = page.getByRole('dialog', { name: title });
  await dialog.waitFor();
  return dialog;
}

export async function answerPrompt(page: Page, title: string, text: string): Promise<void> {
  await page.getByRole('dialog', { name: title }).waitFor();
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

/** For an upright A4 page. */
export async function turnPage(page: Page, number: number): Promise<void> {
  await page.getByLabel('Page number').fill(String(number));
  await expectCurrentPage(page, number);
  await runCommand(page, 'Rotate page clockwise');
  await page.getByText('842 × 595 pt').waitFor();
}

/** Lets the shortest interval between recovery copies pass in a moment, and chooses it. */
export async function copyOften(page: Page): Promise<void> {
  await page.evaluate(() => {
    const { setInterval } = window;
    Object.assign(window, {
      setInterval: (tick: () => void, delay: number) => setInterval(tick, delay === 15_000 ? 100 : delay),
    });
  });
  await button(page, 'Settings').click();
  await page.getByLabel('Recovery interval').selectOption('15 seconds');
  await button(page, 'Close dialog').click();
}

/** The names of the documents that the next start would offer. */
export const recoverable = (page: Page) => page.evaluate(async () => (await pellix.recovery.list()).map(entry => entry.name));

/** Where the newest file would open again. The window tells it only once the view has stood still for a moment. */
export const lastSeenPage = (page: Page) => page.evaluate(async () => (await pellix.recent.list())[0]!.viewState!.page + 1);

export async function killWorkers(page: Page): Promise<void> {
  const ends = page.workers().map(async worker => {
    const closed = new Promise(resolve => worker.once('close', resolve));
    await worker.evaluate('reportError(new Error("Out of memory"))').catch(() => {}); // it may end before it has answered
    await closed;
  });
  await Promise.all(ends);
}

/** Between two places of a page, given as shares of its shown size. */
export async function dragOver(
  page: Page,
  number: number,
  [left, top, right, bottom]: number[],
  button?: 'right',
): Promise<void> {
  await page.getByLabel('Page number').fill(String(number));
  await expectCurrentPage(page, number);
  const { x, y, width, height } = (await drawnPage(page, number).boundingBox())!;
  await page.mouse.move(x + left! * width, y + top! * height);
  await page.mouse.down({ button });
  await page.mouse.move(x + right! * width, y + bottom! * height, { steps: 4 });
  await page.mouse.up({ button });
}
