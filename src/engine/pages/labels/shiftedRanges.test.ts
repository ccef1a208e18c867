import { expect, test } from 'vitest';
import type { LabelRange } from '../../../shared/pages/labels';
import { afterDelete, afterInsert, relabelReplace } from './shiftedRanges';

/** Of eight pages. */
const RANGES: LabelRange[] = [0, 3, 6].map((start, position) => ({ start, style: 'D', prefix: 'abc'[position]!, first: 1 }));

// prettier-ignore
test.each([
  { why: 'pages at the front join the first range', ranges: afterInsert(RANGES, 0, 2),                   starts: 'a0 b5 c8' },
  { why: 'pages before a range continue the last',  ranges: afterInsert(RANGES, 6, 1),                   starts: 'a0 b3 c7' },
  { why: 'a range that loses its first pages',      ranges: afterDelete(RANGES, new Set([3, 4]), 8),     starts: 'a0 b3 c4' },
  { why: 'a range that loses all of them',          ranges: afterDelete(RANGES, new Set([0, 1, 2]), 8),  starts: 'b0 c3' },
  { why: 'the last range loses all of them',        ranges: afterDelete(RANGES, new Set([6, 7]), 8),     starts: 'a0 b3' },
  { why: 'as many pages as before',                 ranges: relabelReplace(RANGES, 2, 3, 3),             starts: 'a0 b3 c6' },
  { why: 'fewer pages, across the start of a range', ranges: relabelReplace(RANGES, 2, 4, 2),            starts: 'a0 c4' },
  { why: 'more pages, from the start of a range',   ranges: relabelReplace(RANGES, 3, 1, 2),             starts: 'a0 b3 c7' },
])('$why', ({ ranges, starts }) => {
  expect(ranges.map(({ prefix, start }) => prefix + start).join(' ')).toBe(starts);
});
