/*
 * Passes a text and a character offset to the word finder, then compares the slice between the
 * returned bounds.
 */
import { expect, test } from 'vitest';
import { wordAround } from './wordAround';

test.each([
  ['So, größer.', 6, 'größer'],
  ['Leaves 13:40 hrs', 8, '13:40'],
  ['Leaves 13:40 hrs', 11, '13:40'],
  ['Note:40', 5, '40'],
])('in "%s" a double click at %i selects "%s"', (text, offset, word) => {
  const { start, end } = wordAround(text, offset)!;
  expect(text.slice(start, end)).toBe(word);
});
