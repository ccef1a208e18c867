import { expect, test } from 'vitest';
import { planImages, seenPart, tileRect, tilesOver } from './imagePlan';

const LETTER = { width: 612, height: 792 };

test.each([
  { why: 'a small page needs one image', zoom: 0.3, ratio: 1, plan: { quick: 0.4, sharp: 0.4, tiled: false } },
  { why: 'zoom 2 is drawn whole', zoom: 2, ratio: 2, plan: { quick: 1.1, sharp: 16 / 3, tiled: false } },
  { why: 'anything above comes in tiles', zoom: 2.01, ratio: 1, plan: { quick: 0.55, sharp: 2.68, tiled: true } },
  { why: 'and so does an image of over 24 megapixels', zoom: 2, ratio: 3, plan: { quick: 1.65, sharp: 8, tiled: true } },
  { why: 'nothing is finer than the engine draws', zoom: 32, ratio: 2, plan: { quick: 1.1, sharp: 64, tiled: true } },
])('$why', ({ zoom, ratio, plan }) => {
  expect(planImages(LETTER, zoom, ratio)).toEqual({
    ...plan,
    quick: expect.closeTo(plan.quick),
    sharp: expect.closeTo(plan.sharp),
  });
});

test.each([
  { width: 5000, height: 5000 },
  { width: 14400, height: 14400 },
  { width: 14400, height: 100 },
])('no whole image of a page of $width × $height points is too large for a canvas', page => {
  for (const zoom of [0.1, 0.5, 1, 2, 64]) {
    const { quick, sharp, tiled } = planImages(page, zoom, 2);
    const factor = tiled ? quick : sharp;
    expect(page.width * factor * page.height * factor).toBeLessThanOrEqual(24_000_000);
    expect(page.width * factor).toBeLessThanOrEqual(16_384);
  }
});

test.each([
  { rotation: 0, seen: [10, 20, 110, 70] },
  { rotation: 90, seen: [20, 682, 70, 782] },
  { rotation: 180, seen: [502, 722, 602, 772] },
  { rotation: 270, seen: [542, 10, 592, 110] },
] as const)('the part of the upright page that a view turned by $rotation shows', ({ rotation, seen }) => {
  expect(seenPart(LETTER, { x: 40, y: 80, width: 400, height: 200 }, 4, rotation)).toEqual(seen);
});

test('tiles cover what is seen first, then one more to the right and below, and end with the page', () => {
  expect(tilesOver({ width: 300, height: 900 }, [130, -50, 200, 100], 4).map(Object.values)).toEqual([
    [512, 0, 512, 512],
    [1024, 0, 176, 512],
    [512, 512, 512, 512],
    [1024, 512, 176, 512],
  ]);
  expect(tilesOver(LETTER, [0, 900, 600, 1200], 4)).toEqual([]);
});

test.each([10 / 3, 4.4, 21.333333, 64])('the engine rounds a tile back to its own pixels at factor %f', factor => {
  for (let x = 0; x < 5000 * factor; x += 512) {
    const [x0, , x1] = tileRect({ x, y: 0, width: 512, height: 512 }, factor);
    expect([Math.floor(x0 * factor), Math.ceil(x1 * factor)]).toEqual([x, x + 512]);
  }
});
