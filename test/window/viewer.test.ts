// Moving through a document in the real window.
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { numberedPages, pageObject, pdfOfPages, type PageSketch } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';

const near = (value: number, slack = 1.5) =>
  expect.toSatisfy((found: number) => Math.abs(found - value) <= slack, `about ${value}`);

describe('a short document', () => {
  let reader: Reader;
  const link = (row: number, target: string) => `<</Subtype/Link/Rect[40 ${700 - 30 * row} 200 ${720 - 30 * row}]${target}>>`;
  const links = [
    link(0, '/Dest/chapter'),
    link(1, '/A<</S/URI/URI(#page=99)>>'),
    link(2, '/A<</S/URI/URI(https://example.org/)>>'),
  ];

  beforeAll(async () => {
    const pages: PageSketch[] = Array.from({ length: 7 }, (_, index) => ({ text: `Page ${index + 1}` }));
    pages[0]!.entries = `/Annots[${links.join('')}]`;
    pages[4]!.content = 'BT /F1 12 Tf 480 30 Td (footnote) Tj ET';
    reader = await Reader.open(pdfOfPages(pages, { catalog: `/URI<</Base()>>/Dests<</chapter[${pageObject(3)} 0 R/Fit]>>` }));
  });
  afterAll(() => reader.close());
  beforeEach(async () => {
    await reader.zoom(1);
    await reader.viewer.press('Home');
  });

  test('turns its pages by keyboard in every layout', async () => {
    await reader.zoom('fit-page');
    const rowOfThird = { continuous: [3], single: [3], 'two page': [3, 4], cover: [2, 3] };
    for (const [layout, row] of Object.entries(rowOfThird)) {
      expect(await reader.page.locator('.status-bar .layout').textContent()).toBe(layout);
      for (const key of ['End', 'Home', 'PageDown', 'ArrowRight', 'ArrowDown', 'ArrowUp']) await reader.viewer.press(key);
      await reader.sharp(3);
      const atTop = await reader.page.locator('.page-box').evaluateAll(boxes => {
        const top = document.querySelector('.viewer')!.getBoundingClientRect().top;
        return boxes.filter(box => Math.abs(box.getBoundingClientRect().top - top - 23) < 2).map(box => Number(box.dataset.page));
      });
      expect({ layout, current: await reader.currentPage(), atTop }).toEqual({ layout, current: 3, atTop: row });
      await reader.press('Change page layout');
    }
  });

  test('keeps a chosen last page current, though it cannot be scrolled to the top', async () => {
    await reader.zoom(0.25);
    await reader.goTo(7);
    await reader.frames();
    expect(await reader.currentPage()).toBe(7);
    await reader.viewer.hover();
    await reader.page.mouse.wheel(0, -3000);
    await expect.poll(() => reader.currentPage()).toBe(1);
  });

  test('shows the foot of a tall page to the keyboard', async () => {
    await reader.viewer.press('Shift+ArrowDown');
    expect((await reader.placeOf(1)).y).toEqual(near(24 - 60));
  });

  test('follows its links', async () => {
    const buttons = reader.page.getByRole('button', { name: /^Open link / });
    expect(await buttons.nth(0).getAttribute('title')).toBe('Go to page 4');
    await buttons.nth(0).click();
    expect([await reader.currentPage(), (await reader.placeOf(4)).y]).toEqual([4, near(22)]);
    await reader.page.keyboard.press('Home');
    await buttons.nth(1).click();
    expect(await reader.currentPage()).toBe(7);
    await reader.page.keyboard.press('Home');
    reader.application.system.dialogs.answers.message.push('Open link');
    await buttons.nth(2).click();
    await expect.poll(() => reader.application.system.openedLinks).toEqual(['https://example.org/']);

    await reader.press('Hand tool');
    for (const delay of [0, 400]) {
      await reader.page.keyboard.press('Home');
      await expect.poll(() => reader.currentPage()).toBe(1);
      const { x, y } = (await buttons.nth(0).boundingBox())!;
      await reader.page.mouse.click(x + 5, y + 5, { delay });
      await expect.poll(() => reader.currentPage()).toBe(4);
    }
    await reader.press('Hand tool');
  });

  test('scrolls to a hit in the far corner of its page', async () => {
    await reader.zoom(4);
    await reader.viewer.press('Control+f');
    await reader.page.getByLabel('Find text').fill('footnote');
    const hit = reader.box(5).locator('.hit');
    await reader.sharp(5);
    const { x, width } = (await hit.boundingBox())!;
    const ink = await reader.pixelsWhere((red, green) => red < 60 && green < 60);
    expect([await reader.currentPage(), ink.left, ink.right]).toEqual([5, near(x, 4), near(x + width, 4)]);
    await reader.page.getByRole('button', { name: 'Close find' }).click();
  });

  test('zooms around the pointer by wheel, and to a rectangle', async () => {
    const pointer = await reader.pointOn(1, 0.5, 0.4);
    await reader.page.mouse.move(...pointer);
    await reader.page.keyboard.down('Control');
    await reader.page.mouse.wheel(0, -100);
    await reader.page.keyboard.up('Control');
    await expect.poll(async () => (await reader.placeOf(1)).width).toEqual(near((595 * 1.1 * 4) / 3));
    expect(await reader.pointOn(1, 0.5, 0.4)).toEqual(pointer.map(value => near(value)));

    const isArmed = async () => (await reader.viewer.getAttribute('class'))!.includes('marquee');
    await reader.viewer.press('z');
    await expect.poll(isArmed).toBe(true);
    // Who has pressed it by mistake goes on without.
    await reader.viewer.press('Escape');
    await expect.poll(isArmed).toBe(false);

    await reader.viewer.press('z');
    await reader.drag(await reader.pointOn(1, 0.4, 0.3), await reader.pointOn(1, 0.6, 0.4));
    const { x, width } = await reader.placeOf(1);
    const viewWidth = await reader.viewer.evaluate(viewer => viewer.clientWidth);
    expect([x + 0.4 * width, x + 0.6 * width]).toEqual([near(0, 8), near(viewWidth, 8)]);
    expect(await isArmed()).toBe(false);
  });

  test('pans with Space held and with the middle button, but leaves Space to a button', async () => {
    await reader.page.keyboard.down('Space');
    await reader.drag([800, 600], [800, 500]);
    await reader.page.keyboard.up('Space');
    const release = await reader.page.evaluateHandle(() => ({
      event: new Promise<Event>(resolve => addEventListener('pointerup', resolve, { once: true })),
    }));
    await reader.drag([800, 600], [800, 550], 'middle');
    expect(await release.evaluate(async ({ event }) => (await event).defaultPrevented)).toBe(true); // or Linux would paste what is selected
    await reader.drag([800, 600], [800, 400]);
    expect((await reader.placeOf(1)).y).toEqual(near(24 - 150));

    await reader.page.getByRole('button', { name: 'Next page' }).press('Space');
    expect(await reader.currentPage()).toBe(2);
  });

  test('keeps the page with the focus on it, however far away', async () => {
    await reader.page
      .getByRole('button', { name: /^Open link / })
      .first()
      .focus();
    await reader.viewer.evaluate(viewer => viewer.scrollTo(0, viewer.scrollHeight));
    await reader.sharp(7);
    expect([await reader.box(1).locator('.page-link:focus').count(), await reader.box(2).locator('canvas').count()]).toEqual([
      1, 0,
    ]);
  });
});

test('the last pages of a very long document are reached at the largest zoom', async () => {
  const reader = await Reader.open(numberedPages(2000));
  onTestFinished(() => reader.close());
  await reader.zoom(64);
  await reader.goTo(1999);
  await reader.sharp(1999);
  await reader.frames();
  expect([await reader.currentPage(), (await reader.placeOf(1999)).y]).toEqual([1999, near(22)]);

  await reader.goTo(1000);
  await reader.viewer.hover();
  for (const turns of [1, 2]) {
    await reader.page.mouse.wheel(0, 120);
    await expect.poll(async () => (await reader.placeOf(1000)).y).toEqual(near(22 - 120 * turns));
    await reader.frames();
  }

  // As a fast thumb does.
  await reader.viewer.evaluate(async viewer => {
    for (const share of [0.6, 0.7, 0.8, 0.9, 1]) {
      viewer.scrollTo(0, share * viewer.scrollHeight);
      await new Promise(requestAnimationFrame);
    }
  });
  await reader.sharp(2000);
  const { y, height } = await reader.placeOf(2000);
  expect([await reader.currentPage(), y + height + 24]).toEqual([
    2000,
    near(await reader.viewer.evaluate(viewer => viewer.clientHeight)),
  ]);
});
