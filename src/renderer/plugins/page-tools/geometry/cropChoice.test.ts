/*
 * Checks the edges of the crop rules: how much of a page must remain, and what a detection without
 * a result means.
 */
import { expect, test } from 'vitest';
import { evenMargins, leavesNoPage, marginsOf, pagesToCrop } from './cropChoice';

const A4 = { id: 1, index: 0, width: 595.28, height: 841.89, rotation: 0, label: '1' };

// The limit itself is refused: 2 × 292.64 = 585.28, which is 595.28 less the 10 points that must
// stay. 2 × 292 = 584 is below it.
test.each([
  { sides: 292.64, isRefused: true },
  { sides: 292, isRefused: false },
])('$sides points off both sides of A4 are refused: $isRefused', ({ sides, isRefused }) => {
  expect(leavesNoPage({ entered: { ...evenMargins(0), left: sides, right: sides } }, A4)).toBe(isRefused);
});

test('a page that looked empty is neither cropped nor shown so', () => {
  // Page 3 has margins but is not among the chosen pages, so it must not turn up either.
  const choice = { entered: evenMargins(30), detected: { 1: null, 2: evenMargins(50), 3: evenMargins(60) } };
  expect(pagesToCrop(choice, [1, 2]).pageIds).toEqual([2]);
  expect(marginsOf(choice, A4)).toEqual(evenMargins(0));
});
