import { expect, test } from 'vitest';
import type { TextLine } from '../../../../shared/operations/core';
import type { Rect } from '../../../../shared/pageSpaces';
import { stretchesOf, wordsBeside } from './wordsBeside';

/** Letters 6 wide and 10 high. */
function line(text: string, x: number, y: number): TextLine {
  const chars = [...text].map((c, index) => {
    const [left, right] = [x + 6 * index, x + 6 * index + 6];
    return { c, origin: [left, y + 8], quad: [left, y, right, y, left, y + 10, right, y + 10], font: '', size: 10, bidi: 0 };
  });
  return { text, bbox: [x, y, x + 6 * text.length, y + 10], direction: [1, 0], chars } as TextLine;
}

const FORM = stretchesOf([
  line('Your details', 20, 20),
  line('Name: ........... Born:', 20, 40),
  line('Yes     No', 32, 70),
  line('Remarks', 20, 100),
  line('Divorced', 140, 196),
  line('Address', 200, 200),
  line('Stock', 20, 300),
]);

test.each<{ why: string; rect: Rect<'shown'>; isToggle?: boolean; words: string | undefined }>([
  { why: 'the words before it, not the heading above', rect: [52, 38, 120, 52], words: 'Name' },
  { why: 'of two fields in a row, the second has its own', rect: [162, 38, 220, 52], words: 'Born' },
  { why: 'a box has its words behind it', rect: [20, 70, 30, 80], isToggle: true, words: 'Yes' },
  { why: 'also the second one', rect: [68, 70, 78, 80], isToggle: true, words: 'No' },
  { why: 'the words above', rect: [20, 113, 220, 160], words: 'Remarks' },
  { why: 'the words whose feet reach into it, not those beside them', rect: [200, 206, 300, 222], words: 'Address' },
  { why: "the head of a table's row", rect: [460, 298, 520, 312], words: 'Stock' },
  { why: 'nothing near', rect: [20, 400, 220, 420], words: undefined },
])('$why', ({ rect, isToggle = false, words }) => {
  expect(wordsBeside(rect, isToggle, FORM)).toBe(words);
});
