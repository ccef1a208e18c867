import { expect, test } from 'vitest';
import type { Rect } from '../base/geometry';
import { wordsOnInk } from './wordsOnInk';

/** Ten letters of a line that is stated from 0 to 10. */
const letters = (top: number, bottom: number) => Array.from({ length: 10 }, (_, at): Rect => [6 * at, top, 6 * at + 5, bottom]);

// prettier-ignore
test.each([
  { why: 'small letters, some of them tall', ink: [...letters(0, 8), [60, -5, 65, 8], [66, 0, 71, 13]], from: -4, to: 12 },
  { why: 'capitals, which have no tails', ink: letters(0, 8), from: -1, to: 10 },
  { why: 'a drawing that crosses the line', ink: [[0, -15, 12, 15], [20, -15, 32, 15]], from: 0, to: 10 },
])('a mark covers the height of the letters, and not the next lines: $why', ({ ink, from, to }) => {
  const [[, top, , bottom]] = wordsOnInk([[0, 0, 71, 10]], ink as Rect[]).boxes as [Rect];
  expect([Math.round(top), Math.round(bottom)]).toEqual([from, to]);
});
