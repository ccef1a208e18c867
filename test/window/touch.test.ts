// The real window under a finger.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { PageList } from '../support/window/PageList';
import { ToolWindow, type Place } from '../support/window/ToolWindow';
import { button, runCommand } from '../support/window/windowDriver';

/** Places are the window's. What stays in its place is a tap. */
async function fingerOn(page: Page): Promise<(from: Place, to?: Place) => Promise<void>> {
  const input = await page.context().newCDPSession(page);
  await input.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: Place[]) =>
    input.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y]) => ({ x, y })) });
  return async ([x, y], to) => {
    await touch('touchStart', [x, y]);
    for (let share = 1 / 8; to && share <= 1; share += 1 / 8) {
      await touch('touchMove', [x + (to[0] - x) * share, y + (to[1] - y) * share]);
    }
    // As a hand does. The pages would else go on scrolling, and the next tap would only stop them.
    await sleep(100);
    await touch('touchEnd');
  };
}

/** Only a touch that the browser makes of the mouse becomes a long one. */
async function holdFinger(page: Page, [x, y]: Place): Promise<void> {
  const input = await page.context().newCDPSession(page);
  await input.send('Emulation.setEmitTouchEventsForMouse', { enabled: true, configuration: 'mobile' });
  const send = (type: 'mousePressed' | 'mouseReleased') =>
    input.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 }).catch(() => {});
  void send('mousePressed');
  await sleep(800);
  void send('mouseReleased');
}

const TEXT = `50 440 60 60 re f BT /F1 12 Tf 20 TL 50 720 Td ${"(The quick brown fox jumps over the dog) ' ".repeat(10)} ET`;
const SQUARE = '/Annots[<</Subtype/Square/Rect[300 300 500 500]/IC[1 1 0]/C[1 0 0]>>]';
const ON_TEXT: Place = [100, 200];
const ON_SQUARE: Place = [400, 400];
const ON_DRAWING: Place = [80, 330];

test('a finger scrolls past text and comments, and acts only on what it has tapped', async () => {
  const window = await new ToolWindow(600).start('Edit', pdfOfPages([{ size: [600, 800], content: TEXT, entries: SQUARE }, {}]));
  const { page } = window;
  const finger = await fingerOn(page);
  const viewer = page.locator('.viewer');
  await window.zoom(1);
  for (const mode of ['Edit', 'Comment', 'Fill & Sign']) {
    await button(page, mode).click();
    await window.sharp();
    for (const place of [ON_TEXT, ON_SQUARE]) {
      await viewer.evaluate(element => element.scrollTo(0, 0));
      const [x, y] = await window.inWindow(place);
      await finger([x, y], [x, y - 100]);
      await expect.poll(() => viewer.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(50);
    }
    expect(await page.locator('.edit-frame, .annot-frame, .comment-selection-bar').count()).toBe(0);
  }
  await page.getByText('All changes saved').waitFor();

  await button(page, 'Comment').click();
  await runCommand(page, 'Marquee zoom');
  await finger(await window.inWindow([100, 200]), await window.inWindow([300, 300]));
  await expect.poll(async () => Number(await page.getByLabel('Zoom', { exact: true }).inputValue())).toBeGreaterThan(1);
  await window.zoom(1);
  await viewer.evaluate(element => element.scrollTo(0, 0));
  const [x, y] = await window.inWindow(ON_SQUARE);
  await finger([x, y]);
  await page.locator('.annot-frame').waitFor();
  await finger([x, y], [x, y + 60]);
  await page.getByText('Unsaved changes').waitFor();

  await button(page, 'Edit').click();
  await window.sharp();
  const drawing = await window.inWindow(ON_DRAWING);
  await finger(drawing);
  const left = async () => (await page.locator('.edit-frame').boundingBox())!.x;
  const before = await left();
  await finger(drawing, [drawing[0] + 100, drawing[1]]);
  await expect.poll(left).toBeGreaterThan(before + 50);

  await finger(await window.inWindow(ON_TEXT));
  await page.locator('[contenteditable]:focus').waitFor();
  await page.keyboard.press('Escape');
  await button(page, 'Add text').click();
  await finger(await window.inWindow(ON_TEXT));
  await expect.poll(() => page.locator('[contenteditable]:focus').allInnerTexts()).toEqual(['\n']);
  await page.keyboard.press('Escape');

  const moved: Place = [drawing[0] + 100, drawing[1]];
  await finger(moved);
  await page.locator('.edit-frame').waitFor();
  await holdFinger(page, moved);
  await page.getByRole('menuitem', { name: 'Bring to front' }).waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await holdFinger(page, await window.inWindow(ON_TEXT));
  await page.locator('[contenteditable]:focus').waitFor();
  await button(page, 'Comment').press('Enter');
  await button(page, 'Sticky note').press('Enter');
  await holdFinger(page, await window.inWindow([400, 200]));
  await page.getByLabel('Note text').and(page.locator(':focus')).waitFor();
});

test('a finger places a note, marks an area, and gets no buttons that come under it as it taps a page', async () => {
  const window = await new ToolWindow(600).start('Comment', pdfOfPages([{ size: [600, 800] }, {}]));
  const { page } = window;
  const finger = await fingerOn(page);
  await button(page, 'Sticky note').click();
  await finger(await window.inWindow([200, 400]));
  await page.getByLabel('Note text').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');
  await button(page, 'Callout').click();
  await finger(await window.inWindow([200, 400]));
  await page.getByLabel('New text').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');

  await button(page, 'Protect').click();
  await button(page, 'Mark area').click();
  await finger(await window.inWindow([100, 400]), await window.inWindow([300, 500]));
  await page.getByText('Area marked for redaction.').waitFor();

  await button(page, 'Organize').click();
  const tile = new PageList(page, 'grid').tile(2);
  await tile.dispatchEvent('pointerover', { pointerType: 'touch' });
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await tile.locator('.tile-actions').count()).toBe(0);
});
