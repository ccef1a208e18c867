import { expect, test } from 'vitest';
import { runsOfOnePaper } from './papers';

test.each([
  { why: 'a shipping label of 4 × 6 inches', size: [288, 432], paper: [288, 432] },
  { why: 'one that lies across', size: [432, 288], paper: [288, 432] },
  { why: 'A6, of nearly the same size', size: [297.6, 419.5], paper: [298, 420] },
  { why: 'a scan of an A4 sheet', size: [590, 850], paper: [595, 842] },
  { why: 'a receipt, which lies on the usual paper', size: [200, 500], paper: undefined },
] as const)('$why is printed on its own paper: $paper', ({ size, paper }) => {
  expect(runsOfOnePaper([[...size]], [0])).toEqual([{ paper, pages: [0] }]);
});
