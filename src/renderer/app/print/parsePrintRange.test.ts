/*
 * Pins the order, the handling of duplicates and the two error messages of the print range parser,
 * for five pages.
 */
import { expect, test } from 'vitest';
import { parsePrintRange } from './parsePrintRange';

test.each([
  { text: '3-5, 1', indexes: [2, 3, 4, 0] },
  { text: '2,2,1-3', indexes: [1, 0, 2] },
  { text: ' 5 ', indexes: [4] },
])('"$text" prints in the order written', ({ text, indexes }) => {
  expect(parsePrintRange(text, 5)).toEqual(indexes);
});

test.each(['', '1-', '1 - 3', 'two', '1,'])('"%s" is no range', text => {
  expect(() => parsePrintRange(text, 5)).toThrow('Enter a valid page range.');
});

// The huge end becomes 1e20 and is refused before the loop could count up to it.
test.each(['0', '5-3', '6', '1-99999999999999999999'])('"%s" lies outside', text => {
  expect(() => parsePrintRange(text, 5)).toThrow('Page range is outside this document.');
});
