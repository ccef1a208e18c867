import { expect, test } from 'vitest';
import { interleaved, moved, reversed } from './order';

// prettier-ignore
test.each([
  { why: 'moved pages keep the order given',      order: moved(6, [4, 1], 0),     expected: [4, 1, 0, 2, 3, 5] },
  { why: 'the gap counts the moved pages, too',   order: moved(6, [1, 2], 5),     expected: [0, 3, 4, 1, 2, 5] },
  { why: 'a gap among the moved pages',           order: moved(4, [1, 2], 2),     expected: [0, 1, 2, 3] },
  { why: 'reversing leaves other pages in place', order: reversed(8, [6, 1, 4]),  expected: [0, 6, 2, 3, 4, 5, 1, 7] },
  { why: 'backs scanned from the last sheet',     order: interleaved(7, 4, true), expected: [0, 6, 1, 5, 2, 4, 3] },
  { why: 'more backs than fronts',                order: interleaved(4, 1, false), expected: [0, 1, 2, 3] },
])('$why', ({ order, expected }) => {
  expect(order).toEqual(expected);
});
