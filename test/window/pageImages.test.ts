// What the pages look like on the real window's pixels.
import { expect, onTestFinished, test } from 'vitest';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { Reader } from '../support/window/Reader';

async function open(...args: Parameters<typeof Reader.open>): Promise<Reader> {
  const reader = await Reader.open(...args);
  onTestFinished(() => reader.close());
  return reader;
}
const isRed = (red: number, green: number) => red > 200 && green < 128;

test('a page of 5,000 × 5,000 points is drawn at every zoom, from images of a bounded size', async () => {
  const reader = await open(
    pdfOfPages([{ size: [5000, 5000], content: '1 0 0 rg 2490 0 20 5000 re f 0 0 1 rg 2499 0 2 5000 re f' }]),
  );
  await reader.zoom('fit-page');
  for (const zoom of [0.1, 0.25, 0.5, 0.75, 1, 2, 4, 8, 16, 32, 64]) {
    await reader.zoom(zoom);
    await reader.sharp(1);
    const stripe = await reader.pixelsWhere(zoom < 2 ? isRed : (red, _, blue) => red < 128 && blue > 200);
    const canvases = await reader
      .box(1)
      .locator('canvas')
      .evaluateAll((all: HTMLCanvasElement[]) => all.map(one => one.width * one.height));
    expect(Math.abs(stripe.right - stripe.left - ((zoom < 2 ? 20 : 2) * zoom * 4) / 3), `at zoom ${zoom}`).toBeLessThan(2);
    expect(
      canvases.reduce((sum, pixels) => sum + pixels),
      `at zoom ${zoom}`,
    ).toBeLessThan(30_000_000);
  }
  expect(await reader.page.locator('.toast').allTextContents()).not.toContainEqual(expect.stringMatching(/./));
});

test.each([1, 1.25, 2])('at %f device pixels a pixel, the screen shows the very pixels that were drawn', async pixelRatio => {
  const content = '1 0 0 rg BT /F1 9 Tf 275 424 Td (Sharp words) Tj ET';
  const reader = await open(pdfOfPages([{ size: [595.28, 841.89], content }]), { pixelRatio });
  // Scaling by a pixel, or a shift by half of one, would change the number of pixels that are all red.
  const drawn = () =>
    reader
      .box(1)
      .locator('canvas')
      .evaluateAll((all: HTMLCanvasElement[]) => {
        const pixels = (all.length > 1 ? all.slice(1) : all).map(
          one => one.getContext('2d')!.getImageData(0, 0, one.width, one.height).data,
        );
        let count = 0;
        for (const data of pixels)
          for (let at = 0; at < data.length; at += 4) count += Number(data[at]! > 200 && data[at + 1]! < 64);
        return count;
      });
  for (const rotation of [0, 90, 180]) {
    for (const zoom of ['fit-page', 1.5, 4] as const) {
      await reader.zoom(zoom);
      await reader.sharp(1);
      const { count } = await reader.pixelsWhere((red, green) => red > 200 && green < 64);
      expect(count, `turned by ${rotation} at zoom ${zoom}`).toBe(await drawn());
      if (zoom === 4) expect(count).toBeGreaterThan(500);
    }
    await reader.press('Rotate view');
  }
});

test('through zooms and changes no frame shows the page blank, or coarser than before', async () => {
  const reader = await open(pdfOfPages([{ text: 'Steady', size: [600, 600] }]));
  await reader.zoom(1);
  await reader.sharp(1);
  const watch = await reader.page.evaluateHandle(() => {
    const seen = { coarsest: Infinity };
    requestAnimationFrame(function look() {
      const { x, y, width, height } = document.querySelector('.viewer')!.getBoundingClientRect();
      const factors = [...document.querySelectorAll<HTMLCanvasElement>('.page canvas')].map(canvas => {
        const box = canvas.getBoundingClientRect();
        const coversMiddle =
          box.left <= x + width / 2 && box.right >= x + width / 2 && box.top <= y + height / 2 && box.bottom >= y + height / 2;
        return coversMiddle ? canvas.width / (6 * parseFloat(canvas.style.width)) : 0;
      });
      seen.coarsest = Math.min(seen.coarsest, Math.max(0, ...factors));
      requestAnimationFrame(look);
    });
    return seen;
  });
  await reader.press('Tools');
  for (const zoom of [1.5, 4, 8, 2]) {
    await reader.zoom(zoom);
    await reader.sharp(1);
    const painted = await reader.page.evaluateHandle(() => [
      new Promise(done => addEventListener('pellix:paint', () => done(true))),
    ]);
    await reader.press('Rotate page');
    await painted.evaluate(([paint]) => paint);
    await reader.sharp(1);
  }
  expect(await watch.evaluate(seen => seen.coarsest)).toBeGreaterThan(1.3);
});
