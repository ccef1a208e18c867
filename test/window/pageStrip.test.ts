// The page strip in the real window.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';
import { unsteadyClick } from '../support/window/windowDriver';

let reader: Reader;
beforeAll(async () => {
  const pages = Array.from({ length: 1000 }, (_, index) => ({ text: `Page ${index + 1}` }));
  reader = await Reader.open(pdfOfPages(pages, { catalog: '/PageLabels<</Nums[0<</S/r>>1<</S/D/St 2>>]>>' }));
});
afterAll(() => reader.close());

const strip = () => reader.page.getByRole('listbox', { name: 'Page thumbnails' });
const tile = (number: number) => strip().locator(`[aria-posinset="${number}"]`);
const numbersOf = (selector: string) =>
  strip()
    .locator(selector)
    .evaluateAll(tiles => tiles.map(one => Number(one.ariaPosInSet)));
const renders = async () => Number(await reader.page.locator('.strip-stats').getAttribute('data-renders'));
const allDrawn = () => expect.poll(() => strip().locator('canvas[hidden]').count()).toBe(0);

test('draws the tiles near its view only, and gives the first one to the recent files', async () => {
  await allDrawn();
  expect(await renders()).toBeLessThan(10);
  expect([await tile(1).getAttribute('aria-label'), await tile(2).getAttribute('aria-label')]).toEqual([
    'Page 1, labelled i',
    'Page 2',
  ]);
  const folder = join(reader.application.userData, 'thumbnails');
  await expect.poll(() => existsSync(folder) && readdirSync(folder)).toEqual([expect.stringMatching(/\.png$/)]);
});

test('draws only the changed page again, and none for an undo', async () => {
  const before = await renders();
  const width = () =>
    tile(1)
      .locator('canvas')
      .evaluate((canvas: HTMLCanvasElement) => canvas.width);
  const upright = await width();
  await reader.press('Tools');
  await reader.press('Rotate page');
  await expect.poll(width).not.toBe(upright);
  await reader.viewer.press('Control+z');
  await expect.poll(width).toBe(upright);
  expect(await renders()).toBe(before + 1);
});

test('selects by mouse and keys, and turns the viewer along', async () => {
  const placeOf = async (number: number): Promise<[number, number]> => {
    const { x, y } = (await tile(number).boundingBox())!;
    return [x + 30, y + 30];
  };
  await unsteadyClick(reader.page, await placeOf(2));
  await expect.poll(() => reader.currentPage()).toBe(2);
  await reader.page.keyboard.down('Control');
  await unsteadyClick(reader.page, await placeOf(3));
  await reader.page.keyboard.up('Control');
  await reader.page.keyboard.press('Shift+ArrowDown');
  expect([await numbersOf('[aria-selected="true"]'), await numbersOf(':focus'), await reader.currentPage()]).toEqual([
    [3, 4],
    [4],
    4,
  ]);

  await reader.page.keyboard.press('End');
  await reader.page.keyboard.press('ArrowUp');
  await reader.sharp(999);
  expect([await numbersOf('[aria-selected="true"]'), await numbersOf(':focus'), await reader.currentPage()]).toEqual([
    [999],
    [999],
    999,
  ]);
});

test('keeps the keys after a dialog has given the focus back', async () => {
  await reader.page.keyboard.press('Control+k');
  await reader.page.getByRole('dialog').press('Escape');
  await reader.page.keyboard.press('Home');
  await reader.page.keyboard.press('ArrowDown');
  expect([await numbersOf(':focus'), await reader.currentPage()]).toEqual([[2], 2]);
});

test('follows the current page without taking the focus', async () => {
  await reader.goTo(500);
  const [area, current] = [(await reader.page.locator('.page-strip-area').boundingBox())!, (await tile(500).boundingBox())!];
  expect(current.y >= area.y && current.y + current.height <= area.y + area.height).toBe(true);
  expect([await numbersOf('[aria-current="page"]'), await numbersOf(':focus')]).toEqual([[500], []]);
});

test('stands at the current page after a presentation, with its pictures', async () => {
  const { page } = reader;
  await page.keyboard.press('F5');
  await strip().waitFor({ state: 'hidden' });
  await page.keyboard.press('End');
  await reader.sharp(1000);
  await page.keyboard.press('Escape');
  const isInView = async () => {
    const [area, current] = [await page.locator('.page-strip-area').boundingBox(), await tile(1000).boundingBox()];
    return area && current && current.y >= area.y && current.y + current.height <= area.y + area.height;
  };
  await expect.poll(isInView).toBe(true);
  await tile(1000).locator('canvas:not([hidden])').waitFor();
});
