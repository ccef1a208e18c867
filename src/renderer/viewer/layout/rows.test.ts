/*
 * Checks how pages are grouped and measured in rows, then sends points through `locate` and back
 * through `place`. Pages are 600 × 800 pixels, so the expected numbers follow from margins of 24
 * and gaps of 20.
 */
import { expect, test } from 'vitest';
import type { ViewState } from '../../../shared/files';
import { contentSize, layOutRows, locate, place } from './rows';

// At this zoom a point is a pixel.
const VIEW: ViewState = { page: 0, zoom: 0.75, rotation: 0, layout: 'continuous' };
const pages = (count: number) => Array.from({ length: count }, () => ({ width: 600, height: 800 }));

test.each([
  { layout: 'continuous', count: 3, groups: [[0], [1], [2]] },
  { layout: 'single', count: 3, groups: [[1]] },
  { layout: 'two-page', count: 5, groups: [[0, 1], [2, 3], [4]] },
  { layout: 'cover', count: 4, groups: [[0], [1, 2], [3]] },
  { layout: 'single', count: 0, groups: [] },
] as const)('$layout puts $count pages in rows', ({ layout, count, groups }) => {
  // Only `single` heeds `page: 1`; with no pages that index is out of range and gives no row.
  expect(layOutRows(pages(count), { ...VIEW, layout, page: 1 }).map(row => row.pages.map(page => page.index))).toEqual(groups);
});

test('a row is as tall as its tallest page, as the view turns it', () => {
  // The quarter turn swaps the sides, so the first row is 800 + 20 + 300 wide and the next starts
  // at 24 + 900 + 24.
  const rows = layOutRows([...pages(1), { width: 900, height: 300 }, ...pages(1)], { ...VIEW, layout: 'two-page', rotation: 90 });
  expect(rows).toEqual([
    {
      top: 24,
      width: 1120,
      height: 900,
      pages: [
        { index: 0, left: 0, width: 800, height: 600 },
        { index: 1, left: 820, width: 300, height: 900 },
      ],
    },
    { top: 948, width: 800, height: 600, pages: [{ index: 2, left: 0, width: 800, height: 600 }] },
  ]);
  // 1120 + 48 is wider than a view of 500 but not one of 2000.
  expect([contentSize(rows, 500), contentSize(rows, 2000).width]).toEqual([{ width: 1168, height: 1572 }, 2000]);
});

const spread = layOutRows(pages(3), { ...VIEW, layout: 'two-page' });

// The gap between the pages runs from 624 to 644, that between the rows from 824 to 848, so they
// are halved at 634 and 836.
test.each([
  { why: 'the left half of the gap between two pages', x: 633, y: 100, index: 0 },
  { why: 'its right half', x: 635, y: 100, index: 1 },
  { why: 'the upper half of the gap between two rows', x: 100, y: 835, index: 0 },
  { why: 'its lower half', x: 100, y: 837, index: 2 },
  { why: 'beyond the last page', x: 5000, y: 5000, index: 2 },
])('$why belongs to page index $index, and is found again', ({ x, y, index }) => {
  const spot = locate(spread, 1268, x, y)!;
  expect(spot.index).toBe(index);
  // Fractions may lie outside 0 to 1, which is how a point in a gap comes back unchanged.
  expect(place(spread, 1268, spot, 'fractions')).toEqual({ x: expect.closeTo(x), y: expect.closeTo(y) });
});
