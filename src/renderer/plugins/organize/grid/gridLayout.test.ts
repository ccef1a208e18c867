import { expect, test } from 'vitest';
import { dropMarkAt, gridLayout, tilesBetween } from './gridLayout';

/** Three columns of 116 px from 16, 150 and 284 on; rows of 168 px from 4, 190 and 376 on. */
const layout = gridLayout(416, 100);

test('as many columns as fit, and at least one', () => {
  expect([0, 415, 416].map(width => gridLayout(width, 100).columns)).toEqual([1, 2, 3]);
});

// prettier-ignore
test.each([
  { why: 'left of the first tile',           x: 0,   y: -20, mark: { gap: 0, x: 7,   y: 4 } },
  { why: 'on the middle of a tile',          x: 74,  y: 50,  mark: { gap: 0, x: 7,   y: 4 } },
  { why: 'right of its middle',              x: 75,  y: 50,  mark: { gap: 1, x: 141, y: 4 } },
  { why: 'behind a row, and nearer to it',   x: 900, y: 181, mark: { gap: 3, x: 409, y: 4 } },
  { why: 'the same gap before the next row', x: 0,   y: 182, mark: { gap: 3, x: 7,   y: 190 } },
  { why: 'below the last, short row',        x: 900, y: 900, mark: { gap: 7, x: 141, y: 376 } },
])('a drop $why', ({ x, y, mark }) => {
  expect(dropMarkAt(layout, 7, x, y)).toEqual({ ...mark, height: 168 });
});

test('whole rows are near the view', () => {
  expect([tilesBetween(layout, 7, -400, 100), tilesBetween(layout, 7, 200, 900)]).toEqual([
    { start: 0, end: 3 },
    { start: 3, end: 7 },
  ]);
});
