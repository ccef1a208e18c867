import { expect, test } from 'vitest';
import { pagesWithIds } from '../../../../../test/support/fakeEngineClient';
import { nudgeGap, orderAfterMove } from './pageOrder';

const pages = pagesWithIds([1, 2, 3, 4, 5]);

// prettier-ignore
test.each([
  { why: 'to the end',                        ids: [1, 2], gap: 5, order: [3, 4, 5, 1, 2] },
  { why: 'they gather in their page order',   ids: [5, 1], gap: 2, order: [2, 1, 5, 3, 4] },
  { why: 'just behind themselves is no move', ids: [2, 3], gap: 3, order: null },
  { why: 'pages that are gone are no move',   ids: [9],    gap: 0, order: null },
])('moving pages: $why', ({ ids, gap, order }) => {
  expect(orderAfterMove(pages, ids, gap)).toEqual(order);
});

// prettier-ignore
test.each([
  { why: 'one place up',                 ids: [3],    delta: -1, gap: 1 },
  { why: 'one place down',               ids: [3],    delta: 1,  gap: 4 },
  { why: 'a row down ends with the end', ids: [3],    delta: 4,  gap: 5 },
  { why: 'the first page stays',         ids: [1],    delta: -1, gap: null },
  { why: 'scattered pages still gather', ids: [1, 4], delta: -1, gap: 0 },
])('nudging pages: $why', ({ ids, delta, gap }) => {
  expect(nudgeGap(pages, ids, delta)).toBe(gap);
});
